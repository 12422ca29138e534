ALTER TABLE "outgoing" ADD COLUMN "refusal" text DEFAULT '' NOT NULL;
--> statement-breakpoint
ALTER TABLE "provider_payment" ADD COLUMN "store_id" bigint DEFAULT 0 NOT NULL;
--> statement-breakpoint
update provider_payment set store_id = paid.store_id
from (
  select id::text as reference, store_id from scan_payments
  union all select 'in-app-' || id, store_id from in_app_payment
) as paid
where paid.reference = provider_payment.reference;
--> statement-breakpoint
ALTER TABLE "provider_payment" ADD COLUMN "stuck" text;
--> statement-breakpoint
CREATE INDEX "stuck_returns" ON "provider_payment" USING btree ("store_id") WHERE stuck is not null;
