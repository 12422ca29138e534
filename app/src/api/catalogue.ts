// Every call to the service, by name. The types of what is sent and answered come from the path.
import type { Calls } from '@velmora/contract'
import type { SettingGroups } from '@velmora/contract/settings/groups'
import type { Call, JsonText } from '@velmora/contract/wire'
import type { Reply } from '@/platform/screen'
import { get, post, type CallOptions } from './http'

/** Forms hold numbers as text, and empty text where nothing was typed. */
type Typed<Sent> = {
  [Field in keyof Sent]: Sent[Field] extends JsonText<unknown> | undefined
    ? Sent[Field] | ''
    : Sent[Field] extends number | null | undefined
      ? Sent[Field] | string
      : Sent[Field] | ''
}

type Named<Route> = Route extends keyof Calls
  ? Calls[Route] extends Call<infer Sent, infer Data>
    ? [Sent] extends [undefined]
      ? (sent?: undefined, options?: CallOptions) => Promise<Reply<Data>>
      : {} extends Sent
        ? (sent?: Typed<Sent>, options?: CallOptions) => Promise<Reply<Data>>
        : (sent: Typed<Sent>, options?: CallOptions) => Promise<Reply<Data>>
    : never
  : // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a call whose screen has not been built yet
    (sent?: Record<string, unknown>, options?: CallOptions) => Promise<Reply<any>>

export const posts = <Path extends string>(path: Path, always?: CallOptions) =>
  ((sent?: object, options?: CallOptions) => post(path, sent, { ...always, ...options })) as Named<Path>

const gets = <Path extends string>(path: Path) => ((sent?: Record<string, unknown>) => get(path, sent)) as Named<`GET ${Path}`>

