import type { PaymentMethodEntry } from '@velmora/contract/sales/payment'

/**
 * By what the store itself can pay: not by the code on a customer's phone, which comes last,
 * and where it settles a debt, not by arrears, which come fifth.
 */
export const methodsToPayBy = (methods: PaymentMethodEntry[], settles: boolean) =>
  methods.slice(0, -1).filter((_, place) => !settles || place !== 4)
