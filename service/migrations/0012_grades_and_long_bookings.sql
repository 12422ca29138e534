ALTER TABLE "users" ADD COLUMN "grades" jsonb DEFAULT '[]'::jsonb NOT NULL;
--> statement-breakpoint
-- What bills gave, on top of what there was before the first of them. A grade that was given by hand since then has replaced them.
update users set grades = jsonb_path_query_array(jsonb_build_array(first) || list, '$[*] ? (@.level_id != null)')
from (
  select users_id,
    (array_agg(jsonb_build_object('level_id', grade -> 'before', 'until', grade -> 'level_finishtime') order by id))[1] as first,
    jsonb_agg(
      jsonb_strip_nulls(case
        when type not in (1, 9) then jsonb_build_object('reached', (select money::text from levels where levels.id = (grade ->> 'given')::bigint))
        else jsonb_build_object('record', id, 'card', case when card_type = 6 then users_card_id end)
      end) || jsonb_build_object('level_id', grade -> 'given', 'until', until) order by id
    ) as list
  from (
    select records.*, card_type,
      case when lead(records.id) over later is null then to_jsonb(level_finishtime) else lead(records.grade -> 'level_finishtime') over later end as until
    from records
    join users on users.id = users_id
    left join users_card on users_card.id = users_card_id
    where grade is not null and refund = 0
    window later as (partition by records.users_id order by records.id)
  ) as given
  group by users_id
) as known
where users_id = users.id and (list -> -1 ->> 'level_id')::bigint = users.level_id;
--> statement-breakpoint
ALTER TABLE "records" DROP COLUMN "grade";
--> statement-breakpoint
-- Where services take their time, earlier bookings do, too.
update bookings set end_at = start_at + served.minutes * interval '1 minute'
from (
  select booking_id, sum(duration * number) as minutes from booking_product join product on product.id = product_id group by booking_id
) as served
where booking_id = bookings.id and minutes > 0 and status in (0, 1)
  and store_id in (select store_id from settings where key = 'subscribe' and value ->> 'time_slot_type' = '1');
