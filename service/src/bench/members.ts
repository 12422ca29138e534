import { pieces } from '../platform/database/search'
import { people } from './fill'
import type { Bench, Figure } from './store'

/** All that a row of the list says of a member. */
const rows = (from: string, more = '') => `
  select member.*, store.number, levels.name as level, referrer.name as parent${more},
    (select count(*) from users_coupon where users_id = member.id and used_at is null and deleted_at is null and expire_time > now()) as coupons,
    (select string_agg(license, ',') from users_cars where users_id = member.id and deleted_at is null) as plates,
    exists (select from users_card where users_id = member.id and deleted_at is null) as holds
  from (select * from ${from} order by id desc limit 30) as member
  join store on store.id = store_id left join levels on levels.id = level_id left join users as referrer on referrer.id = member.parent_id
  order by member.id desc`

/** Finding members, and the list of them. */
export function memberFigures({ call, ask, enter, store }: Bench): Figure[] {
  const search = (name: string, wanted: string): Figure => ({
    name,
    ours: () => call('/users', { name: wanted, page: 1, limit: 30 }),
    bare: () =>
      Promise.all([
        enter(),
        ask(
          `with found as materialized (
             select u.* from users u join users_search s on s.users_id = u.id
             where u.store_id = $1 and u.deleted_at is null and s.search @> $2 and strpos(s.words, $3) > 0)
           ${rows('found', ', (select count(*) from found) as total')}`,
          [store, pieces(wanted).filter(piece => piece.length > 1), wanted],
        ),
      ]),
    times: 1.5,
  })
  return [
    search('members by name', people[5_000]!.name),
    search('member by phone', people[77_777]!.mobile),
    {
      name: 'member list, first page',
      ours: () => call('/users', { page: 1, limit: 30 }),
      bare: () => Promise.all([enter(), ask(rows('users where store_id = $1 and deleted_at is null'), [store])]),
      times: 1.5,
    },
  ]
}