export const ApiCatalogue = {
  // the user agreement and privacy texts
  agreement: posts('/agreement'),
  // stock transfers between stores
  allocation: posts('/allocation'),
  allocationdel: posts('/allocation/del'),
  allocationinfo: posts('/allocation/info'),
  allocationpost: posts('/allocation/post'),
  allocationproduct: posts('/allocation/product'),
  allocationproductinfo: posts('/allocation/product/info'),
  allocationtovoid: posts('/allocation/tovoid'),
  // winning back sleeping members with coupons
  awakenpost: posts('/awaken/post'),
  awakenuser: posts('/awaken/user'),
  awakenuserinfo: posts('/awaken/user/info'),
  // banks to choose from
  bank: posts('/bank'),
  // banners of the online mall
  bannerall: posts('/banner/all'),
  bannerdel: posts('/banner/del'),
  bannerinfo: posts('/banner/info'),
  bannerpost: posts('/banner/post'),
  // bargain (price-cutting) goods activities
  bargain: posts('/bargain'),
  bargaindefault: posts('/bargain/default'),
  bargaindel: posts('/bargain/del'),
  bargaininfo: posts('/bargain/info'),
  bargainjoin: posts('/bargain/join'),
  bargainpost: posts('/bargain/post'),
  // binding a phone to the account
  bindMobile: posts('/bind/mobile'),
  // binding the bank card for withdrawals
  bingBank: posts('/bindBank'),
  // binding a WeChat account for withdrawals
  bindWechat: posts('/bindWechat'),
  // birthday-greeting settings
  birthdaycareget: posts('/birthday/care/get'),
  birthdaycareset: posts('/birthday/care/set'),
  // the short-video promotion link
  bullyget: posts('/bully/get'),
  bullyset: posts('/bully/set'),
  // the picture captcha before an SMS code
  Apicaptcha: posts('/captcha'),
  // car-service orders
  carcommission: posts('/car/commission'),
  carcomplete: posts('/car/complete'),
  carcreate: posts('/car/create'),
  cardelete: posts('/car/delete'),
  carcdetail: posts('/car/detail'),
  car: posts('/car/index'),
  carpayment: posts('/car/payment'),
  // problems found on a car
  carcissuecreate: posts('/car/issue/create'),
  carcissue: posts('/car/issue/index'),
  // maintenance templates
  upkeep_tpllistdelete: posts('/car/upkeep_tpl/delete'),
  upkeep_tplform: posts('/car/upkeep_tpl/form'),
  upkeep_tpllist: posts('/car/upkeep_tpl/list'),
  // card types of the store
  card: posts('/card'),
  carddel: posts('/card/del'),
  cardinfo: posts('/card/info'),
  cardpost: posts('/card/post', { isLoadding: true }),
  // phone-credit top-up
  chargeConfig: posts('/charge/config'),
  chargeform: posts('/charge/form'),
  chargehistory: posts('/charge/history'),
  chargeList: posts('/charge/list'),
  // checking an SMS code
  checkverification: posts('/check/verification'),
  // checking the sign-in password
  checkPassword: posts('/checkPassword'),
  // checking that a phone number is free
  checkStoreMobile: posts('/checkStoreMobile'),
  // product and service categories
  classAll: posts('/class/all'),
  classDel: posts('/class/del'),
  classPost: posts('/class/post'),
  // group-buying goods
  collage: posts('/collage'),
  collagedel: posts('/collage/del'),
  collageinfo: posts('/collage/info'),
  collagepost: posts('/collage/post'),
  // the folded fields of the member form
  column_sort: posts('/column_sort'),
  // tiered commissions
  commissionLadderget: posts('/commissionLadder/get'),
  commissionLadderset: posts('/commissionLadder/set'),
  // commission switches and ratios
  commissionSetinfo: posts('/commissionSet/info'),
  commissionSetsave: posts('/commissionSet/save'),
  // consumption-rebate activities
  consume: posts('/consume'),
  consumedel: posts('/consume/del'),
  consumeinfo: posts('/consume/info'),
  consumepost: posts('/consume/post'),
  // coupons and their grants to members
  coupon: posts('/coupon'),
  coupondel: posts('/coupon/del'),
  coupongrant: posts('/coupon/grant'),
  coupongrantinfo: posts('/coupon/grant/info'),
  coupongrantpost: posts('/coupon/grant/post'),
  grantrollback: posts('/coupon/grant/rollback'),
  couponinfo: posts('/coupon/info'),
  couponpost: posts('/coupon/post'),
  couponSetCouponScope: posts('/coupon/setCouponScope'),
  // buying an SMS credit package
  createSmsOrder: posts('/createSmsOrder'),
  // older consumption data
  accountgetLog: posts('/curl'),
  // withdrawing the online income
  draw: posts('/draw'),
  // withdrawals of the online income
  drawList: posts('/drawList'),
  // the account's phone and password, and the store profile
  editMobile: posts('/edit/mobile'),
  editPassword: posts('/edit/password'),
  editprofile: posts('/edit/profile'),
  profile: posts('/edit/profile'),
  // the expense book and its expense items
  expend: posts('/expend'),
  expendDel: posts('/expend/del'),
  expendInfo: posts('/expend/info'),
  addexpend: posts('/expend/post'),
  expendProject: posts('/expend/project'),
  expendProjectDel: posts('/expend/project/del'),
  expendPost: posts('/expend/project/post'),
  // store-wide full-minus offers
  fullminusall: posts('/full/minus/all'),
  fullminusdel: posts('/full/minus/del'),
  fullminusinfo: posts('/full/minus/info'),
  fullminuspost: posts('/full/minus/post'),
  // the store's trade
  industry: posts('/industry'),
  industryUpdate: posts('/industry/update'),
  // stocktakings
  inventory: posts('/inventory'),
  inventoryinfo: posts('/inventory/info'),
  inventorypost: posts('/inventory/post'),
  inventoryproduct: posts('/inventory/product'),
  inventoryproductinfo: posts('/inventory/product/info'),
  // merchant-referral rewards and their withdrawals
  invitedraw: posts('/invite/draw'),
  invitedrawList: posts('/invite/drawList'),
  invitelist: posts('/invite/list'),
  // job positions
  job: posts('/job'),
  jobdel: posts('/job/del'),
  jobinfo: posts('/job/info'),
  jobpost: posts('/job/post'),
  // member grades
  levelSetlevelSetdel: posts('/levelSet/del'),
  levelSetlevelSetinfo: posts('/levelSet/info'),
  levelSetlevelSet: posts('/levelSet/levelList'),
  levelSetlevelSetlist: posts('/levelSet/list'),
  levelSetlevelSetsave: posts('/levelSet/save'),
  levelSetlevelusersList: posts('/levelSet/usersList'),
  // consumption records
  logdel: posts('/log/delete'),
  loginfo: posts('/log/info'),
  loginfoPc: posts('/log/infoPc'),
  loglist: posts('/log/list'),
  logRefund: posts('/log/refund'),
  logusersLog1: posts('/log/usersLog1'),
  // sign-in
  pwdLogin: posts('/login/password'),
  // account cancellation
  logoff: posts('/logoff'),
  // the lucky draw, its prizes and entries
  luckdrawget: posts('/luckdraw/get'),
  luckdrawjoin: posts('/luckdraw/join'),
  luckdrawprize: posts('/luckdraw/prize'),
  luckdrawprizedel: posts('/luckdraw/prize/del'),
  luckdrawprizegetProbability: posts('/luckdraw/prize/getProbability'),
  luckdrawprizeinfo: posts('/luckdraw/prize/info'),
  luckdrawprizepost: posts('/luckdraw/prize/post'),
  luckdrawSendSms: posts('/luckdraw/sendSms'),
  luckdrawset: posts('/luckdraw/set'),
  // the menu tree of operator rights
  menutree: posts('/menu/tree'),
  // the self-service payment QR code
  merchantGetConfig: posts('/merchant/getConfig'),
  merchantSetConfig: posts('/merchant/setConfig'),
  // batch card deduction
  MultiConsumetimesCard: posts('/MultiConsume/timesCard'),
  // system notices and the home screen's content
  noticenews: posts('/news'),
  newsIndex1: posts('/news/index1'),
  noticenewsinfo: posts('/news/info'),
  // the store's payment methods
  paymentmethod: posts('/payment/method'),
  // e-mailing the member list as a spreadsheet
  postExport: posts('/postExport'),
  // receipt print settings
  printinfo: posts('/print/info'),
  printsandbox: posts('/print/sandbox'),
  printsave: posts('/print/save'),
  // products and services
  product: posts('/product'),
  productallid: posts('/product/all/id'),
  postBarcode: posts('/product/barcode'),
  productdel: posts('/product/del'),
  productinfo: posts('/product/info'),
  productinfocode: posts('/product/info/code'),
  productPsot: posts('/product/post'),
  productShopon: posts('/product/shopon'),
  productstockdetail: gets('/product/stock/detail'),
  productsubscribe: posts('/product/subscribe'),
  productsubscribedel: posts('/product/subscribe/del'),
  // commission settings of items and cards
  productSetgetInfo: posts('/productSet/getInfo'),
  productSetgoodsInfo: posts('/productSet/goodsInfo'),
  productSetjobList: posts('/productSet/jobList'),
  productSetlist: posts('/productSet/list'),
  productSetgetlist1: posts('/productSet/list1'),
  productSetsave: posts('/productSet/save'),
  // purchases and purchase returns
  purchase: posts('/purchase'),
  purchasedel: posts('/purchase/del'),
  purchaseinfo: posts('/purchase/info'),
  purchasepost: posts('/purchase/post'),
  purchaseproduct: posts('/purchase/product'),
  purchaseproductinfo: posts('/purchase/product/info'),
  purchasetovoid: posts('/purchase/tovoid'),
  // referral-rebate rules and referrals
  checkRecommendRebate: posts('/recommend/check'),
  checkRecommendDelete: posts('/recommend/delete'),
  recommendget: posts('/recommend/get'),
  recommendList: posts('/recommend/index'),
  recommendreward: posts('/recommend/reward'),
  recommendset: posts('/recommend/set'),
  // registration
  register: posts('/register'),
  // password recovery
  retrievePassword: posts('/retrieve/password'),
  // return-visit reminder settings
  returnvisitget: posts('/return/visit/get'),
  returnvisitset: posts('/return/visit/set'),
  // members' referral-reward withdrawals
  rewordcheck: posts('/reword/check'),
  rewordlist: posts('/reword/list'),
  // room bills
  roomconsume: posts('/room/consume'),
  roomconsumeaddorder: posts('/room/consume/add/order'),
  roomconsumecheckout: posts('/room/consume/checkout'),
  roomconsumediscountall: posts('/room/consume/discount/all'),
  roomconsumediscountpost: posts('/room/consume/discount/post'),
  roomconsumeinfo: posts('/room/consume/info'),
  roomconsumeinforoom: posts('/room/consume/info/room'),
  roomconsumepost: posts('/room/consume/post'),
  roomconsumeroomedit: posts('/room/consume/room/edit'),
  roomconsumeshutdown: posts('/room/consume/shutdown'),
  consumesuspend: posts('/room/consume/suspend'),
  roomconsumeturntable: posts('/room/consume/turntable'),
  // rooms, tables and areas
  roomplatformall: posts('/room/platform/all'),
  roomplatformarea: posts('/room/platform/area'),
  roomplatformareadel: posts('/room/platform/area/del'),
  roomplatformareainfo: posts('/room/platform/area/info'),
  roomplatformareapost: posts('/room/platform/area/post'),
  roomplatformdel: posts('/room/platform/del'),
  roomplatforminfo: posts('/room/platform/info'),
  roomplatformpost: posts('/room/platform/post'),
  // flash-sale goods
  seckill: posts('/seckill'),
  seckilldel: posts('/seckill/del'),
  seckillinfo: posts('/seckill/info'),
  seckilljoin: posts('/seckill/join'),
  seckillpost: posts('/seckill/post'),
  // sending an SMS verification code
  GetVerificationCode: posts('/send/sms'),
  // store settings by key, the online mall's settings and the service's customer-service contacts
  setting: posts('/setting') as <Key extends keyof SettingGroups>(sent: { key: Key }) => Promise<Reply<{ setting: SettingGroups[Key] }>>,
  settingApp: posts('/setting/app'),
  settinggetTrade: posts('/setting/getTrade'),
  settingGetWxConfig: posts('/setting/getWxConfig'),
  settingpost: posts('/setting/post'),
  settingsetTrade: posts('/setting/setTrade'),
  settingSetWxConfig: posts('/setting/setWxConfig'),
  // the online mall's settings and freight templates
  shopFreight: posts('/shop/freight'),
  shopFreightDel: posts('/shop/freight/del'),
  shopFreightInfo: posts('/shop/freight/info'),
  shopFreightPost: posts('/shop/freight/post'),
  shopGet: posts('/shop/get'),
  shopSet: posts('/shop/set'),
  shopSetOne: posts('/shop/set/one'),
  // sender names, and the member list sent by e-mail
  smsautograph: posts('/sms/autograph'),
  autographsendEmail: posts('/sms/autograph/sendEmail'),
  // bulk sending
  batchdetail: posts('/sms/batch/detail'),
  batchhistory: posts('/sms/batch/history'),
  batchsend: posts('/sms/batch/send'),
  // credit packages and the credit log
  smslog: posts('/sms/log'),
  smssetmealall: posts('/sms/setmeal/all'),
  // applications for a sender name
  smssignaturedetail: posts('/sms/signature/detail'),
  smssignatureform: posts('/sms/signature/form'),
  smssignaturelist: posts('/sms/signature/list'),
  // templates
  smstemp: posts('/sms/temp'),
  smstempdel: posts('/sms/temp/del'),
  smstempinfo: posts('/sms/temp/info'),
  smstemppost: posts('/sms/temp/post'),
  // employees, commissions, work rotation and QR codes
  sta: posts('/staff'),
  staff: posts('/staff/all'),
  stafCfommission: posts('/staff/commission'),
  staffdel: posts('/staff/del'),
  getWorkDateRotation: posts('/staff/getWorkDateRotation'),
  staffinfo: posts('/staff/info'),
  staffpost: posts('/staff/post'),
  staffqrcode: posts('/staff/qrcode'),
  setWorkDateRotation: posts('/staff/setWorkDateRotation'),
  subscribeProduct: posts('/staff/subscribeProduct'),
  // attendance
  staffattendance: posts('/staff/attendance'),
  dealStatus: posts('/staff/attendance/dealStatus'),
  staffattendancestaffLeave: posts('/staff/attendance/staffLeave'),
  // payroll
  staffmonth: posts('/staff/month'),
  staffmonthget: posts('/staff/month/get'),
  staffmonthinfo: posts('/staff/month/getInfo'),
  staffmonthpost: posts('/staff/month/post'),
  // bookable staff
  staffsubscribe: posts('/staff/subscribe'),
  staffsubscribedel: posts('/staff/subscribe/del'),
  // held orders
  stashcreate: posts('/stash/create'),
  stashdelete: posts('/stash/delete'),
  stashlist: posts('/stash/list'),
  // recomputing the income statistics
  statsRefresh: posts('/stats/refresh'),
  // system operators
  storeadmin: posts('/store/admin'),
  storeadmindel: posts('/store/admin/del'),
  storeadmingetUsername: posts('/store/admin/getUsername'),
  storeadmininfo: posts('/store/admin/info'),
  storeadminpost: posts('/store/admin/post'),
  // customers' bargain orders
  storebargainjoin: posts('/store/bargainjoin'),
  storebargainjoininfo: posts('/store/bargainjoin/info'),
  // the store itself and its branch stores
  storebasicInfo: posts('/store/basicInfo'),
  storedel: posts('/store/del'),
  storeempty: posts('/store/empty'),
  personalinfo: posts('/store/info'),
  storelists: posts('/store/lists'),
  qrcode: posts('/store/qrcode'),
  storeRewardCount: posts('/store/reward_count'),
  storesub: posts('/store/sub'),
  // customers' group-buying orders
  storecollagejoin: posts('/store/collagejoin'),
  storecollagejoininfo: posts('/store/collagejoin/info'),
  // courier companies
  storelogisticsall: posts('/store/logistics/all'),
  storelogisticsdel: posts('/store/logistics/del'),
  storelogisticsinfo: posts('/store/logistics/info'),
  storelogisticspost: posts('/store/logistics/post'),
  // the online-income account
  storemoneylog: posts('/store/money/log'),
  moneylogtotal: posts('/store/money/log/total'),
  // low-stock warnings
  storestock_warnConfig: gets('/store/stock_warn/config'),
  storestock_warnConfigSave: posts('/store/stock_warn/config'),
  storestock_warnList: gets('/store/stock_warn/list'),
  // notifications to members
  tpl_msgAdd: posts('/store/tpl_msg/add'),
  storetpl_msgdetail: posts('/store/tpl_msg/detail'),
  storetpl_msglist: posts('/store/tpl_msg/list'),
  storetpl_msglog: posts('/store/tpl_msg/log'),
  storetpl_msgsend: posts('/store/tpl_msg/send'),
  // supply-mall delivery addresses
  supplierCartDel: posts('/storeAddress/del'),
  storeAddressinfo: posts('/storeAddress/info'),
  storeAddressList: posts('/storeAddress/list'),
  storeAddressPost: posts('/storeAddress/post'),
  // bookings
  subscribe: posts('/subscribe'),
  subscribedel: posts('/subscribe/del'),
  subscribeTime: posts('/subscribe/get'),
  subscribeinfo: posts('/subscribe/info'),
  subscribelists: posts('/subscribe/lists'),
  subscribepost: posts('/subscribe/post'),
  subscribesetDeposit: posts('/subscribe/setDeposit'),
  subscribeStaffs: posts('/subscribe/staffs'),
  subscribestatus: posts('/subscribe/status'),
  // feedback about the app
  sendSuggestion: posts('/suggestion/post'),
  // suppliers and their reconciliation
  supplier: posts('/supplier'),
  supplierdel: posts('/supplier/del'),
  supplierinfo: posts('/supplier/info'),
  supplierpost: posts('/supplier/post'),
  supplierreconciliation: posts('/supplier/reconciliation'),
  supplierreconciliationpost: posts('/supplier/reconciliation/post'),
  // the supply-mall cart
  supplierCartAdd: posts('/supplierCart/add'),
  supplierCartdel: posts('/supplierCart/del'),
  supplierCartList: posts('/supplierCart/list'),
  // supply-mall goods and banners
  supplierIndexbannerinfo: posts('/supplierIndex/bannerInfo'),
  supplierIndexGoodsDetail: posts('/supplierIndex/goodsDetail'),
  supplierIndexGoodsList: posts('/supplierIndex/goodsList'),
  supplierIndexlikeGoodsList: posts('/supplierIndex/likeGoodsList'),
  // supply-mall orders
  supplierOrdergetOrdercreateOrder: posts('/supplierOrder/createOrder'),
  supplierOrdergetOrderdel: posts('/supplierOrder/del'),
  supplierOrdergetOrderfinish: posts('/supplierOrder/finish'),
  supplierOrderGetOrderGoodsList: posts('/supplierOrder/getOrderGoodsList'),
  supplierOrdergetOrderGoodsList: posts('/supplierOrder/getOrderGoodsList'),
  supplierOrdergetOrderinfo: posts('/supplierOrder/info'),
  supplierOrdergetOrderlist: posts('/supplierOrder/list'),
  supplierOrdergetOrderpayment: posts('/supplierOrder/payment'),
  // statistics by type
  tongji: posts('/tongji'),
  // product units
  unitAll: posts('/unit/all'),
  unitDel: posts('/unit/del'),
  unitPost: posts('/unit/post'),
  // member records, balances, arrears, consumption passwords and QR codes
  users: posts('/users'),
  usersadjust: posts('/users/adjust'),
  usersadjustZkMoney: posts('/users/adjustZkMoney'),
  usersallid: posts('/users/all/id'),
  userscheckpassword: posts('/users/checkPassword'),
  usersdel: posts('/users/del'),
  usersexchange: posts('/users/exchange'),
  usersexist: posts('/users/exist'),
  usersinfo: posts('/users/info'),
  userslog: posts('/users/log'),
  userspassword: posts('/users/password'),
  userspost: posts('/users/post'),
  usersproductadjust: posts('/users/product/adjust'),
  usersproductdel: posts('/users/product/del'),
  susersvusersv: posts('/users/qrcode'),
  usersrepayment: posts('/users/repayment'),
  usersrestore: posts('/users/restore'),
  // member cards
  usersCard: posts('/users/card'),
  cardadjustduration: posts('/users/card/adjust/duration'),
  userscardadjustlevel: posts('/users/card/adjust/level'),
  userscardnumber: posts('/users/card/adjust/number'),
  userscardclose: posts('/users/card/close'),
  userscarddel: posts('/users/card/del'),
  usersCardInfo: posts('/users/card/info'),
  usersCardPost: posts('/users/card/post'),
  usersCardPost1: posts('/users/card/post1'),
  userscardsuspend: posts('/users/card/suspend'),
  // a member's coupons
  userscoupon: posts('/users/coupon'),
  couponused: posts('/users/coupon/used'),
  // custom fields
  usersfield: posts('/users/field'),
  usersfielddel: posts('/users/field/del'),
  usersfieldpostone: posts('/users/field/post/one'),
  // points
  integrallog: posts('/users/integral/log'),
  integralmodify: posts('/users/integral/modify'),
  // online-mall orders
  usersorder: posts('/users/order'),
  usersordercheck: posts('/users/order/check'),
  usersorderexpress: posts('/users/order/express'),
  usersorderindex1: posts('/users/order/index1'),
  usersorderinfo: posts('/users/order/info'),
  usersorderreceiving: posts('/users/order/receiving'),
  orderrefund: posts('/users/order/refund'),
  // checkouts
  usersrecordconsume: posts('/users/record/consume'),
  recordconsumeall: posts('/users/record/consume/all'),
  consumealldiscount: posts('/users/record/consume/all/discount'),
  recordconsumefast: posts('/users/record/consume/fast'),
  recordconsumefastdiscount: posts('/users/record/consume/fast/discount'),
  usersrecordconsumemoney: posts('/users/record/consume/money'),
  usersrecordenough: posts('/users/record/enough'),
  // members' feedback
  suggestion: posts('/users/suggestion'),
  suggestioninfo: posts('/users/suggestion/info'),
  // follow-up records
  userstrackall: posts('/users/track/all'),
  userstrackdel: posts('/users/track/del'),
  trackinfo: posts('/users/track/info'),
  userstrackpost: posts('/users/track/post'),
  // member reminders
  userswarningclear: posts('/users/warning/clear'),
  userswarningclearAll: posts('/users/warning/clearAll'),
  userswarningcount: posts('/users/warning/count'),
  userswarninglist1: posts('/users/warning/list1'),
  userswarninglist2: posts('/users/warning/list2'),
  // tutorial videos
  video: posts('/video'),
}

