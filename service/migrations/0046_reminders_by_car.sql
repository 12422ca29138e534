DROP INDEX "users_warning_users_id_type_source_id_warning_time_index";
--> statement-breakpoint
ALTER TABLE "users_warning" ADD COLUMN "car_id" bigint DEFAULT 0 NOT NULL;
--> statement-breakpoint
-- Whatever has been raised is not raised again.
update users_warning set car_id = car.id
from product, record_product as line, records as bill, users_cars as car
where users_warning.type in (1, 2) and product.id = users_warning.product_id and line.product_id = product.id and bill.id = line.record_id
  and bill.users_id = users_warning.users_id and bill.refund = 0
  and bill.created_at::date + least(case users_warning.type when 1 then product.after_service else product.nursing_cycle end, 36500) = users_warning.warning_time::date
  and car.users_id = bill.users_id and car.license = bill.car_number and car.deleted_at is null;
--> statement-breakpoint
CREATE UNIQUE INDEX "users_warning_users_id_type_source_id_car_id_warning_time_index" ON "users_warning" USING btree ("users_id","type","source_id","car_id","warning_time");
--> statement-breakpoint
-- Items are found by their specifications, too.
update product set search = (
  select array_agg(distinct piece)
  from (select lower(name || ' ' || attr_name) as words) as item, generate_series(1, length(words)) as place,
    unnest(array[substr(words, place, 1), substr(words, place, 2)]) as piece
)
where attr_name <> '';
