import type { Call, Id } from '../wire'

export interface OldRates {
  goods_commission: string
  card_commission: string
  service_commission: string
}

/** A position: what its holders earn is set for all of them. */
export interface JobRecord extends OldRates {
  id: Id
  name: string
  all_open: 1 | 2
  all_goods_commission: string
  all_card_commission: string
  all_service_commission: string
}

export interface JobCalls {
  '/job': Call<undefined, { list: JobRecord[] }>
  /** Every position, with how many hold it. */
  '/productSet/jobList': Call<undefined, { id: Id; name: string; person_num: number }[]>
  '/job/info': Call<{ id: Id }, { job: JobRecord }>
  '/job/post': Call<Partial<JobRecord>>
  '/job/del': Call<{ id: Id }>
}