/** Collecting from the code on a customer's phone. */
export const ScanPayApi = {
  paymentDeposits: posts('/payment/deposits'),
  paymentScanPay: posts('/payment/scanPay'),
  paymentStatus: posts('/payment/status'),
}

/** Where push messages for this phone go. */
export const PushApi = {
  setJPushId: posts('/setJPushId'),
  resetBadge: posts('/resetBadge'),
}

/** The service's clock. */
export const ServerTimeApi = {
  datetime: gets('/datetime'),
}

/** The newest app for phones. */
export const EditionApi = {
  edition: gets('/edition'),
}

/** Whose turn it is, and rewards of staff. */
export const StaffQueueApi = {
  staffSortList: posts('/staff/byJob'),
  staffSortUpdate: posts('/staff/sort'),
  staffSelect: posts('/staff/select'),
  staffreset: posts('/staff/reset'),
  staffPrize: posts('/staff/prize'),
  staffPrizeGetTotal: posts('/staff/prize/getTotal'),
  staffPrizePost: posts('/staff/prize/post'),
}

/** What can be added to items. */
export const ProductLabelApi = {
  getTagAll: posts('/product/label/list'),
  tagPost: posts('/product/label/form'),
  tagDel: posts('/product/label/delete'),
  productPost: posts('/product/post'),
}

