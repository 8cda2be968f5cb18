import { expect, test } from 'vitest'
import { type CodeInput, extractVerificationCode } from './verification-code.ts'

const find = (input: Partial<CodeInput>) =>
  extractVerificationCode({
    subject: 'Hello',
    category: 'important',
    hasCalendarInvite: false,
    hasListUnsubscribe: false,
    ...input
  })

test.each([
  ['Your verification code is 123456', '123456'],
  ['123 456 is your login code', '123456'],
  ['Your Acme sign-in code: AB12-CD34.', 'AB12-CD34'],
  ['Confirm your address: 48213', '48213'],
  ['Your one-time password (OTP) is 123456', '123456'],
  ['Ihr Sicherheitscode lautet 47 11 08', '471108'],
  ['Ecco il codice per accedere: 550011', '550011'],
  ['Votre code de vérification est 90817', '90817'],
  ['Tu código de inicio de sesión es 55-1234', '55-1234'],
  ['【Shop】验证码：8841，5分钟内有效', '8841'],
  ['8841是您的登录验证码', '8841'],
  ['認証コード: 204816', '204816'],
  ['인증 번호 [118822]', '118822'],
  ['PIN: 9931', '9931'],
  ['Your verification code for the new web app is 123456', null],
  ['Your verification code expires in 10 minutes', null],
  ['Your security code 2345 minutes', null],
  ['Re: Your verification code is 123456', null],
  ['Weekly digest: your code is 123456', null],
  ['Your order confirmation code is 123456', null],
  ['https://a.test/?code=123456 is ready', null],
  ['Your code 2026-03-04 is ready', null],
  ['Your SHA-256 code', null]
])('subject %s', (subject, code) => {
  expect(find({ subject })).toBe(code)
})

test.each([
  ['the next line', 'Use this security code:\n\n482 913\n\nAnn', '482913'],
  ['three lines down', 'Your passcode\nfor Acme\nwaits here\nA1B2C3', 'A1B2C3'],
  ['the line above', '771204\nis what your one-time password looks like today, dear customer of ours', '771204'],
  ['small letters stand for no code', 'Your security code:\nabc123', null],
  ['a year stands for no code', 'Your security code:\n2026', null],
  ['a step stands for no code', 'Your security code:\nSTEP12', null],
  ['a shop’s line is passed over', 'Enter the code 123456 for your order\n\n\nThank you', null],
  ['“ordered” is not “order”', 'You ordered a login code: 123456', '123456'],
  ['a bare word needs a reason', 'The code is 123456', null],
  ['nor has that of a product', 'Ürün kodu: 691200\nGiriş yapın', null],
  ['nor what is on every bill', 'Código de cliente: 48213377\nAccede a Mi Cuenta', null],
  ['but what is yours', 'Accede a tu cuenta\nTu código de Acme es 482913', '482913'],
  ['and what is sent for signing in', 'Usa este código para iniciar sesión: 482913', '482913'],
  ['another code has a name', 'Log in to book your hours. Project code: 482913', null],
  ['a Portuguese flight', 'Seu voo para Lisboa\nCódigo de confirmação: K8M25P', null],
  ['a Polish flight', 'Twój lot do Rzymu\nKod potwierdzenia: K8M29P', null],
  ['“a lot” is no flight', 'Thanks a lot for signing up! Your verification code is 482913', '482913'],
  ['“please have a look” is none', 'コードは123456です。ご確認ください。', null],
  ['and here it has one', 'Somebody wants to log in.\nThe code is 123456', '123456'],
  ['what was quoted', 'Thanks!\nOn 3 June 2026 Ann wrote:\nYour login code is 123456', null],
  ['what is quoted', 'Thanks!\n> Your login code is 123456', null]
])('body: %s', (_name, text, code) => {
  expect(find({ text })).toBe(code)
})

test('a subject that names a one-time code is reason enough for a bare one, in any language', () => {
  expect(find({ subject: 'Engangskode', text: 'Hei\n\nDin kode er 771 204.' })).toBe('771204')
  expect(find({ subject: 'Kode', text: 'Hei\n\nDin kode er 771 204.' })).toBeNull()
})

test('a bare "code" in mail to many counts only among the codes', () => {
  const text = 'Log in with the code 123456'
  expect(find({ text, hasListUnsubscribe: true })).toBeNull()
  expect(find({ text, hasListUnsubscribe: true, category: 'verification' })).toBe('123456')
  expect(find({ text, hasCalendarInvite: true })).toBeNull()
})

test('the HTML is read where the text says nothing, the preview where there is neither', () => {
  expect(
    find({ text: 'Please view as HTML.', html: '<p>Your login code</p><table><tr><td>123456</td></tr></table>' })
  ).toBe('123456')
  expect(find({ snippet: 'Your login code is 123456' })).toBe('123456')
  expect(find({ text: '<html><body>Your login code is <b>123456</b></body></html>' })).toBe('123456')
})

test('no mail makes the search run for ever', () => {
  const parts = [
    'code ',
    'code a-b-c-d ',
    'verification ',
    '1 ',
    'is your ',
    '验证码 ',
    'aaaa-',
    'http://',
    'login code is is '
  ]
  for (const part of parts) {
    expect(find({ subject: part.repeat(100), text: `login\n${part.repeat(50_000)}` })).toBeNull()
  }
})
