ALTER TABLE "mailing" ADD COLUMN "status" integer DEFAULT 1 NOT NULL;
--> statement-breakpoint
ALTER TABLE "mailing" ADD COLUMN "reason" text DEFAULT '' NOT NULL;
--> statement-breakpoint
ALTER TABLE "mailing" ADD COLUMN "approved" text DEFAULT '' NOT NULL;
--> statement-breakpoint
ALTER TABLE "review" ADD COLUMN "sms" jsonb;
--> statement-breakpoint
ALTER TABLE "sandbox_review" ADD COLUMN "link" text DEFAULT '' NOT NULL;
--> statement-breakpoint
update "sandbox_review" set "link" = '/sandbox/contract/' || "token" where "token" is not null;
