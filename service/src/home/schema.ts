import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { count, createdAt, flag, id, money, ref, storeId, time } from '../platform/database/columns'
import { admin, store } from '../platform/schema'

/** What whoever runs the service tells all stores, as HTML. */
export const news = pgTable('news', { id: id(), title: text().notNull(), content: text().notNull(), created_at: createdAt() }, t => [
  index().on(t.created_at),
])

export const news_read = pgTable(
  'news_read',
  {
    admin_id: ref()
      .notNull()
      .references(() => admin.id, { onDelete: 'cascade' }),
    news_id: ref()
      .notNull()
      .references(() => news.id, { onDelete: 'cascade' }),
  },
  t => [primaryKey({ columns: [t.admin_id, t.news_id] })],
)

/** Pictures on every store's home tab. */
export const home_banner = pgTable('home_banner', {
  id: id(),
  image: text().notNull(),
  /** 2 leads to goods of the supply mall, others to a page of their own. */
  type: integer().notNull().default(1),
  goods_id: ref(),
  /** The page that others lead to, as HTML. */
  content: text().notNull().default(''),
  open_ad: flag(),
  sort: count(),
})

/** Videos that explain a screen. */
export const tutorial = pgTable('tutorial', {
  id: id(),
  /** The screen's key. */
  type: text().notNull(),
  url: text().notNull(),
  thumbnail: text().notNull(),
  remarks: text().notNull(),
  sort: count(),
})

/** What stores tell whoever runs the service. */
export const app_suggestion = pgTable('app_suggestion', {
  id: id(),
  store_id: storeId(),
  admin_id: ref().notNull(),
  content: text().notNull(),
  img: text().notNull().default(''),
  created_at: createdAt(),
})

/** Stores that came by another store's poster. */
export const invite = pgTable(
  'invite',
  {
    id: id(),
    store_id: storeId().references(() => store.id),
    invited_id: ref()
      .notNull()
      .unique()
      .references(() => store.id),
    /** When it opened the service: then it brought its reward. */
    successful: time(),
    bonus: money(),
    created_at: createdAt(),
  },
  t => [index().on(t.store_id, t.id)],
)
