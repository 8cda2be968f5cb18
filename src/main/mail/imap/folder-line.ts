import type { ImapFlow } from 'imapflow'
import { folderChanged } from './fetch-messages.ts'
import type { ImapSession } from './imap-session.ts'

/** The way to an open folder, for work that goes on where it was when a connection breaks. */
export class FolderLine {
  readonly session: ImapSession
  /** The name that the page knows. */
  readonly path: string
  readonly uidValidity: number
  private client: ImapFlow

  constructor(session: ImapSession, path: string, uidValidity: number) {
    this.session = session
    this.path = path
    this.uidValidity = uidValidity
    this.client = session.client
  }

  get hasBroken(): boolean {
    return !this.session.client.usable
  }

  /** A connection on which the folder is open, and numbered as it was. */
  async open(): Promise<ImapFlow> {
    if (this.client.usable) return this.client
    const client = await this.session.reconnect()
    const { uidValidity } = await client.mailboxOpen(this.path)
    if (Number(uidValidity) !== this.uidValidity) folderChanged()
    this.client = client
    return client
  }
}
