/*
 * Runs the main process's mail services inside a test and makes accounts for them on a test
 * server. Starting collects the request handlers in a map by channel; each request looks its
 * handler up there and hands over copies of the arguments. Settings and secrets live in a
 * temporary folder, which is removed once the services have shut down.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { RequestChannel, Requests } from '../../src/bridge/channels.ts'
import { registerMailIpc } from '../../src/main/mail/mail-requests.ts'
import {
  createMailServices,
  type MailServices,
  type MailServicesOptions,
  shutdownMailServices
} from '../../src/main/mail/mail-services.ts'
import type { RequestSender } from '../../src/main/shell/trusted-ipc.ts'
import { JsonStore } from '../../src/main/storage/json-store.ts'
import { type Cipher, SecretStore } from '../../src/main/storage/secret-store.ts'
import type { MailAccount } from '../../src/shared/mail-account.ts'
import type { Dovecot } from './dovecot.ts'

export interface MailBackEnd {
  readonly services: MailServices
  readonly secrets: SecretStore
  /** Sends a request as the page does; what comes back went through the same copying. */
  request<Channel extends RequestChannel>(
    channel: Channel,
    ...args: Parameters<Requests[Channel]>
  ): Promise<ReturnType<Requests[Channel]>>
  stop(): Promise<void>
}

/**
 * Spreading splits the text by code point, so surrogate pairs survive: "ab1" is stored as "1ba"
 * and read back as "ab1".
 */
export const reversing: Cipher = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from([...text].reverse().join('')),
  decrypt: (bytes) => [...bytes.toString()].reverse().join('')
}

/** The main process's mail services behind their request handlers, with settings of their own. */
export function startMailBackEnd(others: Partial<MailServicesOptions> = {}): MailBackEnd {
  const folder = mkdtempSync(join(tmpdir(), 'pelliwick-mail-'))
  const secrets = new SecretStore(join(folder, 'secrets.json'), reversing, 'linux')
  // Options in others come last and win, but the secrets handed back stay the store made above.
  const services = createMailServices({
    store: new JsonStore(join(folder, 'accounts.json'), { accounts: [] }),
    secrets,
    sentCopies: { folder: join(folder, 'sent-copies'), onRefused() {} },
    ...others
  })
  const handlers = new Map<string, (event: RequestSender, ...args: unknown[]) => unknown>()
  registerMailIpc({ handle: (channel, handler) => void handlers.set(channel, handler as never) }, services)
  const page = {} as RequestSender
  return {
    services,
    secrets,
    async request(channel, ...args) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`Nothing answers ${channel}.`)
      // Neither side can change the other's objects, and a value that cannot be cloned, such as a
      // function, fails the request.
      return structuredClone(await handler(page, ...structuredClone(args))) as never
    },
    async stop() {
      await shutdownMailServices(services)
      rmSync(folder, { recursive: true, force: true })
    }
  }
}

let mailboxes = 0

/** An account on a test server; any user name is a mailbox that is empty at first. */
export function testAccount(dovecot: Dovecot, changes: Partial<MailAccount> = {}): MailAccount {
  mailboxes++
  // The count tells accounts of one process apart, process id and time those of several: the third
  // call in process 4711 gives "user3.4711." plus the time in base 36.
  const username = `user${mailboxes}.${process.pid}.${Date.now().toString(36)}`
  return {
    id: username,
    email: `${username}@mail.test`,
    displayName: 'Robin Doe',
    provider: 'imap',
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: dovecot.host, port: 1, secure: false },
    username,
    createdAt: Date.now(),
    ...changes
  }
}
