import { expect, test } from 'vitest'
import { placeholders, redactSecrets } from './hide-secrets.ts'

const KEY = '[redacted key]'
const CODE = '[redacted code]'
const CARD = '[redacted card number]'
const IBAN = '[redacted account number]'
const pem = (length: number) => `-----BEGIN RSA PRIVATE KEY-----\n${'A'.repeat(length)}\n-----END RSA PRIVATE KEY-----`

const SECRETS = [
  [`a ${pem(500)} b`, `a ${KEY} b`],
  [`use sk-proj-${'a1'.repeat(12)}.`, `use ${KEY}.`],
  [`ghp_${'x'.repeat(36)} AKIA${'Q'.repeat(16)} sk_live_${'z'.repeat(20)}`, `${KEY} ${KEY} ${KEY}`],
  [`npm_${'x'.repeat(36)} hf_${'x'.repeat(34)} SG.${'x'.repeat(22)}.${'y'.repeat(43)}`, `${KEY} ${KEY} ${KEY}`],
  ['postgres://app:p@ss1@db.test:5432/x', 'postgres://app:[redacted password]@db.test:5432/x'],
  ['Confirmation code: 483920', `Confirmation code: ${CODE}`],
  ['eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0In0.c2lnbmF0dXJlLXNpZw', KEY],
  ['api_key: "abcdefghijkl1234"', `api_key: "${KEY}"`],
  ['Authorization: Bearer abcdefghijkl', `Authorization: Bearer ${KEY}`],
  ['https://a.test/?token=abc123をご利用ください', `https://a.test/?token=${KEY}をご利用ください`],
  ['https://a.test/?token=abc123&page=2&key=short', `https://a.test/?token=${KEY}&page=2&key=short`],
  [
    'https://a.test/edit?reset_password_token=x-Yz12&lang=de',
    `https://a.test/edit?reset_password_token=${KEY}&lang=de`
  ],
  ['https://a.test/action?mode=reset&oobCode=AbCdEf', `https://a.test/action?mode=reset&oobCode=${KEY}`],
  ['(https://a.test/magic/9d2f41c07be3a8).', `(https://a.test/magic/${KEY}).`],
  ['www.a.test/#/verify-email/MQ/c1z2ab-9d2f41c07be3a8?x=1', `www.a.test/#/verify-email/MQ/${KEY}?x=1`],
  ['Your password for the portal is hunter22.', 'Your password for the portal is [redacted password].'],
  ['Password reset: password: Tr0ub4dor', 'Password reset: password: [redacted password]'],
  ['Passordet er Blåbær!42.', 'Passordet er [redacted password].'],
  ['Reset password: https://a.test/reset/5f4dcc3b5aa765d61d83?x=1', `Reset password: https://a.test/reset/${KEY}?x=1`],
  [`PASSWORD=Sunny777;API_KEY=sk-${'a1'.repeat(12)}`, 'PASSWORD=[redacted password][redacted key]'],
  ['Ваш пароль: qwErty', 'Ваш пароль: [redacted password]'],
  ['您的验证码是483920，请勿泄露', `您的验证码是${CODE}，请勿泄露`],
  ['验证码483920，5分钟内有效', `验证码${CODE}，5分钟内有效`],
  ['您的PIN为4839', `您的PIN为${CODE}`],
  [
    'Your PIN to collect the parcel is 4839. Parcel 5512093',
    `Your PIN to collect the parcel is ${CODE}. Parcel 5512093`
  ],
  ['Codice di ritiro: 4839, ordine 88120', `Codice di ritiro: ${CODE}, ordine 88120`],
  ['Tu código de verificación es AB-1234', `Tu código de verificación es ${CODE}`],
  ['Ihre TAN für die Überweisung: 483920', `Ihre TAN für die Überweisung: ${CODE}`],
  ['Bitte geben Sie Ihre persönliche TAN ein: 483920', `Bitte geben Sie Ihre persönliche TAN ein: ${CODE}`],
  ['Tu clave dinámica es 483920', `Tu clave dinámica es ${CODE}`],
  ['Ellenőrző kód: 483920, jelszó: Sunny777', `Ellenőrző kód: ${CODE}, jelszó: [redacted password]`],
  [
    'Codul tău de verificare este 483920, parola este Sunny777',
    `Codul tău de verificare este ${CODE}, parola este [redacted password]`
  ],
  ['קוד האימות: 483920, סיסמה: Sunny777', `קוד האימות: ${CODE}, סיסמה: [redacted password]`],
  ['सत्यापन कोड 483920, पासवर्ड: Sunny777', `सत्यापन कोड ${CODE}, पासवर्ड: [redacted password]`],
  ['Kod za potvrdu: 483920, lozinka: Sunny777', `Kod za potvrdu: ${CODE}, lozinka: [redacted password]`],
  ['Код за потврду: 483920, лозинка: Sunny777', `Код за потврду: ${CODE}, лозинка: [redacted password]`],
  ['Код за вход: 483920, парола: Sunny777', `Код за вход: ${CODE}, парола: [redacted password]`],
  ['Kode verifikasi: 483920, kata sandi: Sunny777', `Kode verifikasi: ${CODE}, kata sandi: [redacted password]`],
  ['Verification code 483920', `Verification code ${CODE}`],
  ['Your verification\ncode is 483920', `Your verification\ncode is ${CODE}`],
  ['Votre code de\nvérification est 483920', `Votre code de\nvérification est ${CODE}`],
  ['483920 is your Acme sign-in code', `${CODE} is your Acme sign-in code`],
  ['ID 11010519491231002X.', 'ID [redacted ID number].'],
  ['DE89 3704 0044 0532 0130 00', IBAN],
  ['BE68 5390 0754 7034 BIC GKCCBEBB', `${IBAN} BIC GKCCBEBB`],
  ['XX12 BE68 5390 0754 7034 EUR', `XX12 ${IBAN} EUR`],
  ['4111111111111111, 5500-0000-0000-0004, 3782 822463 10005', `${CARD}, ${CARD}, ${CARD}`],
  ['4111 1111 1111 1111 12/27', `${CARD} 12/27`],
  ['030 1234567 4111 1111 1111 1111 123 5500 0000 0000 0004', `030 1234567 ${CARD} 123 ${CARD}`]
]

