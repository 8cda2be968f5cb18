/*
 * Holds strings under readable keys in one JSON file, each value as the base64 text of its
 * encrypted bytes. A change reads the whole object, alters one entry and writes it all back
 * through the JsonFile, so a failed write leaves the old entries. Only storing needs working
 * encryption; reading and deleting go on without it.
 */
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { JsonFile } from './json-file.ts'

/** The operating system's encryption for this application and user. */
export interface Cipher {
  /** False also where the system offers only something no better than plain text. */
  isAvailable(): boolean
  encrypt(text: string): Buffer
  decrypt(bytes: Buffer): string
}

export const NO_LINUX_KEYRING_MESSAGE =
  'No system keyring was found, so Pelliwick can’t store passwords securely and won’t keep them in plain text. ' +
  'Install and unlock a Secret Service keyring such as GNOME Keyring or KWallet, then restart Pelliwick. ' +
  'If one is installed, start Pelliwick with --password-store=gnome-libsecret (or kwallet5 or kwallet6).'

const NO_ENCRYPTION_MESSAGE = 'Secure storage is not available on this system; refusing to store secrets in plain text.'

/** Passwords, tokens and keys, kept only in a form that the operating system encrypted. */
export class SecretStore {
  private readonly file: JsonFile
  private readonly cipher: Cipher
  private readonly platform: NodeJS.Platform

  constructor(path: string, cipher: Cipher, platform: NodeJS.Platform = process.platform) {
    this.file = new JsonFile(path)
    this.cipher = cipher
    this.platform = platform
  }

  isEncryptionAvailable(): boolean {
    return this.cipher.isAvailable()
  }

  assertEncryptionAvailable(): void {
    if (this.isEncryptionAvailable()) return
    throw new UserFacingError(this.platform === 'linux' ? NO_LINUX_KEYRING_MESSAGE : NO_ENCRYPTION_MESSAGE)
  }

  /**
   * A missing, empty, non-text or undecryptable entry answers null, and the caller can't tell
   * which it was. An entry that fails to decrypt stays in the file.
   */
  get(key: string): string | null {
    const entry = this.file.read()[key]
    if (typeof entry !== 'string' || entry === '') return null
    try {
      return this.cipher.decrypt(Buffer.from(entry, 'base64'))
    } catch (error) {
      console.error(`[secrets] failed to decrypt "${key}":`, error)
      return null
    }
  }

  set(key: string, value: string): void {
    this.assertEncryptionAvailable()
    // JSON can't hold raw bytes, hence base64.
    this.file.write({ ...this.file.read(), [key]: this.cipher.encrypt(value).toString('base64') })
  }

  delete(key: string): void {
    const { [key]: removed, ...rest } = this.file.read()
    // An unknown key causes no write, so the file isn't touched.
    if (removed !== undefined) this.file.write(rest)
  }
}
