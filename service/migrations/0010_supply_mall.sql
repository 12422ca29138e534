alter table supplier_category rename to supply_category;
--> statement-breakpoint
alter table supplier_goods rename to supply_goods;
--> statement-breakpoint
alter sequence supplier_category_id_seq rename to supply_category_id_seq;
--> statement-breakpoint
alter sequence supplier_goods_id_seq rename to supply_goods_id_seq;
--> statement-breakpoint
alter index supplier_goods_category_id_sort_id_index rename to supply_goods_category_id_sort_id_index;
--> statement-breakpoint
-- Which constraints have names depends on the server's version.
do $$
declare named record;
begin
  for named in
    select conrelid::regclass as belongs, conname as name from pg_constraint
    where conrelid in ('supply_category'::regclass, 'supply_goods'::regclass) and conname like 'supplier%'
  loop
    execute format('alter table %s rename constraint %I to %I', named.belongs, named.name, replace(named.name, 'supplier', 'supply'));
  end loop;
end $$;
