import { expect, test } from 'vitest'
import { safeFilename } from './safe-filename.ts'

test.each([
  ['../../etc/passwd', 'passwd'],
  ['C:\\temp\\report.pdf', 'report.pdf'],
  [' .. ', 'attachment'],
  ['con.txt', '_con.txt'],
  ['COM¹', '_COM¹'],
  ['console.txt', 'console.txt'],
  ['photo\u202egpj.exe', 'photogpj.exe'],
  [`invoice.pdf${' \u200b\u00a0\u3164\u2800'.repeat(20)}.exe`, 'invoice.pdf .exe'],
  ['نامه\u200cها.pdf', 'نامه\u200cها.pdf'],
  ['a<b>|c?.txt', 'abc.txt'],
  ['か\u3099.pdf', 'が.pdf'],
  [`${'x'.repeat(300)}.pdf`, `${'x'.repeat(176)}.pdf`],
  [`${'x'.repeat(175)}😀.pdf`, `${'x'.repeat(175)}.pdf`]
])('%j becomes %j', (name, safe) => {
  expect(safeFilename(name)).toBe(safe)
})
