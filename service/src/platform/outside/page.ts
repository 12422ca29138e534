const head = (title: string) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>`

/** Who is played, and where payments and messages are seen. */
const sandboxParts = {
  title: '沙箱',
  about: '短信、邮件、推送和收款都留在这台机器上。收款码尾号 0 拒付，尾号 9 等待下面的决定，其余即时到账。',
  seen: `<h2>小票打印机</h2><div id="printer"></div><div id="papers"></div>
<h2>收款</h2><ul id="charges"></ul>
<h2>消息</h2><ul id="messages"></ul>`,
}
const deskParts = {
  title: '平台工作台',
  about:
    '门店的提现、支付开户、短信签名、通知模板和话费充值在这里审核，商城订单在这里发货，公告和客服联系方式在这里填写，顾客的订单和领取可以代为录入。是否已付款以微信支付和支付宝为准，这里不能更改。',
  seen: '',
}

/** What others ask for and may do. A tester sees what reached them, too. */
export const deskPage = (played: boolean) => {
  const { title, about, seen } = played ? sandboxParts : deskParts
  return `${head(title)}
<style>
  body { font: 15px/1.5 system-ui, sans-serif; max-width: 760px; margin: 24px auto; padding: 0 16px; color: #222 }
  h2 { font-size: 17px; margin: 28px 0 8px }
  li { padding: 8px 0; border-bottom: 1px solid #eee; list-style: none; overflow-wrap: anywhere }
  #papers { display: flex; gap: 12px; align-items: start; overflow-x: auto } #papers img { width: 240px; border: 1px solid #ddd }
  ul { padding: 0 } small { color: #777 } b { font-variant-numeric: tabular-nums }
  button, input, select { min-height: 36px; margin: 4px 8px 4px 0; font: inherit } form { padding: 4px 0; border-bottom: 1px solid #eee }
</style>
<h1>${title}</h1>
<p>${about}</p>
<section id="trouble" hidden><h2>最近一小时的故障</h2><ul id="faults"></ul></section>
<section id="stuck" hidden><h2>未能退回顾客的款项</h2><ul id="returns"></ul></section>
<h2>审核</h2><ul id="reviews"></ul>
<h2>门店之外的人 <select id="stores"></select></h2><div id="acts"></div>
${seen}
<dialog id="sheet"></dialog>
<script>
  const played = ${played}, at = location.pathname
  const el = (tag, text, more) => Object.assign(document.createElement(tag), { textContent: text, ...more })
  const row = (...parts) => { const li = el('li', ''); li.append(...parts); return li }
  const post = (path, body) => fetch(path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) })
  // Money may depend on it.
  const sure = what => played || confirm(what + '？')
  const told = async reply => {
    const { msg } = reply.ok ? {} : await reply.json()
    if (msg) alert(msg)
    show()
  }
  const decide = (path, status, label) => el('button', label, { onclick: () => sure(label) && post(path, { status }).then(told) })
  const refuse = path => el('button', '驳回', { onclick: () => {
    const reason = prompt('原因', '资料不清晰')
    if (reason !== null) post(path, { status: 'refused', reason }).then(show)
  } })
  // Who reviews a signature says how it reads.
  const name = path => el('button', '通过', { onclick: () => {
    const granted = prompt('签名', '')
    if (granted) post(path, { status: 'approved', granted }).then(show)
  } })
  const contract = path => played ? decide(path, 'unsigned', '要求签约') : el('button', '要求签约', { onclick: () => {
    const link = prompt('签约链接', 'https://')
    if (link) post(path, { status: 'unsigned', link }).then(show)
  } })
  const read = path => el('button', '资料', { onclick: async () => {
    const lines = Object.entries(await (await fetch(path)).json())
    sheet.replaceChildren(...lines.map(([label, value]) => row(
      el('small', label + ' '), value.startsWith('/uploads/') ? el('a', '查看', { href: value, target: '_blank' }) : value,
    )), el('button', '关闭', { onclick: () => sheet.close() }))
    sheet.showModal()
  } })
  const verdicts = { waiting: '待处理', unsigned: '待签约', approved: '已通过', refused: '已驳回', new: '短信平台未受理，正在重试，原因见服务日志' }
  const ask = async name => {
    const reply = await fetch(at + '/' + name, { signal: AbortSignal.timeout(10000) })
    // A restored service has another key.
    if (!played && reply.status === 404) location.reload()
    return reply.json()
  }
  const fill = (place, rows) => place.replaceChildren(...rows)
  async function showPrinter() {
    if (!stores.value) return
    const { state, states, papers: printed } = await ask('printers/' + stores.value)
    const set = state => post(at + '/printers/' + stores.value, { state }).then(showPrinter)
    fill(printer, state
      ? Object.entries(states).map(([key, label]) => el('button', label, { disabled: key === state, onclick: () => set(key) }))
      : ['手机第一次打印或查找打印机后，这里可以让打印机出故障。'])
    fill(papers, printed.map(({ id, size }) => el('img', '', { src: at + '/printers/' + stores.value + '/' + id + '?' + size, alt: '小票' })))
  }
  async function showReached() {
    showPrinter()
    fill(charges, (await ask('charges')).list.map(({ id, amount, status }) => row(
      el('b', amount), ' ', status, ' ', el('small', id + ' '),
      ...(status === 'waiting' ? [decide(at + '/charge/' + encodeURIComponent(id), 'paid', '付款'), decide(at + '/charge/' + encodeURIComponent(id), 'refused', '拒付')] : []))))
    fill(messages, (await ask('messages')).list.map(({ kind, to, text, attachment }) => row(
      el('small', kind + ' → ' + to), ' ', text, ' ',
      ...(attachment ? [el('a', attachment.name, { href: 'data:application/octet-stream;base64,' + attachment.content, download: attachment.name })] : []))))
  }
  const reasons = {
    short: ['平台商户账户余额不足，请充值，充值后自动退回', '门店的商户账户余额不足，请门店充值，充值后自动退回'],
    abnormal: ['顾客的账户无法收款，请在微信支付商户平台处理', '顾客的账户无法收款，请门店在微信支付商户平台处理'],
    refused: ['支付平台拒绝退款，原因见服务日志，请用其他方式退给顾客', '支付平台拒绝退款，原因见服务日志，请门店用其他方式退给顾客'],
  }
  async function showReturns() {
    const { list } = await ask('returns')
    document.getElementById('stuck').hidden = !list.length
    fill(returns, list.map(({ money, store, number, provider, stuck, own, created_at }) => row(
      el('b', '￥' + money), ' ', el('small', store + ' ' + { wechat: '微信支付', alipay: '支付宝' }[provider]), ' ', reasons[stuck][own], ' ',
      el('small', '付款于 ' + created_at + '，商户单号 ' + number + ' '),
      el('button', '已用其他方式退还', { onclick: () =>
        sure('顾客已收到￥' + money + '，不再原路退回') && post(at + '/return/' + number, {}).then(told) }))))
  }
  async function showFaults() {
    // What was shown last would look as if all were well.
    const { list } = await ask('faults').catch(() => ({ list: [{ fault: '服务没有响应，门店可能无法收银', times: 1, last: '' }] }))
    trouble.hidden = !list.length
    fill(faults, list.map(({ fault, times, last }) => row(fault, ' ', el('small', (times > 1 ? times + ' 次，最近 ' : '') + last))))
  }
  async function show() {
    if (played) showReached()
    else {
      showFaults()
      showReturns()
    }
    fill(reviews, (await ask('reviews')).list.map(({ id, kind, text, status, reason, granted, link, store, papers }) => {
      const path = at + '/review/' + encodeURIComponent(id)
      const open = status === 'waiting' || status === 'unsigned'
      // What bears the number of a provider already is for him to decide.
      const ours = open && !granted
      return row(
        el('b', kind), ' ', el('small', store), ' ', text, ' ',
        el('small', (open && !ours ? '短信平台审核中' : verdicts[status]) + (reason && '：' + reason) + ' '),
        ...(open && papers ? [read(path)] : []),
        ...(ours ? [kind === '短信签名' ? name(path) : decide(path, 'approved', '通过'), refuse(path)] : []),
        // An account is opened by contract.
        ...(ours && !link && kind === '支付开户' ? [contract(path)] : []))
    }))
  }
  function form({ who, what, fields }, place) {
    const form = el('form', '', { id: what })
    const said = el('small', '')
    const inputs = Object.entries(fields).map(([name, label]) => el('input', '', { name, placeholder: label, title: label }))
    form.append(el('b', who + ' '), ...inputs, el('button', what), said)
    form.onsubmit = async event => {
      event.preventDefault()
      const { code, msg, data } = await (await post(at + '/act/' + place, { store: Number(stores.value), sent: Object.fromEntries(new FormData(form)) })).json()
      said.textContent = code < 0 ? msg : '完成 ' + (data ? JSON.stringify(data) : '')
      show()
    }
    return form
  }
  // What comes above must not push away what a poster's code leads to.
  Promise.all([ask('acts'), show()]).then(([found]) => {
    fill(stores, found.stores.map(({ id, name }) => el('option', name + ' ' + id, { value: id })))
    fill(acts, found.list.map(form))
    // The code says what for, too.
    const asked = new URLSearchParams(location.hash.slice(1))
    if (asked.get('store')) stores.value = asked.get('store')
    for (const [name, value] of asked) for (const input of document.getElementsByName(name)) input.value = value
    document.getElementById(asked.get('act'))?.scrollIntoView()
    if (!played) return
    stores.onchange = showPrinter
    showPrinter()
  })
  setInterval(show, 2000)
</script>
</html>`
}

/** Asks whoever runs the service for the key of his page: in an address it would stand in logs. */
export const keyPage = `${head(deskParts.title)}
<style>body { font: 16px/1.6 system-ui, sans-serif; margin: 24px } input, button { min-height: 44px; font: inherit }</style>
<h1>${deskParts.title}</h1>
<form><input type="password" placeholder="密钥" aria-label="密钥" autocomplete="current-password" autofocus> <button>打开</button> <small></small></form>
<script>
  const form = document.querySelector('form')
  form.onsubmit = async event => {
    event.preventDefault()
    const body = JSON.stringify({ key: form.querySelector('input').value.trim() })
    const { ok } = await fetch(location.pathname, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
    if (ok) location.reload()
    else form.querySelector('small').textContent = '密钥不正确'
  }
</script>
</html>`

/** A text within a page or a picture. */
export const escapeHtml = (text: string) => text.replace(/[<>&"]/g, sign => `&#${sign.charCodeAt(0)};`)

/** A contract, as whoever signs it sees it on his phone. */
export const contractPage = ({ text, status }: { text: string; status: string }) => `${head('商户协议')}
<style>body { font: 16px/1.6 system-ui, sans-serif; margin: 24px; color: #222 } button { min-height: 48px; width: 100%; font: inherit }</style>
<h1>商户收款服务协议</h1>
<p>${escapeHtml(text)}</p>
${status === 'unsigned' ? '<form method="post" enctype="multipart/form-data"><button name="sign" value="1">同意并签署</button></form>' : '<p>已签署，请回到应用刷新。</p>'}
</html>`
