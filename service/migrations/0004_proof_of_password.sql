ALTER TABLE "session" ADD COLUMN "confirmed_at" timestamp with time zone;
