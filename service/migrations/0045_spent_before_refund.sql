-- Points and rewards that had been spent when their bill was undone were missing in all that the member ever got.
update users set total_reward = total_reward + greatest(undone.reward, 0), total_integral = total_integral + greatest(undone.points, 0)
from (
  select credit.users_id,
    coalesce(sum(credit.value - unused.qty) filter (where credit.field = 'money_reward'), 0) as reward,
    coalesce(sum(credit.value - unused.qty) filter (where credit.field = 'integral'), 0) as points
  from member_log as credit
  left join lots on lots.member_log_id = credit.id
  cross join lateral (
    select coalesce(sum((taken ->> 'qty')::numeric), 0) as qty
    from member_log as change, jsonb_array_elements(change.lots) as taken
    where change.users_id = credit.users_id and change.field = credit.field and (taken ->> 'id')::bigint = lots.id
      and change.type_name in ('积分过期', '卡项作废')
  ) as unused
  where credit.refund = 1 and credit.field in ('money_reward', 'integral')
  group by credit.users_id
) as undone
where users.id = undone.users_id;
