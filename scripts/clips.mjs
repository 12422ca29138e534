// Records the spoken announcements anew. Needs espeak-ng and ffmpeg, which nothing else here does.
import { spawnSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'

const digits = Object.fromEntries([...'一二三四五六七八九'].map((spoken, index) => [index + 1, spoken]))
const clips = {
  ...digits,
  零: '零',
  十: '十',
  百: '百',
  千: '千',
  万: '万',
  亿: '亿',
  点: '点',
  yuan: '元',
  amount: '收款到账',
  wechat: '微信收款',
  alipay: '支付宝收款',
  yu_yin_bo_bao: '您有新的预约，请及时处理',
  hexiao: '您有新的自提订单，请准备核销',
  dahuo: '您有新的订单，请及时处理',
}

function run(command, args, input) {
  const { status, stdout, stderr, error } = spawnSync(command, args, { input, maxBuffer: 2 ** 26 })
  if (status !== 0) throw error ?? new Error(`${command}: ${stderr}`)
  return stdout
}

const folder = 'app/public/mp3'
mkdirSync(folder, { recursive: true })
// Without the silence around them, the clips join to one sentence.
const trim = 'silenceremove=start_periods=1:start_threshold=-45dB'
const filter = `${trim},areverse,${trim},areverse`
for (const [name, text] of Object.entries(clips)) {
  // The plain Mandarin voice takes pinyin for English.
  const wave = run('espeak-ng', ['-v', 'cmn-latn-pinyin+f2', '-s', '200', '-a', '150', '--stdout', text])
  run(
    'ffmpeg',
    [
      '-y',
      '-loglevel',
      'error',
      '-i',
      '-',
      '-af',
      filter,
      '-ar',
      '22050',
      '-ac',
      '1',
      '-b:a',
      '32k',
      '-id3v2_version',
      '0',
      '-write_xing',
      '0',
      `${folder}/${name}.mp3`,
    ],
    wave,
  )
}
