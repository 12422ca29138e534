import type { Call, Id, PagedList } from '../wire'

/** What money is spent on, as the store itself names it. */
export interface ExpenseItem {
  id: Id
  name: string
}

export interface ExpenseItemCalls {
  /** Ten to a page. */
  '/expend/project': Call<{ page?: number }, PagedList<ExpenseItem>>
  '/expend/project/post': Call<{ id?: Id; name: string }>
  '/expend/project/del': Call<{ id: Id }>
}
