CREATE TABLE "provider_payment" (
	"reference" text PRIMARY KEY NOT NULL,
	"number" text NOT NULL,
	"payee" bigint NOT NULL,
	"provider" text NOT NULL,
	"money" numeric(12, 2) DEFAULT '0' NOT NULL,
	"by_code" boolean NOT NULL,
	"expires_at" timestamp with time zone NOT NULL,
	"refunds" integer DEFAULT 0 NOT NULL,
	"created_at" timestamp with time zone DEFAULT now() NOT NULL,
	CONSTRAINT "provider_payment_number_unique" UNIQUE("number")
);
--> statement-breakpoint
ALTER TABLE "scan_payments" ADD COLUMN "payee" bigint DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE "in_app_payment" ADD COLUMN "payee" bigint DEFAULT 0 NOT NULL;
