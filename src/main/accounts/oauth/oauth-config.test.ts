/*
 * Checks how a client registration is chosen among the stored settings, the environment and the
 * built-in ones, and what the settings list shows of the outcome. Each test writes to a real
 * SecretStore in its own temporary folder, with a cipher that merely turns text into bytes and
 * back. The environment and the built-in clients are handed to the constructor, so the variables
 * of the machine running the tests don't count.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { SecretStore } from '../../storage/secret-store.ts'
import type { BuiltInClients } from './built-in-clients.ts'
import { OAuthConfig } from './oauth-config.ts'

let folder: string
let secrets: SecretStore
/**
 * The store's isAvailable reads this variable on each call, so a test can take encryption away
 * halfway through; beforeEach turns it on again.
 */
let encrypts = true
beforeEach(() => {
  encrypts = true
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-oauth-'))
  secrets = new SecretStore(join(folder, 'secrets.json'), {
    isAvailable: () => encrypts,
    encrypt: (text) => Buffer.from(text),
    decrypt: (bytes) => bytes.toString()
  })
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const builtIn: BuiltInClients = {
  gmail: { clientId: 'own-google', clientSecret: 'own-secret', tenant: 'common' },
  outlook: { clientId: 'own-microsoft', tenant: 'common' }
}
const none: BuiltInClients = { gmail: null, outlook: null }

// An undefined source means that resolve() gave null. In the second row ' other ' is trimmed to
// 'other', which isn't 'own-google', so the built-in secret stays out; the third row names the
// same id and keeps it. The tenant 'a/b' fails the schema, and the result is null instead of a
// fall back to the built-in client.
test.each([
  ['gmail', {}, builtIn, 'application', 'own-google', 'own-secret', 'common'],
  ['gmail', { GOOGLE_OAUTH_CLIENT_ID: ' other ' }, builtIn, 'environment', 'other', undefined, 'common'],
  ['gmail', { GOOGLE_OAUTH_CLIENT_ID: 'own-google' }, builtIn, 'environment', 'own-google', 'own-secret', 'common'],
  ['gmail', { GOOGLE_OAUTH_CLIENT_SECRET: 's' }, builtIn, 'environment', 'own-google', 's', 'common'],
  ['gmail', { GOOGLE_OAUTH_CLIENT_ID: ' ' }, none, undefined, undefined, undefined, undefined],
  ['gmail', { GOOGLE_OAUTH_CLIENT_SECRET: 's' }, none, undefined, undefined, undefined, undefined],
  ['outlook', { MICROSOFT_OAUTH_TENANT: 'uni.edu' }, builtIn, 'environment', 'own-microsoft', undefined, 'uni.edu'],
  ['outlook', { MICROSOFT_OAUTH_TENANT: 'a/b' }, builtIn, undefined, undefined, undefined, undefined],
  ['outlook', { MICROSOFT_OAUTH_CLIENT_ID: 'm' }, none, 'environment', 'm', undefined, 'common']
] as const)('%s with %j', (provider, environment, clients, source, clientId, clientSecret, tenant) => {
  const resolved = new OAuthConfig(secrets, environment, clients).resolve(provider)
  expect([resolved?.source, resolved?.config.clientId]).toEqual([source, clientId])
  expect([resolved?.config.clientSecret, resolved?.config.tenant]).toEqual([clientSecret, tenant])
})

test('the built-in registration is used but never shown', () => {
  const shown = { clientId: '', hasClientSecret: false, tenant: 'common' }
  expect(new OAuthConfig(secrets, {}, builtIn).list()).toEqual([
    { provider: 'gmail', ...shown, configured: true, source: 'application' },
    { provider: 'outlook', ...shown, configured: true, source: 'application' }
  ])
  expect(new OAuthConfig(secrets, {}, none).list()[0]).toEqual({
    provider: 'gmail',
    ...shown,
    configured: false,
    source: 'none'
  })
})

// The saves build on each other: each one starts from what the one before left in the store, so
// their order matters.
test('the user’s own registration wins, keeps its secret until told otherwise, and can be removed', () => {
  const config = new OAuthConfig(secrets, { GOOGLE_OAUTH_CLIENT_ID: 'env' }, builtIn)
  const save = (input: object) => config.set({ provider: 'gmail', clientId: 'mine', ...input })
  expect(save({ clientSecret: 's' })[0]).toMatchObject({ clientId: 'mine', hasClientSecret: true, source: 'settings' })
  expect(save({})[0]).toMatchObject({ hasClientSecret: true })
  // The stored secret belongs to 'mine'. Under the id 'another' secretOf() finds no match, and the
  // secret is dropped.
  expect(save({ clientId: 'another' })[0]).toMatchObject({ clientId: 'another', hasClientSecret: false })
  save({ clientSecret: 's' })
  // Null removes the secret, while leaving the field out keeps it.
  expect(save({ clientSecret: null })[0]).toMatchObject({ hasClientSecret: false })
  expect(save({ clientId: '' })[0]).toMatchObject({ clientId: 'env', source: 'environment' })

  config.set({ provider: 'outlook', clientId: 'mine', clientSecret: 's', tenant: 'uni.edu' })
  expect(config.get('outlook')).toEqual({ clientId: 'mine', tenant: 'uni.edu' })
  // Text that breaks off makes JSON.parse throw; readStored() turns that into null, and the
  // built-in client takes over.
  secrets.set('oauth:outlook:config', '{"clientId":')
  expect(config.resolve('outlook')?.source).toBe('application')
})

test('what can’t be saved says so, and shows no cause', () => {
  const config = new OAuthConfig(secrets, {}, builtIn)
  expect(() => config.set({ provider: 'gmail', clientId: 'a b', tenant: 'a/b' })).toThrow(
    'Check the authorization settings: clientId: Client ID must not contain spaces; tenant: Enter a tenant ID or domain'
  )
  encrypts = false
  expect(() => config.set({ provider: 'gmail', clientId: 'mine' })).toThrow(
    'Authorization settings could not be saved securely on this computer.'
  )
})
