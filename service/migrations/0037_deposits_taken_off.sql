ALTER TABLE "records" ADD COLUMN "deposit" numeric(12, 2) DEFAULT '0' NOT NULL;
