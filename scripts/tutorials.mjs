// Films the video tutorials anew, and takes the picture of README, in the demo shop of a running service:
//   node scripts/tutorials.mjs http://127.0.0.1:8080 PASSWORD [FILM... README]
import { mkdirSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { browser } from './browser.mjs'

const [url, password, ...wanted] = process.argv.slice(2)
const folder = 'app/public/tutorials'

/** What is said, and what is pointed at; unless it is only shown, it is then tapped. "<" goes back. */
const films = {
  start: {
    title: '快速认识首页',
    wide: true,
    steps: [
      ['今日收入 一眼看到', '今日收入（元）', 'shown'],
      ['四个收银功能 伸手就到', '办卡/充值', 'shown'],
      ['其他功能 都在下面', '会员管理', 'shown'],
      ['统计：收入、利润、业绩', '统计'],
      ['库存：进货、盘点、预警', '库存'],
      ['我的：资料、反馈、客服', '我的'],
    ],
  },
  my: {
    title: '完善门店资料',
    steps: [
      ['点“我的”', '我的'],
      ['点“门店资料”，客户看到的信息都在这里', '门店资料'],
      ['填好地址，选择营业时间', '上班时间:', 'shown'],
      ['别忘了保存', '保存', 'shown'],
      ['返回“我的”', '<'],
      ['点“门店二维码”', '门店二维码'],
      ['客户微信扫码，就能成为本店会员', '本店专属二维码', 'shown'],
    ],
  },
  Projectgoodsew_file: {
    title: '添加项目和商品',
    steps: [
      ['点“项目商品”', '项目商品'],
      ['左边选分类，上面可以搜索或扫条码', '全部', 'shown'],
      ['点右上角“添加”', '添加'],
      ['先选服务项目或实物商品', '选择类型:', 'shown'],
      ['填写名称和价格，带星号的必填', '项目价格:', 'shown'],
      ['选好分类，最后保存', '保存', 'shown'],
    ],
  },
  EmployeeManagement: {
    title: '添加员工',
    steps: [
      ['点“员工管理”', '员工管理'],
      ['点右上角“添加”', '添加'],
      ['填写姓名和手机号', '姓名:', 'shown'],
      ['选择岗位，提成按岗位计算', '岗位:', 'shown'],
      ['点“确定”，收银时就能选到他', '确定', 'shown'],
    ],
  },
  Membermanagement: {
    title: '查找会员',
    steps: [
      ['点“会员管理”', '会员管理'],
      ['快速筛选流失、欠款的会员', '流失会员', 'shown'],
      ['更多条件在“筛选”里', '筛选', 'shown'],
    ],
  },
  handleCardMember: {
    title: '给新客户建档',
    steps: [
      ['点“零散收银”', '零散收银'],
      ['新客户？点“添加会员+”', '添加会员+'],
      ['填写姓名和手机号，老客户会自动认出', '手机:', 'shown'],
      ['生日可以选阳历或农历', '生日类型:', 'shown'],
      ['谁介绍来的，就选他为推荐人', '推荐人:', 'shown'],
      ['保存后直接给他收银', '保存并收银', 'shown'],
    ],
  },
  MemberConsumption: {
    title: '零散收银',
    steps: [
      ['点“零散收银”', '零散收银'],
      ['左边选分类', '茶饮小食'],
      ['有规格的商品，点“选规格”', '选规格'],
      ['选好规格，点“确定”', '确定'],
      ['会员来消费，先选会员', '选择会员', 'shown'],
      ['点“确定”，核对账单', '确定'],
      ['选业绩员工，提成自动计算', '业绩员工', 'shown'],
      ['客户还没付款？先“挂单”', '挂单', 'shown'],
      ['保存并选择收款方式，收银完成', '(线下自行收款）', 'shown'],
    ],
  },
  PaymentManagement: {
    title: '记录支出',
    steps: [
      ['点“支出管理”', '支出管理'],
      ['点“记一笔”', '记一笔'],
      ['选支出项目，填金额', '支出金额:', 'shown'],
      ['票据可以拍照保存', '上传票据:', 'shown'],
      ['返回后，按时间和项目查账', '<'],
      ['更多条件在“筛选”里', '筛选', 'shown'],
    ],
  },
  SelectCard: {
    title: '新建会员卡',
    steps: [
      ['点“会员卡设置”', '会员卡设置'],
      ['点右上角“添加”', '添加'],
      ['先选卡的种类', '次卡', 'shown'],
      ['填写名称和金额', '卡项名称:', 'shown'],
      ['选择卡里包含的项目', '包含项目:', 'shown'],
      ['保存后，就能给会员办卡', '保存', 'shown'],
    ],
  },
  BookingManagement: {
    title: '管理预约',
    steps: [
      ['点“预约管理”', '预约管理'],
      ['先设置营业时间和预约规则', '预约设置', 'shown'],
      ['选择可以预约的项目', '预约项目', 'shown'],
      ['选择可以预约的员工', '预约员工', 'shown'],
      ['客户来电，点“添加预约”', '添加预约', 'shown'],
      ['今天谁到店，在这里看', '今日到店', 'shown'],
    ],
  },
  Chainmanagement: {
    title: '设置门店',
    steps: [
      ['点“系统设置”', '系统设置'],
      ['给店员开账号，分配权限', '系统操作员', 'shown'],
      ['按等级给会员打折', '会员折扣.等级', 'shown'],
      ['设好提成，业绩自动计算', '提成设置', 'shown'],
      ['连接打印机，打印小票', '打印设置', 'shown'],
    ],
  },
  businessSettings: {
    title: '管理多家门店',
    steps: [
      ['点“连锁管理”', '连锁管理'],
      ['在这里换到另一家店', '切换店铺', 'shown'],
      ['在这里添加和修改分店', '分店管理', 'shown'],
    ],
  },
  stock: {
    title: '管好库存',
    steps: [
      ['点“库存”', '库存'],
      ['进货点“采购入库”', '采购入库', 'shown'],
      ['定期“库存盘点”，账实相符', '库存盘点', 'shown'],
      ['快卖完的商品，在“库存预警”', '库存预警', 'shown'],
    ],
  },
  Marketingfission: {
    title: '留住老客，带来新客',
    steps: [
      ['点“营销裂变”', '营销裂变'],
      ['老客带新客，设好奖励', '推荐返利(共享股东)', 'shown'],
      ['满多少减多少，在“店铺满减”', '店铺满减', 'shown'],
      ['客户生日，自动发送祝福', '生日关怀', 'shown'],
      ['给会员发“优惠券”', '优惠券', 'shown'],
    ],
  },
  MicroMall: {
    title: '开好微商城',
    steps: [
      ['点“微商城”', '微商城'],
      ['先选择要卖的商品', '商品上架', 'shown'],
      ['再设置快递和到店自提', '交易设置', 'shown'],
      ['客户下单后，在这里发货', '待发货订单', 'shown'],
      ['客户到店自提，扫码核销', '核销', 'shown'],
    ],
  },
}

/** What README shows: the screens to which these lead. */
const pictured = [
  ['今日收入（元）'],
  ['零散收银', '增加洗剪吹', '增加染发·单色', '增加头皮深层护理', '确定'],
  ['会员管理', '金卡会员', '会员折扣：'],
  ['房台消费', '全部'],
  ['统计', '经营概况(元)'],
]

const chrome = await chromium.launch({ executablePath: await browser() })

/** Walks through the app, with a picture of each step and the place that it is about. */
async function walk(steps) {
  const context = await chrome.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 1.5,
    isMobile: true,
    hasTouch: true,
    locale: 'zh-CN',
  })
  const page = await context.newPage()
  await page.goto(url)
  const screen = page.locator('.screen:visible')
  await screen.getByPlaceholder('账号/手机号').fill('demo')
  await screen.getByPlaceholder('密码').fill(password)
  await screen.getByText('勾选即表示同意').tap()
  await screen.getByRole('button', { name: '登 录' }).tap()
  await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()

  const scenes = []
  for (const [said, target, shown] of steps) {
    await page.waitForTimeout(900)
    const at =
      target === '<'
        ? screen.getByLabel('返回').last()
        : screen
            .getByText(target, { exact: true })
            .or(screen.getByLabel(target, { exact: true }))
            .filter({ visible: true })
            .last()
    await at.scrollIntoViewIfNeeded()
    const place = await at.boundingBox()
    const picture = `data:image/png;base64,${(await page.screenshot()).toString('base64')}`
    scenes.push({ said, picture, x: place.x + place.width / 2, y: place.y + place.height / 2 })
    if (!shown) await at.tap()
  }
  await context.close()
  return scenes
}

