import type { Maker } from '@velmora/contract/wire'

export const makerOf = (admin: Maker | null, boss: 'BOSS' | 'Boss' = 'BOSS') => (Number(admin?.is_admin) === 1 ? boss : (admin?.name ?? ''))
