ALTER TABLE "clothes_garment" ADD COLUMN "typed" integer DEFAULT 1 NOT NULL;
