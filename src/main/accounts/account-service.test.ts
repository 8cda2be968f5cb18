/*
 * Tests the account service on real files in a temporary folder, with a cipher that doesn't
 * encrypt and a mocked sign-in check. Many tests use that mock to change something while a check
 * is still running, by calling the service again from inside it. Others make the accounts file
 * refuse writes, then look at what is left among the secrets. Clock and ids are fixed, so whole
 * records can be compared.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import { PROVIDER_PRESETS } from '../../shared/providers.ts'
import { JsonStore } from '../storage/json-store.ts'
import { type Cipher, SecretStore } from '../storage/secret-store.ts'
import { AccountService, type AccountsStore, type VerifySignIn } from './account-service.ts'
import type { OAuthGrant } from './credentials.ts'

const plain: Cipher = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from(text),
  decrypt: (bytes) => bytes.toString()
}

let folder: string
let store: AccountsStore
let secrets: SecretStore
let accounts: AccountService
const verify = vi.fn<VerifySignIn>()

/**
 * Reads the file itself and not the service's list, to prove what reached the disk.
 */
const stored = () => JSON.parse(readFileSync(join(folder, 'accounts.json'), 'utf8')).accounts as MailAccount[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-accounts-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  store = new JsonStore(join(folder, 'accounts.json'), { accounts: [] })
  secrets = new SecretStore(join(folder, 'secrets.json'), plain, 'linux')
  let ids = 0
  accounts = new AccountService(store, secrets, {
    now: () => 1000,
    // Counts up with every account that is prepared, even one that is never stored.
    newId: () => `id${++ids}`,
    getOAuthAccessToken: async (id) => `token of ${id}`
  })
  // The reset also drops one-time behaviour that a test left unused; after it, every sign-in
  // succeeds.
  verify.mockReset().mockResolvedValue()
})

const servers = {
  imap: { host: 'imap.mail.test', port: 993, secure: true },
  smtp: { host: 'smtp.mail.test', port: 587, secure: false }
}
/**
 * The blanks in the password and the capitals in the address are there to show what is kept as
 * typed.
 */
const input = { email: 'Ann.Lee@mail.test', password: ' pass word ', provider: 'imap', ...servers }
const grant: OAuthGrant = {
  provider: 'gmail',
  email: 'ann@gmail.com',
  displayName: 'Ann Lee',
  tokens: { accessToken: 'fresh' }
}
const gmail = { email: 'Ann@gmail.com', password: 'app', provider: 'gmail' }

/** From now on the accounts file can't be written. */
function failWrites() {
  // Secrets can still be written, so a save gets half way and has to be undone.
  vi.spyOn(store, 'set').mockImplementation(() => {
    throw new Error('disk full')
  })
}

test('an account is kept with its servers, and its password as typed', async () => {
  const account = await accounts.add(input, verify)
  expect(account).toEqual({
    id: 'id1',
    email: 'Ann.Lee@mail.test',
    displayName: 'Ann.Lee',
    provider: 'imap',
    ...servers,
    username: 'Ann.Lee@mail.test',
    createdAt: 1000
  })
  expect(verify).toHaveBeenCalledWith(account, ' pass word ')
  expect(stored()).toEqual([account])
  expect(await accounts.getCredentials('id1')).toBe(' pass word ')
})

// iCloud keeps the SMTP server it was given and fills in IMAP from its preset. Gmail drops both
// given servers in favour of its own.
test.each([
  ['icloud', { smtp: servers.smtp }, { imap: PROVIDER_PRESETS.icloud.imap, smtp: servers.smtp }],
  ['gmail', servers, { imap: PROVIDER_PRESETS.gmail.imap, smtp: PROVIDER_PRESETS.gmail.smtp }]
])('%s takes the servers it may take', async (provider, given, expected) => {
  expect(await accounts.add({ email: 'a@mail.test', password: 'x', provider, ...given }, verify)).toMatchObject(
    expected
  )
})

test.each([
  [{ email: 'a@mail.test', password: 'x', provider: 'imap' }, 'imap: Enter the IMAP and SMTP server settings'],
  [{}, 'email: Enter an email address; password: Enter the password; provider: Choose a supported mail provider'],
  [undefined, 'Check the account details: Enter the account details'],
  [
    { ...input, email: 'x', displayName: 'a\nb', imap: { host: 'a b', port: 0, secure: true } },
    'Check the account details: email: Enter a valid email address; displayName: The sender name must be a single ' +
      'line; imap.host: Enter a valid server host name'
  ]
])('%j is refused', async (details, message) => {
  await expect(accounts.add(details, verify)).rejects.toThrow(message)
  expect(verify).not.toHaveBeenCalled()
})

