ALTER TABLE "records" ADD COLUMN "goods_cost" numeric(12, 2) DEFAULT '0' NOT NULL;
--> statement-breakpoint
update records set goods_cost = moved.cost
from (
  select source_id, sum(-num * cost) as cost from stock_movement join product on product.id = product_id where source = 'record' group by source_id
) as moved
where moved.source_id = records.id and type in (1, 9);
