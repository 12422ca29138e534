import { storage } from '@/platform/storage'

/** A reseller whose stores get no tutorials. */
const withoutTutorials = 116

export const offersTutorials = () => storage.get('supplier_id') !== withoutTutorials