test('an address is added once, however it is written and whatever happens during the check', async () => {
  const duplicate = 'ann.lee@MAIL.test is already added. Edit it in Settings → Account instead.'
  // The inner call runs while the outer one awaits its check, and finds the default mock since the
  // one-time behaviour is used up. The outer call passed its first duplicate check, so only the
  // second can stop it.
  verify.mockImplementationOnce(async () => {
    await accounts.add({ ...input, email: ' ann.lee@MAIL.test ' }, verify)
  })
  await expect(accounts.add(input, verify)).rejects.toThrow('Ann.Lee@mail.test is already added.')
  await expect(accounts.add({ ...input, email: 'ann.lee@MAIL.test' }, verify)).rejects.toThrow(duplicate)
  expect(stored().length).toBe(1)
})

test('a refused sign-in or a full disk leaves no account and no password behind', async () => {
  // The two failures strike at different points. A refused sign-in comes before anything is
  // stored; the full disk comes after the password was written, which must then be deleted,
  // leaving "{}".
  verify.mockRejectedValueOnce(new Error('Login failed'))
  await expect(accounts.add(input, verify)).rejects.toThrow('Login failed')
  failWrites()
  await expect(accounts.add(input, verify)).rejects.toThrow(
    'The account settings could not be saved. Check that the app can write to its data folder.'
  )
  expect(accounts.list()).toEqual([])
  expect(readFileSync(join(folder, 'secrets.json'), 'utf8')).toBe('{}')
})

test('names change without asking the server, and an empty text goes back to the default', async () => {
  await accounts.add(input, verify)
  // Forgets the check made while adding, so that the later assertion counts only the renames.
  verify.mockClear()
  const change = async (changes: object) => (await accounts.update({ accountId: 'id1', ...changes }, verify)).account
  expect(await change({ displayName: 'Ann', label: ' Work ' })).toMatchObject({ displayName: 'Ann', label: 'Work' })
  expect(await change({ displayName: '', label: '' })).not.toHaveProperty('label')
  expect(stored()[0]?.displayName).toBe('Ann.Lee')
  expect(verify).not.toHaveBeenCalled()
  // A user name is part of the sign-in, so this change does ask the server, with the saved
  // password since none was given.
  expect(await change({ username: 'ann' })).toMatchObject({ username: 'ann' })
  expect(await change({ username: '' })).toMatchObject({ username: 'Ann.Lee@mail.test' })
  expect(verify).toHaveBeenLastCalledWith(expect.anything(), ' pass word ')
})

// Only the host decides: 993 to 1993 on the same host goes ahead with the saved password.
test('a new server needs the password again, a new port doesn’t', async () => {
  await accounts.add(input, verify)
  const change = (host: string, port: number) =>
    accounts.update({ accountId: 'id1', imap: { host, port, secure: true } }, verify)
  await expect(change('other.test', 993)).rejects.toThrow('Enter the password for the new server.')
  expect(await change('imap.mail.test', 1993)).toMatchObject({ signInChanged: true })
  // With the secret gone, even a change of port fails, because there is no password left to check
  // it with.
  secrets.delete('account:id1:password')
  await expect(change('imap.mail.test', 993)).rejects.toThrow(
    'The saved password for Ann.Lee@mail.test is missing. Enter it again in Settings → Account.'
  )
})

test('a keyring that has gone is named, and the password isn’t called missing', async () => {
  await accounts.add(input, verify)
  const refuse = () => {
    throw new Error('Decryption is not available.')
  }
  // Opens the same secrets file with a cipher that can't decrypt. The password is still in the
  // file, so asking for it again would be the wrong advice.
  const gone: Cipher = { isAvailable: () => false, encrypt: refuse, decrypt: refuse }
  const restarted = new AccountService(store, new SecretStore(join(folder, 'secrets.json'), gone, 'linux'), {})
  await expect(restarted.getCredentials('id1')).rejects.toThrow('No system keyring was found')
})

// Three things happen during a check: a new label is merged into the result, a new password makes
// the edit fail, and a removal makes it fail without storing the password it brought.
test('what changes during the check of an edit is not lost', async () => {
  await accounts.add(input, verify)
  const edit = { accountId: 'id1', username: 'ann' }
  verify.mockImplementationOnce(async () => {
    await accounts.update({ accountId: 'id1', label: 'Work' }, verify)
  })
  expect((await accounts.update(edit, verify)).account).toMatchObject({ label: 'Work', username: 'ann' })

  verify.mockImplementationOnce(async () => {
    await accounts.update({ accountId: 'id1', password: 'newer' }, verify)
  })
  await expect(accounts.update({ ...edit, password: 'new' }, verify)).rejects.toThrow(
    'The account changed while its new settings were checked. Try again.'
  )
  verify.mockImplementationOnce(async () => accounts.remove('id1'))
  await expect(accounts.update({ ...edit, password: 'new' }, verify)).rejects.toThrow(
    'This account no longer exists. It may have been removed.'
  )
  expect(secrets.get('account:id1:password')).toBeNull()
})

