ALTER TABLE "mall_order" ADD COLUMN "offered_by" bigint;
--> statement-breakpoint
ALTER TABLE "goods_activity" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "mailing" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "records" ADD COLUMN "entered_at" timestamp with time zone;
--> statement-breakpoint
ALTER TABLE "attendance" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "staff_month" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "mall_order" ADD CONSTRAINT "mall_order_offered_by_admin_id_fk" FOREIGN KEY ("offered_by") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "goods_activity" ADD CONSTRAINT "goods_activity_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "mailing" ADD CONSTRAINT "mailing_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "attendance" ADD CONSTRAINT "attendance_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "staff_month" ADD CONSTRAINT "staff_month_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
