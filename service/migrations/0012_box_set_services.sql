update record_product set cost = 0 from users_card where users_card.id = record_product.users_card_id and card_type = 5;
--> statement-breakpoint
update record_product set cost = 0 from records, product where records.id = record_id and records.type = 7 and product.id = product_id and product.type = 2;
