ALTER TABLE "card_types" ADD COLUMN "nursing_cycle" integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE "card_types" ADD COLUMN "apply_product" integer DEFAULT 1 NOT NULL;
