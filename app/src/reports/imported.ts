import type { LegacyAction, LegacyActions, LegacyReply } from '@velmora/contract/reports/imported'
import { ApiCatalogue } from '@/api/catalogue'
import type { Reply } from '@/platform/screen'

/** Asks for records of the system that the store used before; the reply is that of the action. */
export const askImported = <Action extends LegacyAction>(action: Action, sent: LegacyActions[Action]['sent']) =>
  ApiCatalogue.accountgetLog({ action, ...sent } as never) as Promise<Reply<LegacyReply<LegacyActions[Action]['data']>>>
