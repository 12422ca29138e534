-- The list prices of clothes leave out what comes on top of their washing.
update clothes_order set old_price = (select coalesce(sum(old_price), 0) from clothes_garment where order_id = clothes_order.id);
--> statement-breakpoint
-- Paid orders of cars say what the member's balance has paid, of their items, too.
update car_order set paid = paid || jsonb_build_object('yue', jsonb_build_object(
  'use_money', coalesce((-spent.value)::text, '0.00'), 'balance', coalesce(spent.after::text, '0.00')))
from records left join member_log as spent
  on spent.record_id = records.id and spent.users_id = records.users_id and spent.field = 'money' and spent.value < 0 and spent.refund = 0
where records.car_order_id = car_order.id and records.refund = 0 and car_order.paid is not null;
