import type { CardTypeCalls } from './types'

export interface CardsCalls extends CardTypeCalls {}
