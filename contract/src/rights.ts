// What an operator may be allowed to do. The routes are the keys that screens and calls test;
// the ids are kept in operators' accounts, so a number that has been given out is never used again.

const tree = [
  [
    1,
    '收银',
    [
      [101, 'addCard', '办卡/充值'],
      [102, 'addCount', '充次数'],
      [103, 'addMoney', '充余额'],
      [104, 'deductCard', '扣卡结账'],
      [105, 'consume', '零散收银'],
      [106, 'cash', '快速收银'],
      [107, 'scanCarLicense', '扫车牌'],
      [108, 'Billing', '维保开单'],
      [109, 'roomConsume', '房台消费'],
      [110, 'preferential', '优惠与改价'],
      [111, 'Ctime', '修改消费时间'],
      [112, 'returnMoney', '会员还款'],
    ],
  ],
  [
    2,
    '会员',
    [
      [201, 'mobile', '查看完整手机号'],
      [202, 'editMember', '编辑会员资料'],
      [203, 'mydiscount', '修改会员等级'],
      [204, 'changeMoneyRemaining', '调整卡项剩余'],
      [205, 'deleteCard', '删除会员卡'],
      [206, 'changeBounty', '调整奖励金'],
      [207, 'changePoints', '调整积分'],
      [208, 'exchangePoints', '积分兑换'],
      [209, 'memberFeedback', '会员反馈'],
    ],
  ],
  [
    3,
    '项目商品',
    [
      [301, 'addProduct', '新增项目商品'],
      [302, 'editProduct', '编辑项目商品'],
      [303, 'seeProductCost', '查看成本价'],
    ],
  ],
  [
    4,
    '库存',
    [
      [401, 'warehousing', '采购入库'],
      [402, 'returnStock', '采购退货'],
      [403, 'changeStock', '库存调拨'],
      [404, 'calcStock', '库存盘点'],
      [405, 'supplierManag', '供应商管理'],
      [406, 'supplierRecord', '供应商对账'],
      [407, 'buyCount', '采购统计'],
      [408, 'changeCount', '调拨统计'],
      [409, 'stockCount', '盘点统计'],
      [410, 'thresholdStock', '库存预警'],
      [411, 'queryStock', '库存流水'],
    ],
  ],
  [
    5,
    '员工',
    [
      [501, 'addStuff', '新增员工'],
      [502, 'editStuff', '编辑员工'],
      [503, 'deleteStuff', '删除员工'],
      [504, 'editAttendance', '考勤记录'],
      [505, 'seeAchievement', '查看员工业绩'],
      [506, 'mCommission', '修改提成金额'],
      [507, 'rewardRecords', '奖惩记录'],
      [508, 'addprizeSetting', '新增奖惩'],
      [509, 'calcSalary', '核算工资'],
      [510, 'seeSalary', '查看工资'],
    ],
  ],
  [
    6,
    '预约',
    [
      [601, 'addReservation', '新增预约'],
      [602, 'cancelReservation', '取消预约'],
      [603, 'reservationProduct', '预约项目'],
      [604, 'reservationStaff', '预约员工'],
      [605, 'reservationSetting', '预约设置'],
    ],
  ],
  [
    7,
    '微商城',
    [
      [701, 'productShelves', '商品上架'],
      [702, 'shipment', '发货与核销'],
      [703, 'banner', '轮播图'],
      [704, 'logistics', '物流管理'],
      [705, 'dealSetting', '交易设置'],
    ],
  ],
  [
    8,
    '营销',
    [
      [801, 'haggleEvent', '砍价活动'],
      [802, 'groupBuyEvent', '拼团活动'],
      [803, 'secondKillEvent', '秒杀活动'],
      [804, 'recommendReturn', '推荐返利'],
      [805, 'consumeReturn', '消费返利'],
      [806, 'fullDecrement', '全店满减'],
      [807, 'coupon', '优惠券'],
      [808, 'raffleEvent', '幸运抽奖'],
      [809, 'professionUnion', '异业联盟'],
      [810, 'wakeupSleeping', '唤醒沉睡客户'],
      [811, 'autoVisit', '自动回访'],
      [812, 'birthdayCare', '生日关怀'],
      [813, 'sendMessage', '短信群发'],
      [814, 'Micronotification', '微信通知群发'],
      [815, 'tiktokScreen', '短视频推广'],
      [816, 'peopleGoShop', '引流到店'],
    ],
  ],
  [
    9,
    '统计',
    [
      [901, 'shopCount', '查看营业统计'],
      [902, 'profitTg', '利润统计'],
      [903, 'paySetting', '支出管理'],
      [904, 'expenditureeletion', '删除支出'],
    ],
  ],
  [
    10,
    '设置',
    [
      [1001, 'shopInfo', '门店资料'],
      [1002, 'cardSetting', '会员卡设置'],
      [1003, 'jobSetting', '岗位设置'],
      [1004, 'memberLevel', '会员等级'],
      [1005, 'commissionSetting', '提成设置'],
      [1006, 'prizeSetting', '奖惩设置'],
      [1007, 'clockSetting', '打卡设置'],
      [1008, 'clockStaff', '打卡员工'],
      [1009, 'account', '提现账户'],
      [1010, 'pointSetting', '积分设置'],
      [1011, 'messageSetting', '短信设置'],
      [1012, 'printSetting', '打印设置'],
    ],
  ],
] as const

export type Right = (typeof tree)[number][2][number][1]

/** Either changes the categories, units and labels that the editors of items offer. */
export const itemRights: Right[] = ['addProduct', 'editProduct']

/** Any of them opens the staff management. */
export const staffRights: Right[] = [
  'rewardRecords',
  'addStuff',
  'editStuff',
  'deleteStuff',
  'editAttendance',
  'seeAchievement',
  'calcSalary',
  'seeSalary',
  'addprizeSetting',
  'mCommission',
]

export interface MenuTreeNode {
  id: number
  name: string
  route: string
  logo: string
  children?: MenuTreeNode[]
}

export const menuTree: MenuTreeNode[] = tree.map(([id, name, items]) => ({
  id,
  name,
  route: '',
  logo: '',
  children: items.map(([id, route, name]) => ({ id, name, route, logo: `/static/rights/${route}.svg` })),
}))

/** The routes of the granted nodes, a node before its children. */
export function getMenu(nodes: MenuTreeNode[], granted: string[]): string[] {
  return nodes.flatMap(node => [...(granted.includes(String(node.id)) ? [node.route] : []), ...getMenu(node.children ?? [], granted)])
}
