-- The list prices of clothes leave out what comes on top of their washing.
update clothes_order set old_price = (select coalesce(sum(old_price), 0) from clothes_garment where order_id = clothes_order.id);
