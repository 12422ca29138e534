// Seckills, group buys and bargains, as the shop offers and follows them.
import { FreightId } from '@velmora/contract/mall/freight'
import { MallOrderType } from '@velmora/contract/mall/orders'
import { BargainStatus, GroupStatus, type ActivityCalls } from '@velmora/contract/marketing/activities'
import type { Money } from '@velmora/contract/wire'
import { z } from 'zod'
import { announced } from '../../messaging/mailings'
import { calls } from '../../platform/http/calls'
import {
  code,
  count,
  filled,
  flag,
  given,
  id,
  json,
  lines,
  maybe,
  moment,
  money,
  oneOrTwo,
  page,
  text,
  units,
  wrongNumber,
} from '../../platform/input'
import type { Shop } from '../../platform/shop'
import type { ActivityKind } from '../schema'
import { helpersOf, listBargains } from './bargains'
import { addGoods, deleteGoods, goodsInfo, listGoods, type NewGoods } from './goods'
import { listGroups, membersOf } from './groups'
import { listBuyers } from './seckill'

const { seckill, groupBuy, bargain } = MallOrderType

/** What the three forms have in common. */
const goods = {
  data_id: filled(id, '请选择项目商品'),
  type: z.coerce.number().pipe(z.literal(1)),
  price: filled(money, '请输入原价'),
  start_time: given(moment, '请选择开始时间'),
  end_time: given(moment, '请选择结束时间'),
  sort: maybe(count.pipe(z.number().max(100, '排序数值为0~100'))),
  content: text(20_000),
  images: json(lines(text(500)), []),
  image_arr: text(50_000),
  is_show: flag,
  image: text(500),
  sms_send: flag,
  freight_id: maybe(z.coerce.number(wrongNumber).int(wrongNumber).min(FreightId.fetched, wrongNumber)),
}

/** A slip of the finger would be paid by customers. */
const isCheaper = ({ price, price_activity }: { price: Money; price_activity: Money }) => Number(price_activity) <= Number(price)

const seckillForm = z
  .object({
    ...goods,
    price_activity: filled(money, '请输入秒杀价'),
    stock: filled(units, '请输入商品数量'),
    quota: units,
    base_number: count,
  })
  .refine(({ quota, stock }) => quota <= stock, '限购数量不能大于活动商品数量')
  .refine(isCheaper, '秒杀价不能大于原价')

const groupBuyForm = z
  .object({
    ...goods,
    price_activity: filled(money, '请输入成团价'),
    people_number: filled(units, '请输入成团人数').pipe(z.number().min(2, '成团人数不能少于2人')),
    quota: filled(units, '请输入限购数量'),
    prescription: units.pipe(
      z
        .number()
        .min(1, '请选择有效成团时效')
        .max(31 * 24, wrongNumber),
    ),
    mode: oneOrTwo,
    base_number: count,
  })
  .refine(isCheaper, '成团价不能大于原价')

const bargainForm = z
  .object({
    ...goods,
    price_min: filled(money, '请输入最低价'),
    help_max: filled(money, '请输入最高一刀'),
    help_min: filled(money, '请输入最低一刀'),
    display: oneOrTwo,
    mode: oneOrTwo,
    join_only: oneOrTwo,
    help_only: maybe(oneOrTwo),
  })
  .refine(({ price, price_min }) => Number(price_min) < Number(price), '最低价不能大于等于原价')
  .refine(({ price, help_max }) => Number(help_max) <= Number(price), '最高一刀不能大于原价')
  .refine(({ help_min, help_max }) => Number(help_min) <= Number(help_max), '最高一刀不可小于最低一刀')

const post = <Form extends z.ZodType<NewGoods>>(kind: ActivityKind, input: Form) => ({
  writes: true as const,
  done: announced('添加成功'),
  input,
  run: (shop: Shop, sent: z.infer<Form>) => addGoods(shop, kind, sent),
})

const search = text(50)

export default calls<ActivityCalls>({
  '/seckill': { input: z.object(page), run: listGoods(seckill) },
  '/seckill/info': { input: z.object({ id }), run: goodsInfo(seckill) },
  '/seckill/post': { right: 'secondKillEvent', ...post(seckill, seckillForm) },
  '/seckill/del': { writes: true, right: 'secondKillEvent', input: z.object({ id }), run: deleteGoods(seckill) },
  '/seckill/join': { input: z.object(page), run: listBuyers },
  '/collage': { input: z.object(page), run: listGoods(groupBuy) },
  '/collage/info': { input: z.object({ id }), run: goodsInfo(groupBuy) },
  '/collage/post': { right: 'groupBuyEvent', ...post(groupBuy, groupBuyForm) },
  '/collage/del': { writes: true, right: 'groupBuyEvent', input: z.object({ id }), run: deleteGoods(groupBuy) },
  '/store/collagejoin': { input: z.object({ ...page, status: code(GroupStatus), search }), run: listGroups },
  '/store/collagejoin/info': { input: z.object({ id }), run: membersOf },
  '/bargain': { input: z.object(page), run: listGoods(bargain) },
  '/bargain/info': { input: z.object({ id }), run: goodsInfo(bargain) },
  '/bargain/post': { right: 'haggleEvent', ...post(bargain, bargainForm) },
  '/bargain/del': { writes: true, right: 'haggleEvent', input: z.object({ id }), run: deleteGoods(bargain) },
  '/bargain/join': { input: z.object(page), run: listBargains },
  '/store/bargainjoin': { input: z.object({ ...page, status: code(BargainStatus), search }), run: listBargains },
  '/store/bargainjoin/info': { input: z.object({ id }), run: helpersOf },
})
