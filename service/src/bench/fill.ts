import { searchPieces } from '../platform/database/search'
import { now, type Bench } from './store'

const members = 100_000
const records = 1_000_000
const items = 2_000

const surnames = [...'王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗']
const names = [...'芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英华玉兰红玲']

export const people = Array.from({ length: members }, (_, i) => {
  const name = surnames[i % surnames.length]! + names[Math.floor(i / 20) % names.length]! + names[Math.floor(i / 540) % names.length]!
  return { name, mobile: String(13_000_000_000 + i * 7919) }
})

/** 100,000 members, who came in the course of years and among them have been served a million times. */
export async function fillStore({ ask, store }: Bench) {
  for (let from = 0; from < members; from += 5_000) {
    const sent = people.slice(from, from + 5_000).map((one, i) => {
      const words = `${one.name} ${one.mobile}`
      return { ...one, words, search: searchPieces(words), created_at: new Date(now.getTime() - (members - from - i) * 600_000) }
    })
    await ask(
      `with sent as (select * from jsonb_to_recordset($2) as s(name text, mobile text, words text, search jsonb, created_at timestamptz)),
            made as (insert into users (store_id, name, mobile, consume, dissipate_date, created_at)
                     select $1, name, mobile, 100, $3, created_at from sent returning id, mobile)
       insert into users_search (users_id, words, search)
       select id, words, array(select jsonb_array_elements_text(search)) from made join sent using (mobile)`,
      [store, JSON.stringify(sent), now],
    )
  }
  await ask(
    `insert into product (store_id, uuid, name, type, price) select $1, 'item' || i, '商品' || i, 1 + i % 2, 10 + i % 90 from generate_series(1, ${items}) i`,
    [store],
  )
  await ask(
    `with member as (select array_agg(id) as ids from users where store_id = $1),
          made as (insert into records (store_id, users_id, type, type_name, money, real_collect, income, created_at)
                   select $1, ids[1 + i % ${members}], 5, '零散收银', 50, 50, 50, $2::timestamptz - i * interval '30 seconds'
                   from member, generate_series(1, ${records}) i returning id, created_at)
     insert into record_pay (store_id, record_id, payment_id, money, created_at) select $1, id, 4, 50, created_at from made`,
    [store, now],
  )
}
