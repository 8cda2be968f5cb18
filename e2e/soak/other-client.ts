import { ImapFlow } from 'imapflow'
import type { Dovecot } from '../servers/dovecot.ts'
import { flagging, moving } from './history.ts'
import type { Found, Ledger } from './ledger.ts'
import { itemAt } from './random.ts'
import type { OtherDeed, Step } from './turns.ts'
import type { Place } from './window-user.ts'

/** From these the user's folders take their names, so that names come back. */
const FOLDER_NAMES = ['Family', 'Invoices', 'Projects', 'Reading', 'Travel', 'Work']
/** Above what the program fetches. */
const HUGE_BYTES = 41 * 2 ** 20

export interface ServerMessage {
  readonly uid: number
  readonly messageId: string
  readonly seen: boolean
  readonly flagged: boolean
  readonly answered: boolean
  readonly size: number
}

type Choice = (messages: readonly ServerMessage[]) => readonly ServerMessage[]

export interface ServerFolder {
  readonly uidValidity: number
  readonly messages: readonly ServerMessage[]
}

/** Another program on the same mailbox, which enters in the ledger what it does. */
export class OtherClient {
  private client: ImapFlow
  private readonly signIn: () => Promise<ImapFlow>
  /** Its last deed, which may be under way. */
  private deed: Promise<unknown> = Promise.resolve()
  private readonly ledger: Ledger
  private readonly run: string
  private delivered = 0
  private lastDate = 0

  static async connect(dovecot: Dovecot, user: string, ledger: Ledger): Promise<OtherClient> {
    const signIn = async () => {
      const client = new ImapFlow({
        host: dovecot.host,
        port: dovecot.imapsPort,
        secure: true,
        auth: { user, pass: dovecot.password },
        logger: false
      })
      await client.connect()
      return client
    }
    return new OtherClient(await signIn(), signIn, ledger, user)
  }

  private constructor(client: ImapFlow, signIn: () => Promise<ImapFlow>, ledger: Ledger, run: string) {
    this.signIn = signIn
    this.client = client
    this.ledger = ledger
    this.run = run
  }

  async close(): Promise<void> {
    await this.client.logout()
  }

  /** Signs out for the time of an outage, between two deeds: the ledger has to be sure of each. */
  sitOut(outage: () => Promise<void>): Promise<void> {
    return this.inTurn(async () => {
      await this.close()
      await outage()
      this.client = await this.signIn()
    })
  }

  /** Likes to take the very mail that the user has just dealt with. Answers what it did, for the log. */
  do(step: Step<OtherDeed>, touched: readonly Place[]): Promise<string> {
    return this.inTurn(() => this.act(step, touched))
  }

