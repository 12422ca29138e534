ALTER TABLE "records" ADD COLUMN "custom" jsonb DEFAULT '[]'::jsonb NOT NULL;
--> statement-breakpoint
update "records" set "custom" = "car_order"."custom" from "car_order" where "car_order"."id" = "records"."car_order_id";
