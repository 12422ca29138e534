// Why an activity cannot be saved yet, in the order in which its form asks.
type Typed = string | number

interface Figures {
  price: Typed
  /** As text, which sorts by time. */
  start_time: string
  end_time: string
}

const first = (faults: [wrong: boolean, message: string][]) => faults.find(([wrong]) => wrong)?.[1]

export const seckillFault = (fields: Figures & Record<'price_activity' | 'stock' | 'quota', Typed>) =>
  first([
    [!fields.price, '请输入原价'],
    [!fields.price_activity, '请输入秒杀价'],
    [!!fields.end_time && fields.end_time <= fields.start_time, '结束时间不能小于开始时间'],
    [!fields.stock, '请输入商品数量'],
    [Number(fields.quota) > Number(fields.stock), '限购数量不能大于活动商品数量'],
  ])

export const groupBuyFault = (fields: Figures & Record<'price_activity' | 'people_number' | 'quota' | 'prescription', Typed>) =>
  first([
    [!fields.price, '请输入原价'],
    [!fields.price_activity, '请输入成团价'],
    [!fields.people_number, '请输入成团人数'],
    [!fields.quota, '请输入限购数量'],
    [!fields.prescription, '请选择有效成团时效'],
    [!fields.start_time, '请选择开始时间'],
    [!fields.end_time, '请选择结束时间'],
    [fields.end_time <= fields.start_time, '结束时间不能小于开始时间'],
  ])

export function bargainFault(fields: Figures & Record<'price_min' | 'help_max' | 'help_min', Typed>) {
  const [price, lowest, most, least] = [fields.price, fields.price_min, fields.help_max, fields.help_min].map(Number) as number[]
  return first([
    [price === lowest || Number.isNaN(price! - lowest!), '最低价不能大于等于原价'],
    [price! < most!, '最高一刀不能大于原价'],
    [!fields.price_min, '请输入最低价'],
    [!fields.help_max, '请输入最高一刀'],
    [!fields.help_min, '请输入最低一刀'],
    [lowest! > price!, '最低价不可高于原价'],
    [least! > most!, '最高一刀不可小于最低一刀'],
    [!fields.start_time, '请选择开始时间'],
    [!fields.end_time, '请选择结束时间'],
    [fields.end_time <= fields.start_time, '结束时间必须大于开始时间'],
  ])
}
