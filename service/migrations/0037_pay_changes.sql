ALTER TABLE "staff_month" ADD COLUMN "changed_before" numeric(12, 2) DEFAULT '0' NOT NULL;
--> statement-breakpoint
-- What has changed until now is not said once more.
update staff_month sheet set changed_before = (
  select coalesce(sum(commission.money), 0) from commission join records on records.id = record_id
  where staff_id = sheet.staff_id and records.refund = 0 and to_char(commission.created_at, 'YYYY-MM') in (
    select month from staff_month earlier where earlier.staff_id = sheet.staff_id and earlier.month < sheet.month)
) - (
  select coalesce(sum(selling_cards + service + commodity + all_zd), 0) from staff_month earlier
  where earlier.staff_id = sheet.staff_id and earlier.month < sheet.month
);
