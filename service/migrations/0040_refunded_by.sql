ALTER TABLE "records" ADD COLUMN "refund_admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "records" ADD COLUMN "refunded_at" timestamp with time zone;
--> statement-breakpoint
ALTER TABLE "records" ADD CONSTRAINT "records_refund_admin_id_admin_id_fk" FOREIGN KEY ("refund_admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
