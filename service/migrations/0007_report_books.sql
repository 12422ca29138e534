DROP INDEX "record_pay_store_id_payment_id_id_index";
--> statement-breakpoint
CREATE INDEX "record_pay_store_id_created_at_index" ON "record_pay" USING btree ("store_id","created_at");
--> statement-breakpoint
CREATE INDEX "record_product_store_id_created_at_index" ON "record_product" USING btree ("store_id","created_at");
--> statement-breakpoint
CREATE INDEX "records_refunded" ON "records" USING btree ("store_id","created_at") WHERE refund = 1;
--> statement-breakpoint
CREATE INDEX "commission_store_id_created_at_index" ON "commission" USING btree ("store_id","created_at");
