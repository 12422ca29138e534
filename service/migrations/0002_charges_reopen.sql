ALTER TABLE "scan_payments" ADD COLUMN "reopened_at" timestamp with time zone;
