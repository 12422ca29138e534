ALTER TABLE "clothes_garment" ADD COLUMN "agreed" numeric(12, 2);
