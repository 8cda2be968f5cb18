import { join } from 'node:path'
import { app } from 'electron'
import { IPC } from '../bridge/channels.ts'
import type { MailAccount } from '../shared/mail-account.ts'
import { removeLegacyAiKeys } from './ai/legacy-keys.ts'
import { systemCipher } from './shell/system-cipher.ts'
import { registerSystemIpc } from './shell/system-requests.ts'
import type { TrustedIpc } from './shell/trusted-ipc.ts'
import { JsonStore } from './storage/json-store.ts'
import { SecretStore } from './storage/secret-store.ts'

export const userDataPath = (name: string): string => join(app.getPath('userData'), name)

/** Builds each service once, in the order in which they need each other, and registers its requests. */
export function registerServices(ipc: TrustedIpc): void {
  const secrets = new SecretStore(userDataPath('secrets.json'), systemCipher)
  try {
    removeLegacyAiKeys(secrets)
  } catch (error) {
    console.error('[secrets] could not remove keys of earlier versions:', error)
  }

  const accounts = new JsonStore<{ accounts: readonly MailAccount[] }>(userDataPath('accounts.json'), { accounts: [] })
  ipc.handle(IPC.accountsList, () => accounts.get('accounts') as MailAccount[])

  registerSystemIpc(ipc)
}

/** Ends what runs; how long a quit waits for it is the lifecycle's business. */
export async function shutdownCleanup(): Promise<void> {}
