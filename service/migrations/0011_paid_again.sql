DROP INDEX "record_source_record_id_index";
--> statement-breakpoint
ALTER TABLE "record_source" DROP CONSTRAINT "record_source_source_source_id_pk";
--> statement-breakpoint
ALTER TABLE "record_source" ADD CONSTRAINT "record_source_record_id_source_source_id_pk" PRIMARY KEY("record_id","source","source_id");
--> statement-breakpoint
ALTER TABLE "record_source" ADD COLUMN "refund" integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
update record_source set refund = 1 where record_id in (select id from records where refund = 1);
--> statement-breakpoint
CREATE UNIQUE INDEX "record_source_source_source_id_index" ON "record_source" USING btree ("source","source_id") WHERE refund = 0;
