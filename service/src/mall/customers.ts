// Customers order for themselves, outside this app.
import { ProductKind } from '@velmora/contract/codes'
import { MallOrderStatus, MallOrderType } from '@velmora/contract/mall/orders'
import type { Id } from '@velmora/contract/wire'
import { and, eq } from 'drizzle-orm'
import { z } from 'zod'
import { onSale } from '../items/catalogue'
import { product } from '../items/schema'
import { readMember } from '../members/profile/record'
import { findByMobile } from '../members/profile/save'
import { mobile, text, units } from '../platform/input'
import { act } from '../platform/outside/acts'
import { refuse, type Shop } from '../platform/shop'
import { receiveOrder } from './hand-over'
import { placeCardOrder, placeOrder } from './place'
import { askRefund } from './refunds'
import { mall_order } from './schema'
import { cardsForSale, tradeSettings } from './settings'

const memberWith = async (shop: Shop, mobile: string) => readMember(shop, (await findByMobile(shop, mobile)) ?? refuse('请先注册会员'))

export const orderSummary = ({ id, due }: { id: Id; due: string }) => (Number(due) ? { 订单: id, 待支付: due } : { 订单: id })

const ways = ['微信', '余额', '积分'] as const

const orderGoods = act({
  who: '顾客',
  what: '商城下单',
  fields: {
    mobile: '会员手机号',
    name: '商品名称',
    number: '数量',
    delivery: '配送：快递或自提',
    address: '收货地址',
    pay: '支付：微信、余额或积分',
    reward: '使用奖励金：是或否',
    remark: '备注',
  },
  input: z.object({
    mobile,
    name: text(100, 1, '请选择商品'),
    number: units.transform(number => number || 1),
    delivery: z.enum(['', '快递', '自提'], '配送方式为快递或自提'),
    address: text(200),
    pay: z.preprocess(way => way || ways[0], z.enum(ways, '支付方式为微信、余额或积分')),
    reward: z.enum(['', '是', '否'], '使用奖励金填是或否').default(''),
    remark: text(200),
  }),
  async run(shop, { mobile, name, number, delivery, address, pay, reward, remark }) {
    const member = await memberWith(shop, mobile)
    const [item] = await shop.tx
      .select({ id: product.id, type: product.type })
      .from(product)
      .where(and(eq(product.name, name), eq(product.shop_on, 1), await onSale(shop)))
      .orderBy(product.place)
      .limit(1)
    if (!item) refuse('商城没有该商品')
    const { send_express } = await tradeSettings(shop)
    const sent = delivery ? delivery === '快递' : !!send_express && item.type === ProductKind.goods
    if (sent && !address) refuse('请填写收货地址')
    return orderSummary(
      await placeOrder(shop, {
        users_id: member.id,
        remark,
        use_balance: pay === '余额',
        use_reward: reward === '是',
        type: pay === '积分' ? MallOrderType.points : MallOrderType.goods,
        lines: [{ product_id: item.id, number }],
        consignee: sent ? { name: member.name, mobile, address } : undefined,
      }),
    )
  },
})

const buyCard = act({
  who: '顾客',
  what: '商城办卡',
  fields: { mobile: '会员手机号', name: '卡项名称' },
  input: z.object({ mobile, name: text(100, 1, '请选择卡项') }),
  async run(shop, { mobile, name }) {
    const member = await memberWith(shop, mobile)
    const card = (await cardsForSale(shop)).find(card => card.name === name)
    return orderSummary(await placeCardOrder(shop, { users_id: member.id, card_id: card?.id ?? refuse('该卡项未开放自助购买') }))
  },
})

const order_no = text(20, 1, '请输入订单编号')

const wantMoneyBack = act({
  who: '顾客',
  what: '申请退款',
  fields: { order_no: '订单编号' },
  input: z.object({ order_no }),
  run: (shop, { order_no }) => askRefund(shop, order_no),
})

const confirmReceipt = act({
  who: '顾客',
  what: '确认收货',
  fields: { order_no: '订单编号' },
  input: z.object({ order_no }),
  async run(shop, { order_no }) {
    const [order] = await shop.tx
      .select({ id: mall_order.id })
      .from(mall_order)
      .where(
        and(eq(mall_order.store_id, shop.store), eq(mall_order.order_no, order_no), eq(mall_order.order_status, MallOrderStatus.shipped)),
      )
    return receiveOrder(shop, order?.id ?? refuse('没有待收货的订单'))
  },
})

export const customerActs = [orderGoods, buyCard, wantMoneyBack, confirmReceipt]
