CREATE INDEX "bookings_deposits" ON "bookings" USING btree ("store_id","end_at") WHERE record_id is not null;
