// Mail, through any SMTP server.
import { createTransport, type NodemailerError } from 'nodemailer'
import { refuse } from '../../shop'
import type { Message } from '../index'

export function mail({ MAIL_SERVER, MAIL_FROM }: Record<'MAIL_SERVER' | 'MAIL_FROM', string>) {
  const patience = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 60_000 }
  const server = createTransport({ url: MAIL_SERVER, ...patience }, { from: MAIL_FROM })
  return async ({ to, text, reference, attachment }: Message) => {
    const letter = {
      to: { name: '', address: to },
      text,
      subject: text.split(/[，\n]/)[0],
      attachments: attachment && [{ filename: attachment.name, content: attachment.content }],
      // Many servers drop what they have had before.
      messageId: reference && `<${reference}@velmora>`,
    }
    await server.sendMail(letter).catch(({ responseCode = 0, response, code, command, message }: NodemailerError) => {
      if (responseCode >= 500 && command === 'RCPT TO') refuse('邮箱地址不存在或拒收邮件', { reason: 'undeliverable' })
      // What it answered may hold the sign-in. Without an answer this says what is wrong, such as a certificate that has ended.
      throw new Error(`mail server: ${response ? responseCode || code : message}`)
    })
  }
}
