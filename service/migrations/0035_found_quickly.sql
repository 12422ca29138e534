DROP INDEX "users_coupon_users_id_index";
--> statement-breakpoint
CREATE INDEX "mall_order_store_id_id_index" ON "mall_order" USING btree ("store_id","id");
--> statement-breakpoint
CREATE INDEX "users_coupon_users_id_index" ON "users_coupon" USING btree ("users_id");
--> statement-breakpoint
-- Films come with every service now: these were the demo shop's.
delete from tutorial where id > 1000 and url like '/tutorials/%';
