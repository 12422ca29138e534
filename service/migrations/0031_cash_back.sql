DROP INDEX "purchase_store_id_type_status_id_index";
--> statement-breakpoint
DROP INDEX "purchase_store_id_created_at_index";
--> statement-breakpoint
ALTER TABLE "bookings" ADD COLUMN "record_id" bigint;
--> statement-breakpoint
ALTER TABLE "records" ADD COLUMN "cash_back" numeric(12, 2) DEFAULT '0' NOT NULL;
--> statement-breakpoint
ALTER TABLE "bookings" ADD CONSTRAINT "bookings_record_id_records_id_fk" FOREIGN KEY ("record_id") REFERENCES "public"."records"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
CREATE INDEX "bookings_record_id_index" ON "bookings" USING btree ("record_id") WHERE record_id is not null;
--> statement-breakpoint
CREATE INDEX "purchase_store_id_type_status_time_id_index" ON "purchase" USING btree ("store_id","type","status","time","id");
