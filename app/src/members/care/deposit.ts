// Goods that a member leaves in the store's keeping, as the form and its picker hold them.
import { fullName } from '@velmora/contract/items/products'
import type { DepositedProduct } from '@velmora/contract/members/deposits'
import type { Id, Money } from '@velmora/contract/wire'

export interface DepositLine extends DepositedProduct {
  id: Id
  image: string
  price: Money
  /** How many are still there, where some are taken out. */
  left?: number
  number: number | string
}

export interface AccessForm {
  /** 1 left, 2 taken out. */
  type: '1' | '2'
  products: DepositLine[]
  productsName: string
  remark: string
}

export const newAccess = (type: '1' | '2' = '1'): AccessForm => ({ type, products: [], productsName: '', remark: '' })

export const withNumber = (lines: DepositLine[]) => lines.filter(({ number }) => Number(number) > 0)

export const namesOf = (lines: DepositLine[]) => lines.map(line => `${fullName(line)}:${Number(line.number)}次`).join(',')
