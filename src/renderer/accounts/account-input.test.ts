/*
 * Checks what typed text becomes before it is sent, for new accounts through buildInput and for
 * existing ones through accountEdit. Both tables list only what a row types differently from a
 * common starting point, along with the expected result. The rows cover trimming, fallbacks to the
 * address, app passwords and the fields that must not be sent. A separate test at the end guards
 * the rule on saved passwords and new hosts.
 */
import { expect, test } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { RealProvider } from '../../shared/providers.ts'
import { type AccountDraft, accountDraft, accountEdit } from './account-edit.ts'
import { type AccountFields, buildInput } from './new-account.ts'
import { initialServers, type ServerDraft, toEndpoints } from './server-draft.ts'

const tls = (host: string, port: number) => ({ host, port, secure: true })
/**
 * The blanks around the IMAP host are deliberate: the first row below expects "in.example" without
 * them.
 */
const typedServers: ServerDraft = { ...initialServers('imap'), imapHost: ' in.example ', smtpHost: 'out.example' }

// 0 and 65536 lie just outside the range of valid ports, 1 to 65535.
test.each(['0', '65536', '99.5', '', ' ', 'imap', '-1'])('"%s" is no port', (imapPort) => {
  expect(toEndpoints({ ...typedServers, imapPort })).toBeNull()
})

// The last column holds either the fields expected in the input or the exact message that takes
// its place. In the Gmail rows, four groups of four letters lose their blanks, while a text with a
// digit in it goes out as typed.
test.each<[name: string, provider: RealProvider, fields: Partial<AccountFields>, sent: object | string]>([
  ['the address names the sender', 'imap', {}, { displayName: 'ann', imap: tls('in.example', 993) }],
  ['blanks are no login name', 'imap', { username: ' ' }, { email: 'ann@uni.example' }],
  ['a password keeps its blanks', 'imap', { password: ' abcd efgh ijkl mnop' }, { password: ' abcd efgh ijkl mnop' }],
  ['Google’s groups of letters', 'gmail', { password: 'abcd\u00a0efgh ijkl\tmnoP ' }, { password: 'abcdefghijklmnoP' }],
  ['no app password of Google’s', 'gmail', { password: 'abcd efgh ijkl mno1' }, { password: 'abcd efgh ijkl mno1' }],
  ['no address', 'imap', { email: 'ann@uni' }, 'Enter a valid email address.'],
  ['no password', 'imap', { password: '' }, 'Enter the password or app password.']
])('a new account: %s', (_name, provider, fields, sent) => {
  // The name is blank here, which is why the first row expects "ann", the part of the address
  // before the @.
  const typed = { email: ' ann@uni.example ', name: ' ', password: 'secret', username: '', ...fields }
  const input = buildInput(provider, typed, typedServers)
  // Only the listed fields are compared, so the two checks below are needed to catch fields that
  // should be absent.
  if (typeof sent === 'string') expect(input).toBe(sent)
  else expect(input).toMatchObject(sent)
  expect(input).not.toHaveProperty('username')
  if (provider === 'gmail') expect(input).not.toHaveProperty('imap')
})

const account: MailAccount = {
  id: 'a',
  email: 'ann@uni.example',
  displayName: 'Ann',
  label: 'Uni',
  provider: 'imap',
  username: 'ann7',
  imap: tls('in.example', 993),
  smtp: tls('out.example', 465),
  createdAt: 0
}
const gmail: MailAccount = { ...account, provider: 'gmail' }
/**
 * Still Gmail, but signed in through the browser, so a typed password has to be ignored.
 */
const signedInElsewhere: MailAccount = { ...gmail, authType: 'oauth2', mailTransport: 'gmail-api' }
const servers = (patch: Partial<ServerDraft>) => ({ servers: { ...accountDraft(account).servers, ...patch } })

// A null in the fourth column stands for an unchanged edit, and the last column is the expected
// signInChanged. Changing the SMTP port from 465 to 587 keeps the host, so only the SMTP endpoint
// is sent and no password is asked for.
test.each<[name: string, account: MailAccount, typed: Partial<AccountDraft>, sent: object | null, checked: boolean]>([
  ['nothing', account, { displayName: ' Ann ' }, null, false],
  ['an empty name goes back to the default', account, { label: '' }, { label: '' }, false],
  ['an empty login name is the address', account, { username: ' ' }, { username: account.email }, true],
  ['a port alone needs no password', account, servers({ smtpPort: '587' }), { smtp: tls('out.example', 587) }, true],
  [
    'a new host takes a password along',
    account,
    { ...servers({ imapHost: 'new.example' }), password: ' x ' },
    { password: ' x ', imap: tls('new.example', 993) },
    true
  ],
  ['Gmail’s servers are never sent', gmail, { ...servers({ imapHost: 'x' }), username: 'x' }, null, false],
  ['Google’s groups of letters', gmail, { password: 'abcd efgh ijkl mnop' }, { password: 'abcdefghijklmnop' }, true],
  ['a browser sign-in has no password', signedInElsewhere, { password: 'x', label: 'Me' }, { label: 'Me' }, false]
])('an edited account sends what differs: %s', (_name, edited, typed, sent, signInChanged) => {
  const edit = accountEdit(edited, { ...accountDraft(edited), ...typed })
  // The whole edit is compared, so a field sent without need fails the row as well.
  expect(edit).toEqual(
    sent ? { type: 'update', input: { accountId: 'a', ...sent }, signInChanged } : { type: 'unchanged' }
  )
})

test('a saved password never goes to a new host', () => {
  // Only the SMTP host differs and the draft's password is empty, so one new host is enough to
  // require it.
  const draft = { ...accountDraft(account), ...servers({ smtpHost: 'elsewhere.example' }) }
  expect(accountEdit(account, draft)).toEqual({ type: 'invalid', message: 'Enter the password for the new server.' })
})