/** Room bills and reports. */
export const RoomReportApi = {
  consumeCardList: posts('/room/consume/cardList'),
  consumeDealOrder: posts('/room/consume/dealOrder'),
  consumeOrder: posts('/room/consume/order'),
  consumeResetTime: posts('/room/consume/resetTime'),
  tongji: posts('/tongji'),
  statsProfit: posts('/stats/profit'),
  statssale_detail: posts('/stats/sale_detail'),
  statstop_sales: posts('/stats/top_sales'),
  usersBalanceList: posts('/users/balanceList'),
  usersBalanceTotal: posts('/users/balanceTotal'),
  usersFrequencyList: posts('/users/frequencyList'),
  usersFrequencyTc: posts('/users/frequencyTc'),
  usersFrequencyTotal: posts('/users/frequencyTotal'),
}

/** Members' vehicles and the goods that they leave in the shop. */
export const VehicleStashApi = {
  postUsersCars: posts('/users/cars'),
  postCarsDetail: posts('/users/cars/detail'),
  postCarsForm: posts('/users/cars/form'),
  postCarsDelete: posts('/users/cars/delete'),
  stashindex: posts('/stash/index'),
  stashhistory: posts('/stash/history'),
  stashform: posts('/stash/form'),
}

/** Hand cards, and what time costs. */
export const HandCardApi = {
  handcardList: posts('/room/handcard/list'),
  handcardOrder: posts('/room/handcard/order'),
  handcardCommissionApi: posts('/room/handcard/commission'),
  handcardPaymentApi: posts('/room/handcard/payment'),
  handcardForm: posts('/room/handcard/form'),
  handcardDetail: posts('/room/handcard/detail'),
  handcardDel: posts('/room/handcard/delete'),
  handcardpriceConfigList: posts('/room/handcard/priceConfig/list'),
  handcardpriceConfigform: posts('/room/handcard/priceConfig/form'),
  handcardpriceConfigdelete: posts('/room/handcard/priceConfig/delete'),
  roomhandcardpriceConfigList: posts('/room/priceConfig/list'),
  roomhandcardpriceConfigform: posts('/room/priceConfig/form'),
  roomhandcardpriceConfigdelete: posts('/room/priceConfig/delete'),
}

