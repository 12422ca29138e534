import type { Call, Id, JsonText, Money } from '../wire'

/** What a customer may add to an item, by question. */
export interface ProductLabelGroup {
  id: Id
  name: string
  titles: { title: string; labels: ProductLabel[] }[]
}

export interface ProductLabel {
  id: Id
  name: string
  price: Money
}

/** The labels of one question, as they are saved. */
export interface LabelTitleForm {
  title: string
  labels: { name: string; price: Money }[]
}

export interface LabelCalls {
  '/product/label/list': Call<undefined, { list: ProductLabelGroup[] }>
  '/product/label/form': Call<{ id?: Id; name: string; titles: JsonText<LabelTitleForm[]> }>
  '/product/label/delete': Call<{ id: Id }>
}