test.each(SECRETS)('hides the secret in %j', (text, redacted) => {
  expect(redactSecrets(text)).toBe(redacted)
  expect(redactSecrets(redacted)).toBe(redacted)
})

test.each([
  'A password is required.',
  'Ihr Passwort ist ungültig.',
  'Your verification code is below.',
  'Your code is 483920',
  'Your confirmation number is 4839201, your confirmation code QX7T2P',
  'ssh://git@code.test:2222/a and https://code.test:443/@ann:b',
  'Change your password to sign-in again. Password error-500 on 2026-03-04.',
  'The sultan 1234 and his pines 2024',
  'El piso cuesta tan solo 1250 euros. Llámame al 612345678 este jueves con el código.',
  'Call Mr Tan: 9123 4567. OTP Bank 11773016. TAN 5,95%',
  '4111 1111 1111 1112',
  '94111111111111111',
  'de89 3704 0044 0532 0130 00',
  '110105194912310021',
  'https://login.a.test/orders/9d2f41c07be3a8',
  'https://a.test/confirm/thanks-for-your-confirmation/2026',
  pem(8001)
])('leaves %j alone', (text) => {
  expect(redactSecrets(text)).toBe(text)
})

test('numbers tokens by their place, across texts, and puts back what the answer holds of them', () => {
  const { hide, restore } = placeholders()
  expect(hide('PIN 1234, then ?token=abcdef\0')).toBe('PIN ⟦S1⟧, then ?token=⟦S2⟧')
  expect(hide('pin 9876')).toBe('pin ⟦S3⟧')
  expect(restore('⟦S3⟧ ⟦S1⟧ ⟦S1⟧ ⟦S4⟧ ⟦S0⟧')).toBe('9876 1234 1234 ⟦S4⟧ ⟦S0⟧')
  expect(restore('[⟦S1⟧] [S1] [[S3]] ⟦ s3 ⟧')).toBe('[1234] 1234 9876 9876')
})

test.each([...SECRETS.map(([text = '']) => text), `?token=abc-sk-${'a'.repeat(20)}.x`, 'PIN 1234 is not ⟦S1⟧'])(
  'restores %j whole',
  (text) => {
    const { hide, restore } = placeholders()
    const hidden = hide(text)
    expect(hidden).toMatch(/^[^\0]*⟦S1⟧[^\0]*$/)
    expect(restore(hidden)).toBe(text)
  }
)

// At this length a pattern that reads a run again from each of its starts takes minutes.
test.each([
  'eyJ-',
  '4 ',
  'AB12 ',
  'pwd ',
  '?key=⟦',
  '-----BEGIN PRIVATE KEY-----',
  '1234 is your ',
  '?a_',
  'https://',
  'www.a/reset1a'
])('gets through a long run of %j', (piece) => {
  const text = piece.repeat(300_000 / piece.length)
  expect(redactSecrets(text).length).toBeGreaterThan(0)
})
