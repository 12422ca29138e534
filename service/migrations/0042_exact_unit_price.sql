ALTER TABLE "lots" ALTER COLUMN "unit_paid" SET DATA TYPE numeric(24, 12);
--> statement-breakpoint
ALTER TABLE "lots" ALTER COLUMN "unit_paid" SET DEFAULT '0';
