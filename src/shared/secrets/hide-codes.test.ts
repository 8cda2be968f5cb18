import { expect, test } from 'vitest'
import { findCodes, hideCodes } from './hide-codes.ts'

function told(subject: string, text: string, hasListUnsubscribe = false): string {
  return hideCodes(`${subject} | ${text}`, findCodes({ subject, text, hasListUnsubscribe }))
}

const FOOTER = '\n\nIt lasts 1440 minutes. Call 0800 123456.\n© 2026 Acme, 1600 Lamp Road'

// "§" stands for the code.
test.each([
  ['Your verification code', 'Your code is §', '483920'],
  ['Your verification code', 'Hi Mara,\n\nwelcome back.\n\nAlmost there.\n\nEnter § to go on.', '483920'],
  ['Your verification code', '§', 'AB12CD'],
  ['Your Acme code', 'Here it is:\n\n§', '483 920'],
  ['Hello', 'Your code is §.', '483920'],
  ['Hello', 'Ihr Code lautet: §', '4839'],
  ['Anmeldung', 'Ihr TAN-Code lautet: §', '483920'],
  ['Anmeldung', 'Sie haben eine TAN angefordert: §', '483920'],
  ['Your code is §', 'Type § into the app.', '483920'],
  ['§ is your Acme code', 'Type § into the app.', '483920'],
  ['Confirm your address: §', 'Thank you.', '48392'],
  ['Sign in to Acme', 'Enter this code:\n\n§', '483-920'],
  ['Acme', 'Use § as your security code.', '483920'],
  ['Acme', 'Your verification code for the new web app is §', '483920'],
  ['Fwd: Your verification code', 'See below.\n-- Forwarded message --\n> §', '483920'],
  ['SV: Logga in', 'Kan du?\n\nDen 3 juni 2026 skrev Acme:\n> Din kod:\n>\n> §', '483920'],
  ['回复：登录', '好的。\n\nAcme 于2026年6月3日写道：\n验证码：\n§', '483920'],
  ['Acme', 'Your confirmation code is §. Enter it to sign up.', 'AB12CD'],
  ['Acme', 'In order to sign in, use this code:\n\n§', '483920'],
  ['登录验证码', '请输入§完成登录', '483920']
])('hides the code of %j: %j', (subject, text, code) => {
  const mail = [subject, text + FOOTER].map((part) => part.replaceAll('§', code)) as [string, string]
  expect(told(...mail)).toBe(`${subject} | ${text}${FOOTER}`.replaceAll('§', '[redacted code]'))
})

test('hides every code of a long exchange', () => {
  const text = 'Which one?\n\nYour login code:\n\n483920\n\nOn 3 June 2026 Acme wrote:\n> Your login code:\n>\n> 771204'
  expect(told('Re: Fwd: Acme', text)).not.toMatch(/483920|771204/)
})

test('a code far down in a long exchange is found by its full name alone', () => {
  const text = `${'We talked about the account.\n'.repeat(200)}> Your login code:\n>\n> 483920\n> Error code 4041`
  expect(told('Re: Fair', text)).toMatch(/> \[redacted code\]\n> Error code 4041$/)
})

test.each([
  ['Your trip', 'Your confirmation code is QX7T2P\nPassenger: Mara Lind'],
  ['Ihr Termin', 'Der Bestätigungscode lautet 7K2M9'],
  ['Un regalo', 'Accedi al tuo account.\nIl tuo codice sconto: SAVE20'],
  ['Your order 483920', 'It ships on 2026-03-04 and costs $1299.'],
  ['Order confirmation', 'Your order confirmation code is 483920'],
  ['Your discount code', 'Your discount code is 483920'],
  ['Your code review', 'Your code broke build 483920.'],
  ['Code 2026', 'The conference is in room 4839.'],
  ['Your verification code', 'Follow https://a.test/v/483920 before 2027.\nInvoice 555123 follows.'],
  ['Verify your address', 'Press the button.']
])('hides nothing of %j: %j', (subject, text) => {
  expect(findCodes({ subject, text: `${text}\n\n© 2026 Acme`, hasListUnsubscribe: false })).toEqual([])
})

test('a newsletter keeps its coupon', () => {
  expect(told('Use code SAVE20', 'Log in and enter the code SAVE20.', true)).not.toContain('redacted')
})