// The new password is written before the record, so the failed write has to put the old one back.
test('when an edit can’t be written, the old password stays in force', async () => {
  await accounts.add(input, verify)
  failWrites()
  await expect(accounts.update({ accountId: 'id1', password: 'new' }, verify)).rejects.toThrow('could not be saved')
  expect(accounts.getPassword('id1')).toBe(' pass word ')
})

test('a Gmail account moves from its app password to OAuth and stays the same account', async () => {
  const before = await accounts.add(gmail, verify)
  // An empty user name still counts as a change to the server settings, which Gmail doesn't allow.
  await expect(accounts.update({ accountId: 'id1', username: '' }, verify)).rejects.toThrow(
    'Gmail uses fixed server settings; reconnect it using its sign-in options.'
  )
  // Without an account id the grant is meant for a new account, and the address is taken although
  // its capitals differ.
  await expect(accounts.addOAuth(grant, verify)).rejects.toThrow(
    'ann@gmail.com is already added. Reconnect it in Settings → Account.'
  )
  // The rename made during the check must survive, although the candidate record was built before
  // it.
  verify.mockImplementationOnce(async () => {
    await accounts.update({ accountId: 'id1', displayName: 'Annie' }, verify)
  })
  const after = await accounts.addOAuth(grant, verify, 'id1')
  // Id, creation time and the address as first written stay; the user name is taken from the
  // grant.
  expect(after).toEqual({
    ...before,
    displayName: 'Annie',
    username: 'ann@gmail.com',
    authType: 'oauth2',
    mailTransport: 'gmail-api'
  })
  expect(stored()).toEqual([after])
  expect(secrets.get('account:id1:password')).toBeNull()
  expect(secrets.get('account:id1:oauth')).toBe('{"accessToken":"fresh"}')
  // The token comes from the `getOAuthAccessToken` option, not straight from the stored grant
  // "fresh".
  expect(await accounts.getCredentials('id1')).toMatchObject({ accessToken: 'token of id1' })
  await expect(accounts.update({ accountId: 'id1', password: 'x' }, verify)).rejects.toThrow(
    'This account signs in through your browser.'
  )
  await expect(accounts.addOAuth({ ...grant, email: 'bob@gmail.com' }, verify, 'id1')).rejects.toThrow(
    'Sign in with the same provider and email address to reconnect this account.'
  )
})

test('a sign-in that is cancelled during its check, or can’t be written, changes nothing', async () => {
  const cancel = new AbortController()
  // The server that is asked never answers.
  verify.mockImplementationOnce(() => {
    // Aborts a turn later, when the service is already listening for it. An abort fired before
    // that would go unheard and leave the call hanging.
    setImmediate(() => cancel.abort())
    return new Promise(() => {})
  })
  await expect(accounts.addOAuth(grant, verify, undefined, cancel.signal)).rejects.toThrow('Sign-in was cancelled.')
  const account = await accounts.addOAuth(grant, verify)
  failWrites()
  // Uses `account.id` because the cancelled attempt has already taken "id1".
  const again = accounts.addOAuth({ ...grant, tokens: { accessToken: 'newer' } }, verify, account.id)
  await expect(again).rejects.toThrow('The account settings could not be saved. Check the app data folder.')
  expect(secrets.get(`account:${account.id}:oauth`)).toBe('{"accessToken":"fresh"}')
})

test('an entry that makes no sense is left out', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const account = await accounts.add(input, verify)
  // Port 0 is below the allowed minimum, so the whole entry fails. The healthy one beside it
  // stays, and merely loses its unknown field `extra`.
  const broken = { ...account, id: 'x', imap: { ...account.imap, port: 0 } }
  writeFileSync(join(folder, 'accounts.json'), JSON.stringify({ accounts: [broken, { ...account, extra: 1 }] }))
  const reopened = new AccountService(new JsonStore(join(folder, 'accounts.json'), {}), secrets)
  expect(reopened.list()).toEqual([account])
  expect(console.warn).toHaveBeenCalledWith('[accounts] ignoring invalid account entry #0')
})

// The cut-off JSON must raise an error; once the file can be parsed, the same service reports the
// empty list it holds.
test('a list that can’t be read doesn’t pass for an empty one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const file = join(folder, 'accounts.json')
  writeFileSync(file, '{"accounts": [')
  const reopened = new AccountService(new JsonStore(file, { accounts: [] }), secrets)
  expect(() => reopened.listForPage()).toThrow('The account settings could not be read.')
  writeFileSync(file, '{"accounts": []}')
  expect(reopened.listForPage()).toEqual([])
})
