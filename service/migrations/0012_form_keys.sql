-- A key counts for all calls: what was posted under one for two of them has long had its answers.
delete from request_keys one using request_keys other where one.admin_id = other.admin_id and one.key = other.key and one.ctid < other.ctid;
--> statement-breakpoint
ALTER TABLE "request_keys" DROP CONSTRAINT "request_keys_store_id_admin_id_path_key_pk";
--> statement-breakpoint
ALTER TABLE "request_keys" ADD CONSTRAINT "request_keys_admin_id_key_pk" PRIMARY KEY("admin_id","key");
--> statement-breakpoint
ALTER TABLE "request_keys" ALTER COLUMN "body" DROP NOT NULL;
--> statement-breakpoint
ALTER TABLE "request_keys" ADD COLUMN "money" numeric(12, 2);
--> statement-breakpoint
ALTER TABLE "request_keys" DROP COLUMN "path";
