ALTER TABLE "room_order" ADD COLUMN "charged" numeric(12, 2) DEFAULT '0' NOT NULL;
--> statement-breakpoint
ALTER TABLE "room_order" ADD COLUMN "charged_seconds" integer DEFAULT 0 NOT NULL;
