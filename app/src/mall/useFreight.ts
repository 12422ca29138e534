import { FreightId, type FreightTemplate } from '@velmora/contract/mall/freight'
import { ApiCatalogue } from '@/api/catalogue'
import { useList } from '@/components/lists/useList'

/** These two, which every store has, are no templates. */
export const isBuiltIn = ({ id }: FreightTemplate) => id === FreightId.free || id === FreightId.fetched

/** What delivery may cost. `all`: with what is fetched in the store. */
export const useFreight = (all: boolean) =>
  useList<FreightTemplate, { list: { data: FreightTemplate[]; total: number; current_page: number } }>(
    page => ApiCatalogue.shopFreight(page),
    {
      onShow: true,
      emptyText: '暂无运费数据',
      rows: ({ list: { data, total, ...page } }) => ({
        ...page,
        list: all ? data : data.filter(({ id }) => id !== FreightId.fetched),
        // The built-in ones stand on the first page and are not counted.
        total: total + (all ? 2 : 1),
      }),
    },
  )
