import { execFileSync, spawnSync } from 'node:child_process'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { SafeStorage } from 'electron'

const ATTRIBUTES = ['application', 'pelliwick-host']
const ALGORITHM = 'aes-256-gcm'
const NONCE_BYTES = 12
const TAG_BYTES = 16

/**
 * Encrypts with a key that the desktop's Secret Service keeps, read and stored with `secret-tool`. Where
 * there is none, encryption is unavailable and the application says so.
 */
export const safeStorage: Pick<
  SafeStorage,
  'isEncryptionAvailable' | 'encryptString' | 'decryptString' | 'getSelectedStorageBackend'
> = {
  isEncryptionAvailable: () => key() !== null,
  getSelectedStorageBackend: () => (key() ? 'gnome_libsecret' : 'basic_text'),
  encryptString(text) {
    const nonce = randomBytes(NONCE_BYTES)
    const cipher = createCipheriv(ALGORITHM, requireKey(), nonce)
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), body])
  },
  decryptString(bytes) {
    const decipher = createDecipheriv(ALGORITHM, requireKey(), bytes.subarray(0, NONCE_BYTES))
    decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
    return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()]).toString('utf8')
  }
}

/** The application's own sentence blames the desktop's keyring, where it is only the host's way to it that is missing. */
export function warnWithoutSecretTool(): void {
  const installed = !spawnSync('secret-tool', { stdio: 'ignore' }).error
  if (installed || safeStorage.isEncryptionAvailable()) return
  console.warn(
    process.platform === 'linux'
      ? 'To add an account in this window, install secret-tool and start again (on Debian or Ubuntu: sudo apt-get install libsecret-tools).'
      : 'On this system the Chromium window has no safe place for passwords, so it can’t add an account.'
  )
}

let found: Buffer | null | undefined

/** Asked once: the application's state must not change while it runs. */
function key(): Buffer | null {
  found ??= lookUp() ?? store()
  return found
}

function requireKey(): Buffer {
  const present = key()
  if (!present) throw new Error('Encryption is not available.')
  return present
}

function lookUp(): Buffer | null {
  try {
    const text = execFileSync('secret-tool', ['lookup', ...ATTRIBUTES], { stdio: ['ignore', 'pipe', 'ignore'] })
    const bytes = Buffer.from(text.toString(), 'base64')
    return bytes.length === 32 ? bytes : null
  } catch {
    return null
  }
}

function store(): Buffer | null {
  const fresh = randomBytes(32)
  try {
    execFileSync('secret-tool', ['store', '--label=Pelliwick', ...ATTRIBUTES], {
      input: fresh.toString('base64'),
      stdio: ['pipe', 'ignore', 'ignore']
    })
    return fresh
  } catch {
    return null
  }
}