  private inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = this.deed.then(task, task)
    this.deed = result
    return result
  }

  private async act({ deed, which }: Step<OtherDeed>, touched: readonly Place[]): Promise<string> {
    const [where, what, whereTo] = which
    const folders = await this.folders()
    const own = folders.filter((path) => FOLDER_NAMES.includes(path))
    const rival = where < 0.5 ? itemAt(touched, what) : undefined
    // The inbox is where most happens.
    const folder = rival?.folder ?? (where < 0.75 ? 'INBOX' : itemAt(folders, where * 4 - 3)) ?? 'INBOX'
    const choose = (messages: readonly ServerMessage[]) =>
      rival ? messages.filter(({ uid }) => uid === rival.uid) : someNew(messages, what)
    const ownFolder = itemAt(own, where)
    const freeName = itemAt(
      FOLDER_NAMES.filter((name) => !folders.includes(name)),
      what
    )
    switch (deed) {
      case 'deliver':
        return this.deliver(folder, 1 + Math.floor(what * 5), whereTo)
      case 'deliver a huge mail':
        return this.deliver(folder, 1, whereTo, HUGE_BYTES)
      case 'flag':
        return this.flag(folder, choose, whereTo)
      case 'answer':
        return this.answer(folder, choose)
      case 'move':
        return this.move(folder, choose, itemAt(folders, whereTo) ?? 'INBOX')
      case 'expunge':
        return this.expunge(folder, choose)
      case 'mark as deleted':
        // Without expunging, as some clients delete: the mail has to stay.
        return this.onSome(folder, choose, async (chosen) => {
          await this.client.messageFlagsAdd(rangeOf(chosen), ['\\Deleted'], { uid: true })
          return `marks ${namesOf(chosen)} in ${folder} as deleted`
        })
      case 'archive half the inbox':
        return this.move('INBOX', (messages) => messages.filter((_, index) => index % 2 === 0), 'Archive')
      case 'create a folder':
        if (!freeName) return 'has no name for another folder'
        await this.client.mailboxCreate(freeName)
        await this.deliver(freeName, 1 + Math.floor(whereTo * 4), what)
        return `creates ${freeName} with some mail`
      case 'delete a folder':
        if (!ownFolder) return 'has no folder to delete'
        await this.deleteFolder(ownFolder)
        return `deletes ${ownFolder}`
      case 'recreate a folder':
        if (!ownFolder) return 'has no folder to recreate'
        await this.deleteFolder(ownFolder)
        await this.client.mailboxCreate(ownFolder)
        await this.deliver(ownFolder, 1 + Math.floor(whereTo * 4), what)
        return `deletes ${ownFolder} and makes a new one with other mail`
      case 'rename a folder': {
        if (!ownFolder || !freeName) return 'has no folder to rename'
        const from = Date.now()
        await this.client.mailboxRename(ownFolder, freeName)
        this.ledger.folderRenamed(from, ownFolder, freeName)
        return `renames ${ownFolder} to ${freeName}`
      }
    }
  }

  async folders(): Promise<string[]> {
    return (await this.client.list()).map(({ path }) => path).sort()
  }

  async read(folder: string): Promise<ServerFolder> {
    return this.open(folder, async (uidValidity) => {
      const query = { uid: true, flags: true, envelope: true, size: true }
      const items = this.isEmpty() ? [] : await this.client.fetchAll('1:*', query, { uid: true })
      const messages = items.map(({ uid, flags, envelope, size = 0 }) => ({
        uid,
        messageId: envelope?.messageId ?? '',
        seen: flags?.has('\\Seen') ?? false,
        flagged: flags?.has('\\Flagged') ?? false,
        answered: flags?.has('\\Answered') ?? false,
        size
      }))
      return { uidValidity, messages: messages.sort((a, b) => a.uid - b.uid) }
    })
  }

  /** Where each message is. */
  async findAll(): Promise<Map<string, Found[]>> {
    const found = new Map<string, Found[]>()
    for (const folder of await this.folders()) {
      for (const { messageId, seen, flagged } of (await this.read(folder)).messages) {
        found.set(messageId, [...(found.get(messageId) ?? []), { folder, seen, flagged }])
      }
    }
    return found
  }

  async deliver(folder: string, count: number, kind: number, bytes = 0): Promise<string> {
    for (let each = 0; each < count; each++) {
      const flags = kind > 0.7 ? ['\\Seen'] : []
      const { messageId, source } = this.compose(kind, bytes, Date.now() - (count - 1 - each) * 1000)
      const stored = await this.client.append(folder, source, flags)
      if (!stored || stored.uid === undefined) throw new Error(`${folder} took no mail.`)
      const number = `${stored.uidValidity}:${stored.uid}`
      this.ledger.arrived(messageId, folder, number, { seen: flags.length > 0, flagged: false })
    }
    return `puts ${count} new ${bytes > 0 ? 'huge ' : ''}into ${folder}`
  }

  private compose(kind: number, bytes: number, date: number) {
    // Only recent mail gets a reply drafted. No two have the same second, or their order in the list would be open.
    this.lastDate = Math.max(date, this.lastDate + 1000)
    this.delivered++
    const idOf = (number: number) => `<${number}.${this.run}@example.org>`
    const messageId = idOf(this.delivered)
    // Some answer an earlier one and stand in its conversation.
    const answered = kind > 0.4 && this.delivered > 3 ? idOf(this.delivered - 3) : null
    const headers = [
      'From: Ann Lee <ann@example.org>',
      'To: robin@mail.test',
      `Subject: Number ${this.delivered}`,
      `Date: ${new Date(this.lastDate).toUTCString()}`,
      `Message-ID: ${messageId}`,
      ...(answered ? [`In-Reply-To: ${answered}`, `References: ${answered}`] : [])
    ]
    const text = bytes > 0 ? `${'x'.repeat(76)}\r\n`.repeat(Math.ceil(bytes / 78)) : 'Hello there.\r\n'
    return { messageId, source: `${headers.join('\r\n')}\r\n\r\n${text}` }
  }

  private async flag(folder: string, choose: Choice, whichFlag: number): Promise<string> {
    const flag = whichFlag < 0.5 ? 'seen' : 'flagged'
    const value = whichFlag % 0.5 < 0.3
    return this.onSome(folder, choose, async (chosen, uidValidity) => {
      const names = [flag === 'seen' ? '\\Seen' : '\\Flagged']
      const range = rangeOf(chosen)
      const from = Date.now()
      if (value) await this.client.messageFlagsAdd(range, names, { uid: true })
      else await this.client.messageFlagsRemove(range, names, { uid: true })
      this.enter(from, chosen, (uid) => flagging(folder, `${uidValidity}:${uid}`, { [flag]: value }))
      return `makes ${namesOf(chosen)} in ${folder} ${value ? '' : 'not '}${flag}`
    })
  }

  private async answer(folder: string, choose: Choice): Promise<string> {
    const isOpen = ({ answered, messageId }: ServerMessage) => !answered && !this.ledger.answered.has(messageId)
    const chooseOne = (messages: readonly ServerMessage[]) => choose(messages).filter(isOpen).slice(0, 1)
    return this.onSome(folder, chooseOne, async (chosen) => {
      for (const { messageId } of chosen) {
        this.ledger.answered.add(messageId)
        await this.client.append('Sent', answerTo(messageId), ['\\Seen'])
      }
      await this.client.messageFlagsAdd(rangeOf(chosen), ['\\Answered'], { uid: true })
      return `answers ${namesOf(chosen)} in ${folder}`
    })
  }

  private async move(folder: string, choose: Choice, target: string): Promise<string> {
    if (folder === target) return `leaves ${folder} as it is`
    return this.onSome(folder, choose, async (chosen, uidValidity) => {
      const from = Date.now()
      const moved = await this.client.messageMove(rangeOf(chosen), target, { uid: true })
      if (!moved) throw new Error(`${target} took no messages.`)
      const newNumber = (uid: number) => {
        const newUid = moved.uidMap?.get(uid)
        return newUid === undefined ? null : `${moved.uidValidity}:${newUid}`
      }
      this.enter(from, chosen, (uid) => moving(folder, `${uidValidity}:${uid}`, target, newNumber(uid)))
      for (const { uid, messageId } of chosen) {
        const number = newNumber(uid)
        if (number) this.ledger.know(target, number, messageId)
      }
      return `moves ${namesOf(chosen)} from ${folder} to ${target}`
    })
  }

  private async expunge(folder: string, choose: Choice): Promise<string> {
    return this.onSome(folder, choose, async (chosen, uidValidity) => {
      const from = Date.now()
      await this.client.messageDelete(rangeOf(chosen), { uid: true })
      this.enter(from, chosen, (uid) => moving(folder, `${uidValidity}:${uid}`, null))
      return `expunges ${namesOf(chosen)} from ${folder}`
    })
  }

  private async deleteFolder(folder: string): Promise<void> {
    const from = Date.now()
    await this.client.mailboxDelete(folder)
    this.ledger.folderRenamed(from, folder, null)
  }

  private enter(
    from: number,
    messages: readonly ServerMessage[],
    effectOn: (uid: number) => ReturnType<typeof flagging>
  ): void {
    const until = Date.now()
    for (const { uid, messageId } of messages) {
      this.ledger.changed(messageId, { from, until, certain: true, effect: effectOn(uid) })
    }
  }

  private async onSome(
    folder: string,
    choose: Choice,
    act: (chosen: readonly ServerMessage[], uidValidity: number) => Promise<string>
  ): Promise<string> {
    const chosen = choose((await this.read(folder)).messages)
    if (chosen.length === 0) return `finds nothing in ${folder}`
    return this.open(folder, (uidValidity) => act(chosen, uidValidity))
  }

  private async open<Result>(folder: string, act: (uidValidity: number) => Promise<Result>): Promise<Result> {
    const lock = await this.client.getMailboxLock(folder)
    try {
      await this.client.noop()
      if (!this.client.mailbox) throw new Error(`${folder} could not be opened.`)
      return await act(Number(this.client.mailbox.uidValidity))
    } finally {
      lock.release()
    }
  }

  private isEmpty(): boolean {
    return !this.client.mailbox || this.client.mailbox.exists === 0
  }
}

function answerTo(messageId: string): string {
  const headers = [
    'From: robin@mail.test',
    'To: ann@example.org',
    'Subject: Re: Your mail',
    `Date: ${new Date().toUTCString()}`,
    `Message-ID: ${messageId.replace('<', '<answer.')}`,
    `In-Reply-To: ${messageId}`,
    `References: ${messageId}`
  ]
  return `${headers.join('\r\n')}\r\n\r\nHello.\r\n`
}

/** Neighbours, mostly few and new. */
function someNew(messages: readonly ServerMessage[], what: number): readonly ServerMessage[] {
  const start = Math.floor((1 - what ** 2) * messages.length)
  return messages.slice(start, start + 1 + Math.floor(((what * 1000) % 1) ** 3 * 12))
}

function namesOf(messages: readonly ServerMessage[]): string {
  const [first, ...others] = messages
  return others.length === 0 ? `${first?.uid}` : `${first?.uid} and the next ${others.length}`
}

function rangeOf(messages: readonly ServerMessage[]): string {
  return messages.map(({ uid }) => uid).join(',')
}
