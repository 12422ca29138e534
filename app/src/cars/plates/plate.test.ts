import { expect, test } from 'vitest'
import { plateIn } from './plate'

// oxfmt-ignore
test.each([
  // what is read          the plate in it
  ['京A·12345',            '京A12345'],
  ['沪A·D12345',           '沪AD12345'],
  ['湘A 12345F',           '湘A12345F'],
  ['鲁B1234挂',            '鲁B1234挂'],
  ['粤Z·F023港',           '粤ZF023港'],
  ['京a·1234警',           '京A1234警'],
  ['使·014578',            '使014578'],
  ['沪224·01领',           '沪22401领'],
  // I and O are figures behind the town's letter, and nowhere else.
  ['京O·I23O5',            '京O12305'],
  ['新车 浙B·8K6P9 促销',   '浙B8K6P9'],
  ['京A123456',            undefined],
  ['电话13812345678',      undefined],
  ['云南 A12345',          undefined],
])('%s is %s', (text, plate) => expect(plateIn(text)).toBe(plate))
