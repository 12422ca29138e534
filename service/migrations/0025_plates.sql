ALTER TABLE "car_order" ADD COLUMN "upkeep_told" date;
--> statement-breakpoint
insert into users_cars (store_id, users_id, license, created_at)
select store_id, id, plate, created_at
from users, unnest(string_to_array(concat_ws(',', car_number, car_numbers), ',')) with ordinality as named (plate, place)
where plate <> '' and not exists (select from users_cars where users_id = users.id and license = plate and deleted_at is null)
group by store_id, id, plate, created_at order by id, min(place);
--> statement-breakpoint
ALTER TABLE "users" DROP COLUMN "car_numbers";