/** What shops do together. */
export const AllianceApi = {
  union_activityIndex: posts('/union_activity/index'),
  union_activitydetail: posts('/union_activity/detail'),
  union_activityform: posts('/union_activity/form'),
  union_activityreply: posts('/union_activity/reply'),
  union_activitychooseStore: posts('/union_activity/chooseStore'),
  union_activitychooseCoupon: posts('/union_activity/chooseCoupon'),
  union_activitychooseCard: posts('/union_activity/chooseCard'),
}

export const LaundryApi = {
  clotheslist: posts('/clothes/list'),
  clothesdetail: posts('/clothes/detail'),
  clothestakeClothes: posts('/clothes/takeClothes'),
  preview: posts('/clothes/preview'),
  postOrder: posts('/clothes/order'),
  clothespayment: posts('/clothes/payment'),
  paramList: posts('/clothes/param/list'),
  clothesparamform: posts('/clothes/param/form'),
  clothesparamdelete: posts('/clothes/param/delete'),
  standAddonList: posts('/clothes/param/standAddonList'),
  standAddonForm: posts('/clothes/param/standAddonForm'),
  standAddonDelete: posts('/clothes/param/standAddonDelete'),
  clothingStandClassList: posts('/clothes/stand/standClassList'),
  addStandClassForm: posts('/clothes/stand/standClassForm'),
  standClassDelete: posts('/clothes/stand/standClassDelete'),
  standClassIdList: posts('/clothes/stand/list'),
  standFormStorage: posts('/clothes/stand/form'),
  standDelete: posts('/clothes/stand/delete'),
  standclothesStandList: posts('/clothes/stand/clothesStandList'),
  standclothesStandForm: posts('/clothes/stand/clothesStandForm'),
}
