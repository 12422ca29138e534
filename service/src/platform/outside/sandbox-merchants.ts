// What the sandbox's payment provider knows of banks, trades and places.
import { areaList } from '@vant/area-data'
import type { BankBranch, Region, Trade } from '@velmora/contract/finance/merchant-account'
import { renderSVG } from 'uqr'
import type { Outside } from './index'

// oxfmt-ignore
const banks = [
  { code: '0102', name: '中国工商银行' }, { code: '0103', name: '中国农业银行' }, { code: '0104', name: '中国银行' },
  { code: '0105', name: '中国建设银行' }, { code: '0301', name: '交通银行' }, { code: '0403', name: '中国邮政储蓄银行' },
  { code: '0308', name: '招商银行' }, { code: '0302', name: '中信银行' }, { code: '0303', name: '中国光大银行' },
  { code: '0304', name: '华夏银行' }, { code: '0305', name: '中国民生银行' }, { code: '0306', name: '广发银行' },
  { code: '0309', name: '兴业银行' }, { code: '0310', name: '上海浦东发展银行' }, { code: '0307', name: '平安银行' },
]

// oxfmt-ignore
const trades: [string, string, [string, string][]][] = [
  ['10', '餐饮娱乐', [['5812', '餐馆、酒楼'], ['5813', '酒吧、茶馆、咖啡馆'], ['5814', '快餐店'], ['7911', '歌舞厅、KTV'], ['7932', '台球、棋牌、保龄球']]],
  ['20', '美容健康', [['7230', '美容美发、美甲'], ['7297', '按摩、足浴'], ['7298', '水疗、SPA'], ['7997', '健身、瑜伽、体育会所'], ['8099', '医疗保健、康复理疗']]],
  ['30', '汽车服务', [['7542', '洗车'], ['7538', '汽车维修保养'], ['5533', '汽车配件'], ['5532', '轮胎'], ['7523', '停车场']]],
  ['40', '零售百货', [['5411', '超市、便利店'], ['5311', '百货商店'], ['5651', '服装鞋帽'], ['5977', '化妆品'], ['5995', '宠物及用品'], ['5499', '食品、水果、烟酒']]],
  ['50', '生活服务', [['7216', '干洗店'], ['7211', '洗衣服务'], ['7221', '摄影工作室'], ['7299', '家政及其他生活服务'], ['7629', '家电维修']]],
  ['60', '教育培训', [['8299', '培训机构、兴趣班'], ['8351', '幼儿园、托管'], ['8244', '职业技能培训']]],
  ['70', '酒店旅游', [['7011', '酒店、宾馆、民宿'], ['4722', '旅行社'], ['7996', '游乐园']]],
]

const tradeTree: Trade[] = trades.map(([mcc_id, mcc_name, parts]) => ({
  mcc_id,
  mcc_name,
  children: parts.map(([mcc_id, mcc_name]) => ({ mcc_id, mcc_name, children: [] })),
}))

const { province_list, city_list, county_list } = areaList

const region = (yl_code: string, yl_name: string, yl_pr_name: string): Region => ({ yl_code, yl_name, yl_pr_name, children: [] })

function regionTree(): Region[] {
  const provinces = new Map(Object.entries(province_list).map(([code, name]) => [code.slice(0, 2), region(code, name, '')]))
  const cities = new Map<string, Region>()
  for (const [code, name] of Object.entries(city_list)) {
    const province = provinces.get(code.slice(0, 2))!
    const city = region(code, name, province.yl_name)
    province.children.push(city)
    cities.set(code.slice(0, 4), city)
  }
  for (const [code, name] of Object.entries(county_list)) {
    const city = cities.get(code.slice(0, 4))!
    // A city that is a province is named once.
    const place = city.yl_name === city.yl_pr_name ? city.yl_name : city.yl_pr_name + city.yl_name
    city.children.push(region(code, name, place))
  }
  return [...provinces.values()]
}
let regions: Region[] | undefined

/** Every bank has one in every district. */
function* branches(): Generator<BankBranch> {
  for (const { code, name } of banks) {
    for (const [place, district] of Object.entries(county_list)) {
      const city = city_list[`${place.slice(0, 4)}00`] ?? ''
      yield { zfxt_cyzqc: `${name}${city.replace(/市$/, '')}${district}支行`, zfxt_hh: `${code.slice(1)}${place}001` }
    }
  }
}

export const merchants: Outside['merchants'] = {
  banks: async () => banks,
  trades: async () => tradeTree,
  regions: async () => (regions ??= regionTree()),
  async branches(text) {
    const words = text.split(/\s+/)
    const found = []
    for (const branch of branches()) {
      if (words.every(word => branch.zfxt_cyzqc.includes(word))) found.push(branch)
      if (found.length === 50) break
    }
    return found
  },
  async numbers(store) {
    const code = (wallet: string) => `data:image/svg+xml;base64,${Buffer.from(renderSVG(`sandbox/${wallet}/${store}`)).toString('base64')}`
    return {
      numbers: [{ bangdingcommercode: `8223300${store}0`.padEnd(15, '1'), termMercode: `${store}`.padStart(8, '0'), username: '收银台' }],
      codes: [{ alipayCertUrl: code('alipay'), wechatCertUrl: code('wechat') }],
    }
  },
}
