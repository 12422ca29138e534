/** A tester's view of the sandbox: read the messages, decide on payments and reviews. */
export const sandboxPage = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>沙箱</title>
<style>
  body { font: 15px/1.5 system-ui, sans-serif; max-width: 760px; margin: 24px auto; padding: 0 16px; color: #222 }
  h2 { font-size: 17px; margin: 28px 0 8px }
  li { padding: 8px 0; border-bottom: 1px solid #eee; list-style: none; overflow-wrap: anywhere }
  ul { padding: 0 } small { color: #777 } b { font-variant-numeric: tabular-nums } button { margin-left: 8px; min-height: 32px }
</style>
<h1>沙箱</h1>
<p>短信、邮件、推送和收款都留在这台机器上。收款码尾号 0 拒付，尾号 9 等待下面的决定，其余即时到账。</p>
<h2>收款</h2><ul id="charges"></ul>
<h2>审核</h2><ul id="reviews"></ul>
<h2>消息</h2><ul id="messages"></ul>
<script>
  const row = (...parts) => { const li = document.createElement('li'); li.append(...parts); return li }
  const el = (tag, text) => Object.assign(document.createElement(tag), { textContent: text })
  const decide = (path, status, label) => Object.assign(el('button', label), { onclick: async () => {
    await fetch(path, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ status }) })
    show()
  } })
  const list = async name => (await (await fetch('/sandbox/' + name)).json()).list
  async function show() {
    charges.replaceChildren(...(await list('charges')).map(({ id, amount, status }) => row(
      el('b', amount), ' ', status, ' ', el('small', id),
      ...(status === 'waiting' ? [decide('/sandbox/charge/' + encodeURIComponent(id), 'paid', '付款'), decide('/sandbox/charge/' + encodeURIComponent(id), 'refused', '拒付')] : []))))
    reviews.replaceChildren(...(await list('reviews')).map(({ id, kind, text, status }) => row(
      kind, ' ', text, ' ', status,
      ...(status === 'waiting' ? [decide('/sandbox/review/' + encodeURIComponent(id), 'approved', '通过'), decide('/sandbox/review/' + encodeURIComponent(id), 'refused', '驳回')] : []))))
    messages.replaceChildren(...(await list('messages')).map(({ kind, to, text }) => row(el('small', kind + ' → ' + to), ' ', text)))
  }
  show(); setInterval(show, 2000)
</script>
</html>`
