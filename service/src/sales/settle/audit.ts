// Recomputes every figure from the ledger that explains it. A store whose books agree gets an empty list.
import { sql, type SQL } from 'drizzle-orm'
import { unused } from '../../members/lots'
import type { Tx } from '../../platform/database/database'

/** Each query answers the rows that are wrong. */
const checks: Record<string, SQL> = {
  'a member has another figure than his log says': sql`
    select users.id, figure.field, figure.value, coalesce(log.value, 0) as log
    from users
    cross join lateral (values
      ('money', money), ('money_reward', money_reward), ('integral', integral), ('arrears', arrears), ('consume', consume)
    ) as figure(field, value)
    left join lateral (
      select sum(value) as value from member_log where users_id = users.id and field = figure.field
    ) as log on true
    where figure.value <> coalesce(log.value, 0)`,
  'a member got another sum in all than his log says': sql`
    select users.id, figure.field, figure.value, coalesce(log.value, 0) as log
    from users
    cross join lateral (values ('money', total), ('money_reward', total_reward), ('integral', total_integral)) as figure(field, value)
    left join lateral (
      select sum(member_log.value - case refund when 0 then 0 else coalesce(${unused}, 0) end) as value
      from member_log left join lots on member_log_id = member_log.id
      where member_log.users_id = users.id and member_log.field = figure.field
        and case refund when 0 then value > 0 else figure.field <> 'money' end
    ) as log on true
    where figure.value <> coalesce(log.value, 0)`,
  'an item on a card has another count than its log says': sql`
    select item.id, number, log."after" as log
    from users_card_product as item
    left join lateral (select "after" from member_log where users_card_product_id = item.id order by id desc limit 1) as log on true
    where number <> coalesce(log."after", 0) or (number_type = 2) <> (number = 99999999)`,
  'a card has another count than its items or its log say': sql`
    select card.id, surplus_number
    from users_card as card
    left join lateral (select sum(number) as number from users_card_product where users_card_id = card.id) as items on true
    left join lateral (
      select sum(value) as value from member_log where users_card_id = card.id and field = 'number' and users_card_product_id is null
    ) as log on true
    where surplus_number <> case card_type when 7 then coalesce(log.value, 0) else least(coalesce(items.number, 0), 99999999) end`,
  'a card has another balance than its log says': sql`
    select card.id, use_money
    from users_card as card
    cross join lateral (select coalesce(sum(value), 0) as value from member_log where users_card_id = card.id and field = 'use_money') as log
    where use_money <> log.value`,
  'a log has a gap': sql`
    select id, before, previous
    from (
      select id, field, before, lag("after") over (partition by users_id, field, users_card_id, users_card_product_id order by id) as previous
      from member_log
    ) as log
    where field <> 'days' and before <> coalesce(previous, 0)`,
  'lots hold another sum than there is': sql`
    select purse.*, coalesce(lots.value, 0) as lots
    from (
      select id as users_id, 'money' as field, null::bigint as card, null::bigint as item, greatest(money, 0) as value from users
      union all select id, 'integral', null, null, integral from users
      union all select id, 'money_reward', null, null, money_reward from users
      union all select users_id, 'use_money', id, null, use_money from users_card
      union all select users_id, 'number', id, null, surplus_number from users_card where card_type = 7
      union all select users_id, 'number', card.id, item.id, item.number
        from users_card_product as item join users_card as card on card.id = users_card_id where item.number_type = 1
    ) as purse
    left join lateral (
      select sum("left") as value from lots
      where users_id = purse.users_id and field = purse.field
        and users_card_id is not distinct from card and users_card_product_id is not distinct from item
    ) as lots on true
    where purse.value <> coalesce(lots.value, 0)`,
  'the stock is not the sum of its movements': sql`
    select store_id, product_id, stock, moved.num
    from stock
    cross join lateral (
      select coalesce(sum(num), 0) as num from stock_movement where store_id = stock.store_id and product_id = stock.product_id
    ) as moved
    where stock <> moved.num`,
  'a supplier is owed another sum than his ledger says': sql`
    select supplier.id, arrears, opening + changed as ledger
    from supplier
    cross join lateral (select coalesce(sum(change), 0) as changed from supplier_ledger where supplier_id = supplier.id) as log
    where arrears <> opening + changed`,
  'a coupon is spent on a bill that was refunded': sql`
    select users_coupon.id from users_coupon join records on records.id = record_id where refund = 1`,
  'the online balance knows a payment by code otherwise than its bill': sql`
    select charge.id, online.value, online.status
    from payment charge
    join record_pay on charge_id = charge.id
    join records on records.id = record_id
    left join online_ledger online on source = 'charge' and online.source_id = charge.id
    where online.value is distinct from charge.money or (online.status = 2) <> (refund = 1 and cash_back = 0)`,
  'the online balance holds what a customer has back, or lacks what he paid': sql`
    select online.id, online.status
    from online_ledger online
    join payment on kind = source and coalesce(payment.source_id, payment.id) = online.source_id
    group by online.id
    having bool_or(state = 'used') <> (online.status <> 2)`,
  'the online balance knows a deposit otherwise than its booking': sql`
    select bookings.id, online.value, online.status
    from bookings
    left join online_ledger online on source = 'booking' and online.source_id = bookings.id
    left join records on records.id = record_id
    where bookings.deposit > 0 and bookings.status > 0 and (
      online.value is distinct from bookings.deposit
      or (online.status = 2) <> ((bookings.status = 3 or coalesce(records.refund, 0) = 1) and coalesce(cash_back, 0) = 0)
    )`,
  'a bill took in another sum than was paid': sql`
    select records.id, income, paid.money as paid
    from records
    cross join lateral (select coalesce(sum(money), 0) as money from record_pay where record_id = records.id and payment_id <> 5) as paid
    where paid.money <> 0 and paid.money <> income`,
}

export async function audit(tx: Tx): Promise<string[]> {
  const wrong = []
  for (const [fault, query] of Object.entries(checks)) {
    const { rows } = await tx.execute(query)
    wrong.push(...rows.map(row => `${fault}: ${JSON.stringify(row)}`))
  }
  return wrong
}
