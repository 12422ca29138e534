CREATE TABLE "upload" (
	"name" text PRIMARY KEY NOT NULL,
	"store_id" bigint NOT NULL,
	"admin_id" bigint NOT NULL,
	"bytes" integer NOT NULL,
	"created_at" timestamp with time zone DEFAULT now() NOT NULL,
	"deleted_at" timestamp with time zone
);
--> statement-breakpoint
CREATE INDEX "upload_store_id_index" ON "upload" USING btree ("store_id");
--> statement-breakpoint
CREATE INDEX "upload_admin_id_created_at_index" ON "upload" USING btree ("admin_id","created_at");
--> statement-breakpoint
CREATE INDEX "upload_deleted_at_index" ON "upload" USING btree ("deleted_at") WHERE deleted_at is not null;
