// Passwords that are tried first, since so many people choose them.
const usual = new Set(
  `0987654321 1234567890 123456789a 12345678a 1234567a 123456a 123456aa 123456abc 123456q 123456qq 1234abcd 1234qwer 123abc 123qwe 123qweasd
  147258 147258369 159357 159753 1q2w3e 1q2w3e4r 1q2w3e4r5t 1qaz2wsx 1qaz2wsx3edc 201314 258456 321654 369258147 456852 520131 5201314
  5211314 584520 741852 741852963 753951 789456 789456123 a1234567 a12345678 a123456789 a123456 a1b2c3 a1b2c3d4 aa123456 aa123456789 ab123456
  abc123 abc12345 abc123456 abcd1234 admin1 admin123 admin888 administrator asd123 asd123456 asdf1234 asdfgh asdfghjkl baobao changeme dragon
  football iloveyou letmein login123 love1314 mima123 monkey p@ssw0rd pass123 pass1234 passw0rd password password1 password123 princess
  q123456 q123456789 qaz123 qazwsx qazwsxedc qq123456 qq123456789 qwe123 qwe123456 qweasd qweasdzxc qwer1234 qwerty qwerty123 qwertyuiop
  root123 sunshine superman taobao test123 test1234 user123 w123456 wang123 welcome woaini woaini123 woaini1314 woaini520 woaiwojia xiaoxiao
  z123456 zhang123 zxc123 zxc123456 zxcvbn zxcvbnm`.split(/\s+/),
)

/** How far it is from each sign to the next. */
const steps = (text: string) => new Set(Array.from(text.slice(1)).map((sign, i) => sign.charCodeAt(0) - text.charCodeAt(i)))

/** One of those, a row such as 234567 or 876543, a few signs that are repeated (123123), or only one or two. */
export function isUsual(password: string): boolean {
  const text = password.toLowerCase()
  const [step, another] = steps(text)
  return usual.has(text) || (Math.abs(step!) === 1 && another === undefined) || /^(.{1,3})\1+$/.test(text) || new Set(text).size < 3
}
