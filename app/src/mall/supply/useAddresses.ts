import type { StoreAddress } from '@velmora/contract/mall/supply-addresses'
import { ApiCatalogue } from '@/api/catalogue'
import { useList } from '@/components/lists/useList'

/** The store's delivery addresses. */
export const useAddresses = () =>
  useList<StoreAddress, { data: StoreAddress[] }>(() => ApiCatalogue.storeAddressList({}), {
    rows: ({ data }) => ({ all: data }),
    onShow: true,
    emptyText: '',
  })
