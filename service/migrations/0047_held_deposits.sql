ALTER TABLE "stash" ADD COLUMN "deposits" jsonb DEFAULT '[]'::jsonb NOT NULL;
