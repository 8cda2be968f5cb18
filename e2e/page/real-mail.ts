import { inject } from 'vitest'
import { createWire } from '../../host/wire.ts'
import { type Bridge, createBridge } from '../../src/bridge/bridge.ts'
import type { RequestChannel } from '../../src/bridge/channels.ts'
import { createDemoBridge } from '../../src/renderer/demo/demo-bridge.ts'
import { useApp } from '../../src/renderer/state/app.ts'
import type { LabelChange } from '../../src/shared/gmail-labels.ts'
import type { MailAccount } from '../../src/shared/mail-account.ts'
import type { PageRequest, ServerWishes } from '../servers/page-back-end.ts'

const wire = createWire({
  encode: (bytes) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')),
  decode: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
})

const heldAnswers = new Map<string, () => Promise<void>>()

async function ask(channel: string, ...args: readonly unknown[]): Promise<unknown> {
  const body = wire.encode({ channel, args } satisfies PageRequest)
  const response = await fetch(inject('pageBackEnd').url, { method: 'POST', body })
  const text = await response.text()
  await heldAnswers.get(channel)?.()
  const answer = wire.decode(text) as { readonly value?: unknown; readonly error?: string }
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer.value
}

const wish = <Wish extends keyof ServerWishes>(name: Wish, ...args: Parameters<ServerWishes[Wish]>) =>
  ask(name, ...args) as Promise<Awaited<ReturnType<ServerWishes[Wish]>>>

/**
 * Gives the page the main process's own accounts and mail, with mail servers behind them; the rest answers as
 * in the demo. To be called before page code asks for its bridge. A test can replace single methods of what it
 * answers to let a request fail, and call them directly to be another client of the same mailbox.
 */
export function connectRealMail(): Bridge {
  const { accounts, mail } = createBridge({ invoke: ask, on: () => () => {} }, 'linux')
  const bridge: Bridge = { ...createDemoBridge(), platform: 'desktop-app', accounts, mail: { ...mail } }
  globalThis.pelliwick = bridge
  return bridge
}

/** Keeps the next answer to such a request from the page: `arrived` tells that it is there, `letGo` hands it over. */
export function holdAnswer(channel: RequestChannel): { readonly arrived: Promise<void>; readonly letGo: () => void } {
  const arrived = Promise.withResolvers<void>()
  const released = Promise.withResolvers<void>()
  heldAnswers.set(channel, () => {
    heldAnswers.delete(channel)
    arrived.resolve()
    return released.promise
  })
  return { arrived: arrived.promise, letGo: released.resolve }
}

/** Adds an account with an empty mailbox, as the user would, and makes it the page's only one. */
export async function addMailbox({ accounts }: Bridge, provider: 'imap' | 'gmail' = 'imap'): Promise<MailAccount> {
  const { password, imap, smtp } = inject('pageBackEnd')
  const email = `robin.${crypto.randomUUID().slice(0, 8)}@${provider === 'gmail' ? 'gmail.com' : 'mail.test'}`
  const account = await accounts.add({
    provider,
    email,
    username: email,
    displayName: 'Robin Doe',
    password,
    imap,
    smtp
  })
  useApp.getState().setAccounts([account])
  return account
}

/** Signs in to an empty Gmail mailbox, or gives an account that was read over IMAP the Gmail API. */
export async function connectGmail(previous?: MailAccount): Promise<MailAccount> {
  const email = previous?.email ?? `robin.${crypto.randomUUID().slice(0, 8)}@gmail.com`
  const account = await wish('gmail:connect', email, ...(previous ? [previous.id] : []))
  useApp.getState().setAccounts([account])
  return account
}

export interface TestMail {
  readonly subject?: string
  readonly from?: string
  readonly messageId?: string
  readonly inReplyTo?: string
  readonly date?: Date
  readonly text?: string
}

/** Lets mail arrive in an IMAP folder; `flags` are those of the server's files, such as "S" for seen. */
export async function deliverTo(
  { username }: MailAccount,
  mail: TestMail | string,
  place: { readonly mailbox?: string; readonly flags?: string } = {}
): Promise<void> {
  await wish('deliver', username, typeof mail === 'string' ? mail : sourceOf(mail), place)
}

/** In one request: hundreds at once are more than a busy machine answers. */
export async function deliverManyTo({ username }: MailAccount, count: number): Promise<void> {
  await wish(
    'deliver-many',
    username,
    Array.from({ length: count }, () => sourceOf({}))
  )
}

/** Gives an IMAP folder's mail new numbers, as a restored backup does. */
export async function renumber({ username }: MailAccount, mailbox = 'INBOX'): Promise<void> {
  await wish('renumber', username, mailbox)
}

/** Lets the server fail at one message of an inbox without gaps, or mends it. */
export async function setReadable({ username }: MailAccount, uid: number, readable: boolean): Promise<void> {
  await wish('set-readable', username, uid, readable)
}

/** A Gmail mailbox as others change it. */
export function gmailMailbox({ email }: MailAccount) {
  return {
    /** Answers Gmail's id of the new message. */
    add: (
      { receivedAt, ...mail }: TestMail & { readonly receivedAt?: number | undefined },
      labels: readonly string[] = ['INBOX', 'UNREAD']
    ) => wish('gmail:add', email, sourceOf(mail), { labels, ...(receivedAt !== undefined && { receivedAt }) }),
    changeLabels: (id: string, change: LabelChange) => wish('gmail:change-labels', email, id, change),
    delete: (id: string) => wish('gmail:delete', email, id),
    forgetHistory: () => wish('gmail:forget-history', email),
    refuseSource: (id: string, status?: number) =>
      wish('gmail:refuse-source', email, id, ...(status === undefined ? [] : [status]))
  }
}

function sourceOf({
  subject = 'Hello',
  from = 'Ann Lee <ann@example.org>',
  messageId = `<${crypto.randomUUID()}@example.org>`,
  inReplyTo,
  date = new Date(),
  text = 'Hello there.'
}: TestMail): string {
  const headers = [
    `From: ${from}`,
    'To: robin@mail.test',
    `Subject: ${subject}`,
    `Date: ${date.toUTCString()}`,
    `Message-ID: ${messageId}`,
    ...(inReplyTo ? [`In-Reply-To: ${inReplyTo}`, `References: ${inReplyTo}`] : [])
  ]
  return `${headers.join('\r\n')}\r\n\r\n${text}\r\n`
}
