// A store's own account with the payment provider: what customers pay by code then goes there directly.
import {
  businessPictures,
  furtherPages,
  isValidity,
  MerchantKind,
  personPictures,
  SettlementType,
  type MerchantAccountCalls,
  type MerchantApplication,
  type MerchantApplicationForm,
  type MerchantAuditStatus,
  type MerchantReview,
} from '@velmora/contract/finance/merchant-account'
import { jsonText, type Id } from '@velmora/contract/wire'
import { and, asc, eq, inArray, isNull, notInArray } from 'drizzle-orm'
import { z } from 'zod'
import { lockStore } from '../platform/chain'
import { calls, type Read } from '../platform/http/calls'
import { id, json, oneOf, text } from '../platform/input'
import type { Outside, Verdict } from '../platform/outside'
import { decidedOutside } from '../platform/outside/reviews'
import { notFound, refuse, type Shop, type Steps } from '../platform/shop'
import { checkOpen, deleteCertificate, signedAddress } from './certificates'
import { certificate, merchant_account } from './schema'

const { enterprise, person } = MerchantKind

type Account = typeof merchant_account.$inferSelect

async function accountOf({ tx, store }: Shop): Promise<Account | undefined> {
  return (await tx.select().from(merchant_account).where(eq(merchant_account.store_id, store)))[0]
}

async function decide({ tx }: Shop, store_id: Id, { status, reason, link }: Verdict) {
  const auditCodes = { waiting: '3', unsigned: '5', approved: '0', refused: 'X' } as const
  await tx
    .update(merchant_account)
    .set({ audit_status: auditCodes[status], audit_msg: reason, contract_url: link })
    .where(eq(merchant_account.store_id, store_id))
}

// oxfmt-ignore
const labels: [keyof MerchantApplicationForm, string][] = [
  ['businName', '经营名称'], ['merName', '营业执照名称'], ['merLic', '统一社会信用代码'], ['licValidity', '执照有效期'],
  ['licAddr', '注册地址'], ['licArea', '注册地区代码'], ['capital', '注册资本（万元）'], ['merType', '行业代码'], ['businScope', '经营范围'],
  ['merArea', '经营地区代码'], ['merAddr', '经营地址'], ['businBegtime', '营业开始'], ['businEndtime', '营业结束'],
  ['merLegal', '负责人'], ['legalCode', '证件号'], ['legalValidity', '证件有效期'], ['legalPhone', '手机号'],
  ['bankName', '开户行'], ['bankCode', '开户行行号'], ['account', '银行卡号'], ['accName', '开户名'], ['accPhone', '银行预留手机号'],
]

/** Whoever opens the account with the provider copies them there. */
async function papers(shop: Shop) {
  const { pre_content: form, images } = (await application(shop)) ?? refuse(notFound)
  const kinds = isPerson(form) ? personPictures : businessPictures(form.accType!, true)
  const nameOf = (picMode: string) => kinds.find(kind => kind.picMode === picMode)?.picName ?? '其他'
  return {
    商户类型: { [enterprise]: '企业', [MerchantKind.business]: '个体工商户', [person]: '个人' }[form.merMode],
    结算账户: form.accType === SettlementType.company ? '对公' : '对私',
    ...Object.fromEntries(labels.flatMap(([name, label]) => (form[name] ? [[label, String(form[name])]] : []))),
    ...Object.fromEntries(images.map(({ picMode, image }, place) => [`${place + 1}. ${nameOf(picMode)}`, image])),
  }
}

/** Once it is approved customers pay there and nowhere else: without its keys they could not pay at all. */
const missingKeys = async ({ merchants }: Outside, store: Id) =>
  (await merchants.numbers(store)).numbers.length ? undefined : `请先将该店的收款密钥放入 STORE_ACCOUNTS/${store}.json，再通过`

const reviewApplication = decidedOutside('支付开户', decide, papers, missingKeys)

/** Pictures that were not deleted, in the order in which they came. */
const picturesOf = ({ tx, store }: Shop) =>
  tx
    .select()
    .from(certificate)
    .where(and(eq(certificate.store_id, store), isNull(certificate.deleted_at)))
    .orderBy(asc(certificate.id))

async function application(shop: Shop): Promise<MerchantApplication | null> {
  const account = await accountOf(shop)
  if (!account) return null
  const pictures = (await picturesOf(shop)).filter(({ submitted }) => submitted)
  return {
    pre_content: account.pre_content,
    images: pictures.map(picture => ({ picMode: picture.pic_mode, image: signedAddress(picture, shop.now()), fileId: picture.id })),
  }
}

async function result(steps: Steps): Promise<MerchantReview> {
  const { account, storeId } = await steps.transact(async shop => ({ account: await accountOf(shop), storeId: shop.store }))
  if (!account) return { retCode: '', retMsg: '', auditMsg: '' }
  const { audit_status, audit_msg: auditMsg } = account
  const auditStatus = (audit_status === 'X' ? 'X' : Number(audit_status)) as MerchantAuditStatus
  const review: MerchantReview = { retCode: '0000', retMsg: '', auditStatus, auditMsg }
  if (auditStatus !== 0) return review
  const { numbers, codes } = await steps.outside.merchants.numbers(storeId)
  return { ...review, sysInfo: jsonText(numbers), funcInfo: jsonText(codes) }
}

const isPerson = (form: Pick<MerchantApplicationForm, 'merMode'>) => form.merMode === person

