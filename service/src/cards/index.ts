import type { CardsCalls } from '@velmora/contract/cards/index'
import type { Area } from '../platform/http/calls'
import types from './types'

export default {
  calls: {
    ...types,
  },
} satisfies Area<CardsCalls>
