ALTER TABLE "outgoing" ADD COLUMN "approved" text DEFAULT '' NOT NULL;
