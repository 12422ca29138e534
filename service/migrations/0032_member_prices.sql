ALTER TABLE "records" ADD COLUMN "vip_discount" numeric(12, 2) DEFAULT '0' NOT NULL;
