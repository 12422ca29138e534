import { ApiResultCode } from '@velmora/contract/wire'
import { beforeEach, expect, test, vi } from 'vitest'
