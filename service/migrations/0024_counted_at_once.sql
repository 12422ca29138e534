CREATE INDEX "users_store_id_money_index" ON "users" USING btree ("store_id","money") WHERE deleted_at is null and money <> 0;
--> statement-breakpoint
-- The takings are read from an index alone, which is slow for bills since the last vacuum; by default one comes every ten weeks.
alter table records set (autovacuum_vacuum_insert_scale_factor = 0.01);
