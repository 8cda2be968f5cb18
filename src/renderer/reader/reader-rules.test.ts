import { expect, test } from 'vitest'
import { senderLine } from './sender-line.ts'
import { snoozeOptions } from './snooze-options.ts'

test.each([
  ['Jane Doe', 'jane@acme-labs.example', 'Jane Doe · Acme Labs'],
  ['', 'jane@acme.example', 'jane · Acme'],
  ['', 'jane@bbc.co.uk', 'jane · Bbc'],
  ['', 'jane@co.uk', 'jane'],
  ['Jane', 'jane@mail.gov', 'Jane · Mail'],
  ['Jane', 'Jane@Outlook.de', 'Jane'],
  ['Jane', 'jane@yahoo.co.jp', 'Jane'],
  ['The ACME team', 'team@news.acme.example', 'The ACME team'],
  ['Your bank, department of accounts, evil', 'a@evil.example', 'Your bank, department of accounts, evil · Evil'],
  ['', 'info@news.xn--bcher-kva.de', 'info · xn--bcher-kva.de'],
  ['Root', 'root@localhost', 'Root'],
  ['Root', 'root', 'Root'],
  ['', '', 'Unknown sender']
])('%s <%s> is %s', (name, email, line) => {
  const sender = senderLine({ from: { name, email } })
  expect(sender.name + sender.after).toBe(line)
})

test.each([
  ['a Monday', '2026-03-02T22:30', ['2026-03-03T01:30', '2026-03-03T08:00', '2026-03-09T08:00']],
  ['a Sunday', '2026-03-08T07:00', ['2026-03-08T10:00', '2026-03-09T08:00', '2026-03-09T08:00']],
  ['the end of a year', '2026-12-31T12:00', ['2026-12-31T15:00', '2027-01-01T08:00', '2027-01-04T08:00']]
])('mail can be put off on %s', (_name, now, times) => {
  expect(snoozeOptions(new Date(now).getTime()).map(({ at }) => at)).toEqual(
    times.map((time) => new Date(time).getTime())
  )
})
