/** Who wrote a document: the store's administrator is the boss. */
export const makerOf = (admin: { name: string; is_admin: number } | null, boss: 'BOSS' | 'Boss') =>
  Number(admin?.is_admin) === 1 ? boss : (admin?.name ?? '')
