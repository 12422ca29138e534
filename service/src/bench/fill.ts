import { pieces } from '../platform/database/search'
import type { Bench, Figure } from './index'

const members = 100_000
const records = 1_000_000
const items = 2_000

const surnames = [...'王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗']
const names = [...'芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英华玉兰红玲']

/** 100,000 members, who among them have been served a million times. */
export async function fillStore({ call, bare, enter, store }: Bench): Promise<Figure[]> {
  const people = Array.from({ length: members }, (_, i) => {
    const name = surnames[i % surnames.length]! + names[Math.floor(i / 20) % names.length]! + names[Math.floor(i / 540) % names.length]!
    const mobile = String(13_000_000_000 + i * 7919)
    const words = `${name} ${mobile}`
    return { name, mobile, words, search: pieces(words) }
  })
  for (let from = 0; from < members; from += 5_000) {
    await bare.query(
      `with sent as (select * from jsonb_to_recordset($2) as s(name text, mobile text, words text, search jsonb)),
            made as (insert into users (store_id, name, mobile, consume, dissipate_date) select $1, name, mobile, 100, now() from sent returning id, mobile)
       insert into users_search (users_id, words, search)
       select id, words, array(select jsonb_array_elements_text(search)) from made join sent using (mobile)`,
      [store, JSON.stringify(people.slice(from, from + 5_000))],
    )
  }
  await bare.query(
    `insert into product (store_id, uuid, name, type, price) select $1, 'item' || i, '商品' || i, 1 + i % 2, 10 + i % 90 from generate_series(1, ${items}) i`,
    [store],
  )
  await bare.query(
    `with member as (select array_agg(id) as ids from users where store_id = $1),
          made as (insert into records (store_id, users_id, type, type_name, money, real_collect, income, created_at)
                   select $1, ids[1 + i % ${members}], 5, '零散收银', 50, 50, 50, now() - i * interval '30 seconds' from member, generate_series(1, ${records}) i returning id, created_at)
     insert into record_pay (store_id, record_id, payment_id, money, created_at) select $1, id, 4, 50, created_at from made`,
    [store],
  )

  const search = { name: people[5_000]!.name, page: 1, limit: 30 }
  const phone = people[77_777]!.mobile
  /** All that a row of the list says of a member. */
  const rows = (from: string, more = '') => `
    select member.*, store.number, levels.name as level, referrer.name as parent${more},
      (select count(*) from users_coupon where users_id = member.id and used_at is null and deleted_at is null and expire_time > now()) as coupons,
      (select string_agg(license, ',') from users_cars where users_id = member.id and deleted_at is null) as plates,
      exists (select from users_card where users_id = member.id and deleted_at is null) as holds
    from (select * from ${from} order by id desc limit 30) as member
    join store on store.id = store_id left join levels on levels.id = level_id left join users as referrer on referrer.id = member.parent_id
    order by member.id desc`
  const found = async (words: string) => {
    await enter()
    return bare.query(
      `with found as materialized (
         select u.* from users u join users_search s on s.users_id = u.id
         where u.store_id = $1 and u.deleted_at is null and s.search @> $2 and strpos(s.words, $3) > 0)
       ${rows('found', ', (select count(*) from found) as total')}`,
      [store, pieces(words).filter(piece => piece.length > 1), words],
    )
  }
  return [
    { name: 'members by name', ours: () => call('/users', search), bare: () => found(search.name) },
    { name: 'member by phone', ours: () => call('/users', { ...search, name: phone }), bare: () => found(phone) },
    {
      name: 'member list, first page',
      ours: () => call('/users', { page: 1, limit: 30 }),
      bare: async () => {
        await enter()
        return bare.query(rows('users where store_id = $1 and deleted_at is null'), [store])
      },
    },
  ]
}
