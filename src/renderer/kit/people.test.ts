import { expect, test } from 'vitest'
import {
  avatarColors,
  displayName,
  firstName,
  formatAddress,
  initials,
  listCounterpart,
  parseAddressList
} from './people.ts'

test.each([
  [{ email: 'ann.lee@mail.test' }, 'ann.lee', 'AL'],
  [{ name: ' Ann ', email: 'a@mail.test' }, 'Ann', 'A'],
  [{ name: 'Ann Marie Lee', email: '' }, 'Ann Marie Lee', 'AL'],
  [{ name: "Pat O'Neil", email: '' }, "Pat O'Neil", 'PN'],
  [{ name: '王小明', email: '' }, '王小明', '王'],
  [{ name: '!!', email: '' }, '!!', '?'],
  [{ name: 'service@bank.example', email: 'crook@gmail.com' }, 'crook@gmail.com', 'CC'],
  [{ name: 'Bank (service＠bank\u200b.example)', email: 'crook@gmail.com' }, 'crook@gmail.com', 'CC'],
  [{ name: 'service @ bank.example', email: 'crook@gmail.com' }, 'crook@gmail.com', 'CC'],
  [{ name: 'service＠bank。example', email: 'crook@gmail.com' }, 'crook@gmail.com', 'CC'],
  [{ name: 'Ann Lee · Bank', email: 'crook@gmail.com' }, 'Ann Lee Bank', 'AB'],
  [{ name: 'Marcel·lí Bo', email: 'a@mail.test' }, 'Marcel·lí Bo', 'MB'],
  [{ name: 'Ann <ANN@mail.test>', email: 'ann@mail.test' }, 'Ann <ANN@mail.test>', 'AT'],
  [{ name: 'Ann @ Work Inc.', email: 'ann@mail.test' }, 'Ann @ Work Inc.', 'AI'],
  [{ email: '' }, '', '?']
])('%o', (address, name, letters) => {
  expect(displayName(address)).toBe(name)
  expect(initials(address)).toBe(letters)
})

test.each([
  ['Ann Lee, PhD', 'Ann'],
  ['Ann Lee, MSc', 'Ann'],
  ['Ann Lee, she/her', 'Ann'],
  ['Ann Lee (HR, Berlin)', 'Ann'],
  ['Lee, Ann', 'Ann'],
  ['LEE, ANN', 'ANN'],
  ['van der Berg, Anna', 'Anna'],
  ['García López, Ana (EXT)', 'Ana'],
  ['Ann Lee, M.D.', 'Ann'],
  ['Lee Tools Co.,Ltd', 'Lee'],
  ['Dra. Carmen Ruiz', 'Carmen'],
  ['Prof. Dr. med. Jan Vos', 'Jan'],
  ['Ruiz, Dott.ssa Carmen', 'Carmen'],
  ['Dr Lee', 'Lee'],
  ['Ing Lee', 'Ing'],
  ['Dr.', 'Dr.']
])('%s is called %s', (name, called) => {
  expect(firstName({ name, email: '' })).toBe(called)
})

test('an address field is split where a mail program would', () => {
  const { addresses, invalid } = parseAddressList(
    '"Lee, Ann" <ann@mail.test>; bob@mail.test\nnobody, Cat<c@mail.test>, dan@mail.testEve <e@mail.test>, f@x.org <f@x.org>'
  )
  expect(addresses).toEqual([
    { name: 'Lee, Ann', email: 'ann@mail.test' },
    { email: 'bob@mail.test' },
    { name: 'Cat', email: 'c@mail.test' },
    { name: 'f@x.org', email: 'f@x.org' }
  ])
  expect(invalid).toEqual(['nobody', 'dan@mail.testEve <e@mail.test>'])
  expect(addresses.map(formatAddress)).toEqual([
    '"Lee, Ann" <ann@mail.test>',
    'bob@mail.test',
    'Cat <c@mail.test>',
    '"f@x.org" <f@x.org>'
  ])
})

test('a row names the other side', () => {
  const message = { from: { email: 'me@mail.test' }, to: [{ name: 'Ann', email: 'a@x.test' }, { email: 'bob@x.test' }] }
  expect(listCounterpart(message, true)).toEqual({ address: message.to[0], label: 'To: Ann, bob' })
  expect(listCounterpart({ ...message, to: [] }, true).label).toBe('To: (no recipients)')
  expect(listCounterpart(message, false).label).toBe('me')
  expect(listCounterpart({ ...message, from: { email: '' } }, false).label).toBe('Unknown sender')
})

test('letter case does not change a colour', () => {
  expect(avatarColors('Ann@Mail.test')).toBe(avatarColors('ann@mail.test'))
})
