CREATE INDEX "users_store_id_created_at_index" ON "users" USING btree ("store_id","created_at");
--> statement-breakpoint
CREATE INDEX "records_takings" ON "records" USING btree ("store_id","created_at","income") WHERE refund = 0;
