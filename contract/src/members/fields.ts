import type { Call, Id, JsonText } from '../wire'

/** A field that the store added to its members (1), car orders (2) or vehicles (3). */
export interface CustomField {
  id: Id
  name: string
  type: 1 | 2 | 3
  value?: string
}

export type FieldValue = Pick<CustomField, 'id' | 'value'>

export interface FieldCalls {
  '/users/field': Call<{ type?: number }, { list: CustomField[] }>
  '/users/field/post/one': Call<{ id?: Id | null; name: string; type?: number }, CustomField>
  '/users/field/del': Call<{ id: Id }>
  /** Which rows of the member form stand in the open. */
  '/column_sort': Call<{ data: JsonText<string[]> }>
}
