ALTER TABLE "room" ADD COLUMN "secret" text DEFAULT replace(gen_random_uuid()::text, '-', '') NOT NULL;
--> statement-breakpoint
ALTER TABLE "staff_turn" ADD COLUMN "since" integer DEFAULT 0 NOT NULL;
