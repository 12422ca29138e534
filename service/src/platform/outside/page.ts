/** A tester's view of the outside world: what reached it, and what it may do. */
export const sandboxPage = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>沙箱</title>
<style>
  body { font: 15px/1.5 system-ui, sans-serif; max-width: 760px; margin: 24px auto; padding: 0 16px; color: #222 }
  h2 { font-size: 17px; margin: 28px 0 8px }
  li { padding: 8px 0; border-bottom: 1px solid #eee; list-style: none; overflow-wrap: anywhere }
  #papers { display: flex; gap: 12px; align-items: start; overflow-x: auto } #papers img { width: 240px; border: 1px solid #ddd }
  ul { padding: 0 } small { color: #777 } b { font-variant-numeric: tabular-nums }
  button, input, select { min-height: 36px; margin: 4px 8px 4px 0; font: inherit } form { padding: 4px 0; border-bottom: 1px solid #eee }
</style>
<h1>沙箱</h1>
<p>短信、邮件、推送和收款都留在这台机器上。收款码尾号 0 拒付，尾号 9 等待下面的决定，其余即时到账。</p>
<h2>门店之外的人 <select id="stores"></select></h2><div id="acts"></div>
<h2>小票打印机</h2><div id="printer"></div><div id="papers"></div>
<h2>审核</h2><ul id="reviews"></ul>
<h2>收款</h2><ul id="charges"></ul>
<h2>消息</h2><ul id="messages"></ul>
<script>
  const el = (tag, text, more) => Object.assign(document.createElement(tag), { textContent: text, ...more })
  const row = (...parts) => { const li = el('li', ''); li.append(...parts); return li }
  const post = (path, body) => fetch(path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) })
  const decide = (path, status, label) => el('button', label, { onclick: () => post(path, { status }).then(show) })
  const refuse = path => el('button', '驳回', { onclick: () => {
    const reason = prompt('原因', '资料不清晰')
    if (reason !== null) post(path, { status: 'refused', reason }).then(show)
  } })
  // Who reviews a signature says how it reads.
  const name = path => el('button', '通过', { onclick: () => {
    const granted = prompt('签名', '')
    if (granted) post(path, { status: 'approved', granted }).then(show)
  } })
  const verdicts = { waiting: '待处理', unsigned: '待签约', approved: '已通过', refused: '已驳回' }
  const ask = async name => (await fetch('/sandbox/' + name)).json()
  const fill = (place, rows) => place.replaceChildren(...rows)
  async function showPrinter() {
    if (!stores.value) return
    const { state, states, papers: printed } = await ask('printers/' + stores.value)
    const set = state => post('/sandbox/printers/' + stores.value, { state }).then(showPrinter)
    fill(printer, state
      ? Object.entries(states).map(([key, label]) => el('button', label, { disabled: key === state, onclick: () => set(key) }))
      : ['手机第一次打印或查找打印机后，这里可以让打印机出故障。'])
    fill(papers, printed.map(({ id, size }) => el('img', '', { src: '/sandbox/printers/' + stores.value + '/' + id + '?' + size, alt: '小票' })))
  }
  async function show() {
    showPrinter()
    fill(charges, (await ask('charges')).list.map(({ id, amount, status }) => row(
      el('b', amount), ' ', status, ' ', el('small', id + ' '),
      ...(status === 'waiting' ? [decide('/sandbox/charge/' + encodeURIComponent(id), 'paid', '付款'), decide('/sandbox/charge/' + encodeURIComponent(id), 'refused', '拒付')] : []))))
    fill(reviews, (await ask('reviews')).list.map(({ id, kind, text, status, reason, token }) => {
      const path = '/sandbox/review/' + encodeURIComponent(id)
      const open = status === 'waiting' || status === 'unsigned'
      return row(
        el('b', kind), ' ', text, ' ', el('small', verdicts[status] + (reason && '：' + reason) + ' '),
        ...(open ? [kind === '短信签名' ? name(path) : decide(path, 'approved', '通过'), refuse(path)] : []),
        // An account is opened by contract.
        ...(open && !token && kind === '支付开户' ? [decide(path, 'unsigned', '要求签约')] : []))
    }))
    fill(messages, (await ask('messages')).list.map(({ kind, to, text, attachment }) => row(
      el('small', kind + ' → ' + to), ' ', text, ' ',
      ...(attachment ? [el('a', attachment.name, { href: 'data:application/octet-stream;base64,' + attachment.content, download: attachment.name })] : []))))
  }
  function form({ who, what, fields }, place) {
    const form = el('form', '', { id: what })
    const said = el('small', '')
    const inputs = Object.entries(fields).map(([name, label]) => el('input', '', { name, placeholder: label, title: label }))
    form.append(el('b', who + ' '), ...inputs, el('button', what), said)
    form.onsubmit = async event => {
      event.preventDefault()
      const { code, msg, data } = await (await post('/sandbox/act/' + place, { store: Number(stores.value), sent: Object.fromEntries(new FormData(form)) })).json()
      said.textContent = code < 0 ? msg : '完成 ' + (data ? JSON.stringify(data) : '')
      show()
    }
    return form
  }
  ask('acts').then(found => {
    fill(stores, found.stores.map(({ id, name }) => el('option', name + ' ' + id, { value: id })))
    fill(acts, found.list.map(form))
    // A poster's code leads to an act, and says what for.
    const asked = new URLSearchParams(location.hash.slice(1))
    if (asked.get('store')) stores.value = asked.get('store')
    for (const [name, value] of asked) for (const input of document.getElementsByName(name)) input.value = value
    document.getElementById(asked.get('act'))?.scrollIntoView()
    stores.onchange = showPrinter
    showPrinter()
  })
  show(); setInterval(show, 2000)
</script>
</html>`

/** A text within a page or a picture. */
export const plain = (text: string) => text.replace(/[<>&"]/g, sign => `&#${sign.charCodeAt(0)};`)

/** A contract, as whoever signs it sees it on his phone. */
export const contractPage = ({ text, status }: { text: string; status: string }) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>商户协议</title>
<style>body { font: 16px/1.6 system-ui, sans-serif; margin: 24px; color: #222 } button { min-height: 48px; width: 100%; font: inherit }</style>
<h1>商户收款服务协议</h1>
<p>${plain(text)}</p>
${status === 'unsigned' ? '<form method="post" enctype="multipart/form-data"><button name="sign" value="1">同意并签署</button></form>' : '<p>已签署，请回到应用刷新。</p>'}
</html>`
