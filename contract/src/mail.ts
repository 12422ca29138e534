const word = '\\w+'
const address = new RegExp(`^${word}([-+.]${word})*@${word}([-.]${word})*\\.${word}([-.]${word})*$`)

export const isMail = (text: string) => address.test(text)
