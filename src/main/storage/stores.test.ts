/*
 * Runs the settings store and the secret store against real files in a fresh temporary folder, and
 * checks both what the stores answer and what lies on the disk. Damage is made by writing broken
 * text over the file, failure by blocking the temporary file's place. A second store on the same
 * path plays the next start of the program, as contents read once stay in memory.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { JsonStore } from './json-store.ts'
import { type Cipher, NO_LINUX_KEYRING_MESSAGE, SecretStore } from './secret-store.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-stores-'))
  // The folder `sub` doesn't exist yet: the first write has to create it.
  file = join(folder, 'sub', 'settings.json')
  // Keeps expected complaints out of the output and records them, so that tests can ask for them.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

const put = (text: string) => {
  mkdirSync(join(folder, 'sub'), { recursive: true })
  writeFileSync(file, text)
}
/**
 * Goes to the disk, past the store and what it has in memory.
 */
const read = () => JSON.parse(readFileSync(file, 'utf8'))

interface Settings {
  readonly enabled: boolean
  readonly port: number
}

test('a file is written at the first change only, for its owner only, and leaves only its copy beside it', () => {
  const store = new JsonStore<Settings>(file, { enabled: false })
  expect(store.get('enabled')).toBe(false)
  expect(existsSync(file)).toBe(false)
  store.set('port', 5)
  expect(read()).toEqual({ enabled: false, port: 5 })
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(folder, 'sub'))).toEqual(['settings.json', 'settings.json.copy'])
  expect(statSync(`${file}.copy`).mode & 0o777).toBe(0o600)
})

test.each(['[1]', 'null', '7'])('%s counts as an empty file, without a word', (text) => {
  put(text)
  expect(new JsonStore<Settings>(file, { port: 1 }).get('port')).toBe(1)
  expect(console.error).not.toHaveBeenCalled()
})

/** A folder in the temporary file's place can't be written to. */
const blockWrites = () => {
  mkdirSync(`${file}.tmp`)
  writeFileSync(join(`${file}.tmp`, 'x'), '')
}

test('a failed write changes neither the file nor what the store answers', () => {
  const store = new JsonStore<Settings>(file, { port: 1 })
  store.set('port', 2)
  blockWrites()
  // The temporary file can't be made, so the error comes before the renaming and before memory
  // changes: port stays 2.
  expect(() => store.assign({ port: 3, enabled: true })).toThrow()
  expect(store.get('port')).toBe(2)
  expect(store.get('enabled')).toBeUndefined()
  expect(read()).toEqual({ port: 2 })
})

test('a file that could not be read is read as soon as it can be, and its contents live on', () => {
  // Cut-off JSON with no copy beside it: nothing can be restored, so the store answers its default
  // of 1.
  put('{"port": 7')
  const store = new JsonStore<Settings>(file, { port: 1 })
  expect(store.get('port')).toBe(1)
  // Mended behind the store's back. Unreadable contents are not remembered, so the next `get`
  // reads the file again and finds 7.
  put('{"port": 7}')
  expect(store.get('port')).toBe(7)
  store.set('enabled', true)
  expect(read()).toEqual({ port: 7, enabled: true })
})

test('a write never replaces a file that could not be read', () => {
  put('{"port": 7')
  // The first name for a file moved aside is taken, which makes the damaged one `.unreadable-2`.
  writeFileSync(`${file}.unreadable`, 'an older one')
  const store = new JsonStore<Settings>(file, {})
  store.set('enabled', true)
  expect(readFileSync(`${file}.unreadable-2`, 'utf8')).toBe('{"port": 7')
  expect(read()).toEqual({ enabled: true })
  expect(console.error).toHaveBeenCalledWith(`[store] ignoring unreadable ${file}:`, expect.anything())
})

test('an unreadable file stays in its place until its successor is there', () => {
  put('{"port": 7')
  // The old file is moved aside only after the new one is complete, and here it never gets that
  // far.
  blockWrites()
  expect(() => new JsonStore<Settings>(file, {}).set('enabled', true)).toThrow()
  expect(readFileSync(file, 'utf8')).toBe('{"port": 7')
})

test('a damaged file is moved aside and its copy goes on, without what was removed', () => {
  const secrets = new SecretStore(file, reversing, 'linux')
  secrets.set('kept', 'one')
  secrets.set('removed', 'two')
  // Deleting rewrites the copy as well, or the restoring below would bring this password back.
  secrets.delete('removed')
  put('{"kept": "')
  const restored = new SecretStore(file, reversing, 'linux')
  expect([restored.get('kept'), restored.get('removed')]).toEqual(['one', null])
  expect(Object.keys(read())).toEqual(['kept'])
  expect(readFileSync(`${file}.unreadable`, 'utf8')).toBe('{"kept": "')
})

test('a file from before there were copies gets one when it is read', () => {
  put('{"port": 7}')
  // Building the store is enough: the constructor reads the file and writes the missing copy.
  new JsonStore<Settings>(file, {})
  // Empty text is no valid JSON, so the file counts as damaged and the copy with port 7 takes
  // over.
  put('')
  expect(new JsonStore<Settings>(file, {}).get('port')).toBe(7)
})

/**
 * Turns text around instead of encrypting it, which is enough to tell stored from plain text. A
 * single byte fails to decrypt, so tests that read a secret back use longer ones. Tests above may
 * use it because they run only after the whole module has been evaluated.
 */
const reversing: Cipher = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from([...text].reverse().join('')),
  decrypt(bytes) {
    if (bytes.length === 1) throw new Error('damaged')
    return [...bytes.toString()].reverse().join('')
  }
}

test('secrets are kept encrypted, and a damaged one reads as missing', () => {
  const secrets = new SecretStore(file, reversing, 'linux')
  secrets.set('a', ' pass word ')
  expect(readFileSync(file, 'utf8')).not.toContain('pass word')
  expect(new SecretStore(file, reversing, 'linux').get('a')).toBe(' pass word ')
  expect(secrets.get('b')).toBeNull()

  // Decodes to one byte, the case that the cipher above refuses.
  put(JSON.stringify({ bad: Buffer.from('x').toString('base64') }))
  expect(new SecretStore(file, reversing, 'linux').get('bad')).toBeNull()
  expect(console.error).toHaveBeenCalledWith('[secrets] failed to decrypt "bad":', expect.anything())
})

test('without real encryption nothing is written, but what is there can be read and deleted', () => {
  new SecretStore(file, reversing, 'linux').set('a', 'x y')
  const none = new SecretStore(file, { ...reversing, isAvailable: () => false }, 'linux')
  expect(() => none.set('b', 'z')).toThrow(NO_LINUX_KEYRING_MESSAGE)
  expect(none.get('a')).toBe('x y')
  const before = statSync(file).mtimeMs
  chmodSync(folder, 0o755)
  // There is no `b`, so the file must keep its modification time.
  none.delete('b')
  expect(statSync(file).mtimeMs).toBe(before)
  none.delete('a')
  expect(read()).toEqual({})
})
