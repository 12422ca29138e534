ALTER TABLE "expend" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "payout_account" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "coupon_grant" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "reward_withdrawal" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "users_coupon" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "staff_prize" ADD COLUMN "admin_id" bigint;
--> statement-breakpoint
ALTER TABLE "expend" ADD CONSTRAINT "expend_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "payout_account" ADD CONSTRAINT "payout_account_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "coupon_grant" ADD CONSTRAINT "coupon_grant_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "reward_withdrawal" ADD CONSTRAINT "reward_withdrawal_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "users_coupon" ADD CONSTRAINT "users_coupon_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
--> statement-breakpoint
ALTER TABLE "staff_prize" ADD CONSTRAINT "staff_prize_admin_id_admin_id_fk" FOREIGN KEY ("admin_id") REFERENCES "public"."admin"("id") ON DELETE no action ON UPDATE no action;
