import { periodOf } from '../platform/period'
import { now, type Bench, type Figure } from './store'

/** What the app asks of the reports: the home screen after every sale, the statistics now and then. */
export function reportFigures({ call, ask, enter, store }: Bench): Figure[] {
  const income = (period: Parameters<typeof periodOf>[0]) => {
    const { from, to } = periodOf(period, now)
    return ask('select sum(income) from records where store_id = $1 and refund = 0 and created_at >= $2 and created_at < $3', [
      store,
      from,
      to,
    ])
  }
  const today = () => {
    const { from, to } = periodOf('tody', now)
    const bills = 'from records where records.store_id = $1 and refund = 0 and records.created_at >= $2 and records.created_at < $3'
    const of = (table: string) => bills.replace('where', `join ${table} on record_id = records.id where`)
    return [
      `select is_wx_order, type, sum(income) ${bills} group by 1, 2`,
      `select sum(cost * use_number) ${of('record_product')}`,
      `select sum(commission.money), sum(achievement) ${of('commission')}`,
      `select payment_id, sum(record_pay.money) ${of('record_pay')} group by 1`,
      'select field, sum(value) from member_log where store_id = $1 and value > 0 and refund = 0 and created_at >= $2 and created_at < $3 group by 1',
      'select count(*) from users where store_id = $1 and deleted_at is null and created_at >= $2 and created_at < $3',
      'select sum(money) from expend where store_id = $1 and is_cost = 1 and deleted_at is null and time_date >= $2::date and time_date < $3::date',
    ].map(text => ask(text, [store, from, to]))
  }
  const unspent = () => [
    ask('select sum(money) from users where store_id = $1 and deleted_at is null', [store]),
    ask(
      `select sum(item.number) from users_card_product item join users_card card on card.id = users_card_id join users on users.id = users_id
       where users.store_id = $1 and users.deleted_at is null and card.deleted_at is null and number_type = 1`,
      [store],
    ),
  ]
  return [
    {
      name: 'takings on the home screen',
      ours: () => call('/tongji', { type: 'index1_2' }),
      bare: () => Promise.all([enter(), ...(['tody', 'yesterday', 'week', 'month', 'lastMonth'] as const).map(income)]),
      times: 1.5,
    },
    {
      name: 'statistics',
      ours: () => call('/tongji', { type: 'new_app' }),
      bare: () => Promise.all([enter(), ...today(), ...unspent()]),
      times: 1.5,
    },
  ]
}
