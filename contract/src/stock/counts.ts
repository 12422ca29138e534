// Counting what is there, and booking the difference.
import type { Call, Flag, Id, JsonText, Maker, Money, PageQuery, PagedList } from '../wire'

/** What a count found, in pieces and at sale prices. */
export interface StocktakeFigures {
  /** How many goods were counted, and how many were not. */
  profit_product_number: number
  not_profit_product_number: number
  profit_number: number
  total_profit: Money
  loss_number: number
  total_loss: Money
}

/** One counted item: what the books said, what is there, and the difference. */
export interface StocktakeLine {
  number_before: number
  number: number
  number_diff: number
  total_diff: Money
}

export interface StocktakePreview {
  insert: (StocktakeLine & {
    product_id: Id
    name: string
    image: string
    /** Pieces on orders that nobody has paid yet: the books still have them, the shelf may not. */
    unpaid: number
  })[]
  /** With the number of pieces counted. */
  update: StocktakeFigures & { product_number: number }
}

export interface StocktakeRow {
  id: Id
  order_no: string
  created_at: string
  /** Gained, or lost where it is below 0. */
  profit_loss: number
  total_profit_loss: Money
}

export interface StocktakeRecord extends StocktakeFigures {
  id: Id
  order_no: string
  created_at: string
  admin: Maker
  remarks: string
  products: (StocktakeLine & { product: { name: string; image: string } })[]
}

export interface StocktakeFormLine {
  product_id: Id
  number: number | string
  /** What is sold or delivered after that makes no difference. Now, unless it is said. */
  counted_at?: string | null
  /** What the books said in the preview: should they say something else by now, the count is refused with a new preview. */
  number_before?: number
}

export interface StocktakeForm {
  /** 1 says what the count would change, 0 books it. */
  preview: Flag
  remarks?: string
  products: JsonText<StocktakeFormLine[]>
}

export interface StockCountCalls {
  '/inventory': Call<PageQuery & { start_time?: string | null; end_time?: string | null; order_no?: string }, PagedList<StocktakeRow>>
  '/inventory/info': Call<{ id: Id }, { info: StocktakeRecord }>
  '/inventory/post': Call<StocktakeForm, StocktakePreview>
}
