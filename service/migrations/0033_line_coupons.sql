-- Bills of rooms, cars and laundry kept what a line's coupon had left of its price, and told what it had taken off once more.
UPDATE "record_product" SET "new_product_price" = "new_product_price" + (coupon ->> 'discount')::numeric
FROM "records", jsonb_array_elements("records"."coupons") coupon
WHERE "records"."id" = "record_product"."record_id"
	AND (coupon ->> 'id')::bigint = "record_product"."users_coupon_id"
	AND EXISTS (
		SELECT 1 FROM "record_source"
		WHERE "record_source"."record_id" = "records"."id" AND "source" IN ('room_order', 'car_order', 'clothes_order')
	);
