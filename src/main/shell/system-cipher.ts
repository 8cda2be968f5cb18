import { safeStorage } from 'electron'
import type { Cipher } from '../storage/secret-store.ts'

/** The only place that knows how the platform encrypts; its synchronous calls end with Electron 45. */
export const systemCipher: Cipher = {
  isAvailable() {
    if (!safeStorage.isEncryptionAvailable()) return false
    // Without a keyring, Linux falls back to a key that everyone knows.
    return process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text'
  },
  encrypt: (text) => safeStorage.encryptString(text),
  decrypt: (bytes) => safeStorage.decryptString(bytes)
}
