ALTER TABLE "users" ADD COLUMN "secret" text DEFAULT replace(gen_random_uuid()::text, '-', '') NOT NULL;
--> statement-breakpoint
ALTER TABLE "admin" ADD COLUMN "last_line" text DEFAULT '' NOT NULL;
--> statement-breakpoint
ALTER TABLE "staff" ADD COLUMN "secret" text DEFAULT replace(gen_random_uuid()::text, '-', '') NOT NULL;
