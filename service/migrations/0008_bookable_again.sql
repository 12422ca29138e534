ALTER TABLE "bookable_product" ADD COLUMN "deleted_at" timestamp with time zone;