/** Runs in a page: draws the scenes and records them. The first picture stands for the film. */
async function film({ title, wide, scenes }) {
  const images = await Promise.all(
    scenes.map(({ picture }) => new Promise(done => Object.assign(new Image(), { src: picture, onload: event => done(event.target) }))),
  )
  const [width, height] = wide ? [960, 540] : [468, 1012]
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const draw = canvas.getContext('2d')
  const font = size => `600 ${size}px "Noto Sans CJK SC", sans-serif`

  const lines = (said, most) => {
    draw.font = font(wide ? 40 : 28)
    return [...said].reduce(
      (all, letter) =>
        letter === ' ' || draw.measureText(all.at(-1) + letter).width > most
          ? [...all, letter.trim()]
          : [...all.slice(0, -1), all.at(-1) + letter],
      [''],
    )
  }

  /** Wide: the words beside the part that they are about. Upright: the words on a band that does not hide it. */
  function paint(index, time) {
    const { said, x, y } = scenes[index]
    const left = wide ? width / 2 : 0
    const scale = (width - left) / 390
    const top = wide ? Math.min(Math.max(y * scale - height / 2, 0), 844 * scale - height) : 0
    draw.fillStyle = '#2a2622'
    draw.fillRect(0, 0, width, height)
    draw.save()
    draw.beginPath()
    draw.rect(left, 0, width - left, height)
    draw.clip()
    draw.drawImage(images[index], left, -top, 390 * scale, 844 * scale)
    draw.strokeStyle = '#e0a93b'
    draw.lineWidth = 6
    draw.beginPath()
    draw.arc(left + x * scale, y * scale - top, 38 + 8 * Math.sin(time / 160), 0, 7)
    draw.stroke()
    draw.restore()

    const words = lines(said, wide ? 400 : 400)
    const step = wide ? 60 : 42
    const from = wide ? height / 2 - (words.length * step) / 2 : y > 620 ? 90 : height - 60 - words.length * step
    if (!wide) {
      draw.fillStyle = 'rgb(42 38 34 / 90%)'
      draw.fillRect(0, from - 24, width, words.length * step + 48)
    }
    draw.fillStyle = '#fff'
    words.forEach((line, at) => draw.fillText(line, wide ? 48 : 34, from + step * at + (wide ? 44 : 30)))
  }

  paint(0, 0)
  const recorder = new MediaRecorder(canvas.captureStream(12), { mimeType: 'video/mp4;codecs=avc1.42E01E', videoBitsPerSecond: 300_000 })
  const parts = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const ended = new Promise(done => (recorder.onstop = done))
  recorder.start()
  for (const index of scenes.keys()) {
    const start = performance.now()
    for (let time = 0; time < 3200; time = performance.now() - start) {
      paint(index, time)
      await new Promise(done => setTimeout(done, 80))
    }
  }
  recorder.stop()
  await ended

  Object.assign(canvas, { width: 640, height: 360 })
  draw.fillStyle = '#2a2622'
  draw.fillRect(0, 0, 640, 360)
  draw.drawImage(images.at(-1), 400, 40, 200, 433)
  draw.fillStyle = '#fff'
  draw.font = font(40)
  draw.fillText(title, 40, 90, 330)
  const text = blob =>
    new Promise(done => Object.assign(new FileReader(), { onload: ({ target }) => done(target.result.split(',')[1]) }).readAsDataURL(blob))
  return { film: await text(new Blob(parts)), picture: canvas.toDataURL('image/jpeg', 0.8).split(',')[1] }
}

mkdirSync(folder, { recursive: true })
const studio = await chrome.newPage()
for (const [name, { steps, ...about }] of Object.entries(films)) {
  if (wanted.length && !wanted.includes(name)) continue
  const made = await studio.evaluate(film, { ...about, scenes: await walk(steps) })
  writeFileSync(`${folder}/${name}.mp4`, Buffer.from(made.film, 'base64'))
  writeFileSync(`${folder}/${name}.jpg`, Buffer.from(made.picture, 'base64'))
  console.log(name)
}

if (!wanted.length || wanted.includes('README')) {
  const pictures = []
  for (const way of pictured) {
    const steps = way.map((target, place) => ['', target, place === way.length - 1])
    pictures.push((await walk(steps)).at(-1).picture)
  }
  const sheet = await chrome.newPage({ viewport: { width: 2000, height: 900 } })
  const look = 'display: flex; gap: 24px; width: max-content; padding: 24px; background: #e2dbd3'
  await sheet.setContent(
    `<div style="${look}">${pictures.map(one => `<img src="${one}" width="370" style="border-radius: 20px">`).join('')}</div>`,
  )
  await sheet.locator('div').screenshot({ path: 'README.jpg', quality: 80 })
  console.log('README')
}
await chrome.close()
