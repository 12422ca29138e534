ALTER TABLE "payment" ADD COLUMN "paid" integer DEFAULT 0 NOT NULL;