/** The pictures that this application stands on: the latest of each kind, and up to three pages of a lease. */
async function choosePictures(shop: Shop, form: MerchantApplicationForm, before: Account | undefined) {
  // A person's pictures bear the codes of other ones of a business, and the other way round.
  const samePapers = before && isPerson(before.pre_content) === isPerson(form)
  const pictures = (await picturesOf(shop)).filter(({ submitted }) => !submitted || samePapers)
  const [pages, letter] = [furtherPages[0]!.picMode, '15']
  return (isPerson(form) ? personPictures : businessPictures(form.accType!, true)).flatMap(({ picMode, picName }) => {
    const found = pictures.filter(({ pic_mode }) => pic_mode === picMode)
    // Only an enterprise needs the letter each time.
    if (!found.length && (picMode !== letter || form.merMode === enterprise)) refuse(`请上传${picName}`)
    return found.slice(picMode === pages ? -3 : -1)
  })
}

async function apply(shop: Shop, sent: Read<MerchantApplicationForm>): Promise<null> {
  const { tx, now } = shop
  const { legalValidity, licValidity, licArea, ...fields } = sent
  const form: MerchantApplicationForm = {
    ...fields,
    legalValidity: jsonText(legalValidity),
    ...(licValidity && { licValidity: jsonText(licValidity) }),
    ...(licArea && { licArea: jsonText(licArea) }),
  }
  // Two phones would both be the first to apply.
  await lockStore(tx, shop.store)
  await checkOpen(tx, shop.store)
  const chosen = (await choosePictures(shop, form, await accountOf(shop))).map(({ id }) => id)

  const account = { pre_content: form, audit_status: '3' as const, audit_msg: '', contract_url: '', submitted_at: now() }
  await tx
    .insert(merchant_account)
    .values({ ...account, store_id: shop.store })
    .onConflictDoUpdate({ target: merchant_account.store_id, set: account })
  await tx.update(certificate).set({ submitted: 1 }).where(inArray(certificate.id, chosen))
  await tx
    .update(certificate)
    .set({ deleted_at: now() })
    .where(and(eq(certificate.store_id, shop.store), notInArray(certificate.id, chosen)))
  await reviewApplication(shop, shop.store, `${form.businName}（${form.merName}） 联系人 ${form.merLegal} ${form.legalPhone}`)
  return null
}

const validity = (message: string) => json(z.array(text(10)).length(2, message).refine(isValidity, message), [])

// oxfmt-ignore
const everybody = {
  merName: text(60, 1, '请输入营业执照名称'),
  businName: text(50, 2, '经营名称长度在2 到 50 个字符'),
  merType: text(20, 1, '请选择商户类型'),
  merArea: text(20, 1, '请选择所在区域'),
  merAddr: text(100, 10, '详细经营地址长度在10 到 100 个字符'),
  businBegtime: text(5),
  businEndtime: text(5),
  merLegal: text(50, 1, '请输入姓名'),
  legalPhone: text(20, 1, '请输入手机号'),
  legalCode: text(18).pipe(z.string().regex(/^(\d{15}|\d{17}[\dXx])$/, '证件号格式不正确')),
  businScope: text(50, 2, '经营范围长度在2 到 50 个字符'),
  capital: text(10, 1, '请输入注册资本'),
  bankName: text(100, 1, '请输入开户行名称'),
  bankCode: text(20, 1, '请输入开户行行号'),
  account: text(40, 1, '请输入银行卡号'),
  accName: text(60, 1, '请输入银行卡所属人姓名'),
}

const personForm = z.object({ ...everybody, merMode: z.literal(person), legalValidity: validity('请选择负责人证件有效期') })

const businessForm = z
  .object({
    ...everybody,
    merMode: z.literal([enterprise, MerchantKind.business]),
    merName: text(50, 2, '营业执照名称长度在2 到 50 个字符'),
    merLic: text(50, 1, '请输入工商注册号/统一社会信用码'),
    employeeNum: oneOf(1, 2, 3),
    accType: z.enum([SettlementType.person, SettlementType.company]),
    accPhone: text(20),
    legalValidity: validity('请选择法人证件有效期'),
    licValidity: validity('请选择营业执照有效期'),
    licAddr: text(50, 10, '营业执照地址长度在10 到 50 个字符'),
    licArea: json(z.array(text(20)).min(1, '请选择注册地址所在区域'), []),
  })
  .refine(({ accType, accPhone }) => accType === SettlementType.company || /^1[3-9]\d{9}$/.test(accPhone), '手机号格式不正确')

const form = z.preprocess(
  sent => ({ ...(sent as object), merMode: Number((sent as { merMode?: unknown }).merMode) }),
  z.discriminatedUnion('merMode', [businessForm, personForm], '请选择商户类型'),
)

export default calls<MerchantAccountCalls>({
  '/mch/info': { admin: true, run: application },
  '/mch/checkResult': { admin: true, steps: result },
  '/mch/toContract': { admin: true, run: async shop => ({ contractUrl: (await accountOf(shop))?.contract_url ?? '' }) },
  '/mch/create': { writes: true, admin: true, input: form, run: apply },
  '/mch/mcc': { admin: true, steps: ({ outside }) => outside.merchants.trades() },
  '/mch/area': { admin: true, steps: ({ outside }) => outside.merchants.regions() },
  '/mch/bankNumber': {
    admin: true,
    input: z.object({ name: text(100, 1) }),
    steps: ({ outside }, { name }) => outside.merchants.branches(name),
  },
  '/mch/deleteImage': { writes: true, admin: true, input: z.object({ id }), run: deleteCertificate },
})
