ALTER TABLE "deposit" DROP CONSTRAINT "deposit_users_id_product_id_pk";
--> statement-breakpoint
ALTER TABLE "deposit" ADD CONSTRAINT "deposit_users_id_product_id_store_id_pk" PRIMARY KEY("users_id","product_id","store_id");
