import { insightFacts } from '../../insights/digests/ai-summaries.ts'
import { useFolders } from '../../mailbox/folders.ts'
import { inboxRows } from '../../mailbox/view-rows.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { INBOX } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { folderRowPages } from '../../store/row-pages.ts'
import { slicesOf } from '../../store/slices.ts'
import { storedFolders } from '../../store/stored-places.ts'
import { type MailChanges, mailUnderway, onMailChanged } from '../../sync/mail-underway.ts'
import { MAILS_AT_ONCE, MailCopies } from './mail-copies.ts'
import { type CountedMail, type MergeRule, mergeRule } from './merged-mail.ts'

/** How long the first figures wait for large folders beside the inbox. After that they grow as those are read. */
const PATIENCE_MS = 500
/** While mail streams in, the figures are renewed no more often than this. */
const REST_MS = 250

interface MailListener {
  /** Hears of all mail, and again whenever mail, its summaries or the meaning of a folder have changed. */
  onMail(mail: CountedMail): void
  onFailure(error: unknown): void
}

/** Reads all mail once, the inbox from memory, and then follows its changes until it is stopped. */
export class MailFollower {
  private readonly listener: MailListener
  private readonly copies = new MailCopies()
  private readonly stops: (() => void)[] = []
  private rule = currentRule()
  /** The rows that have changed while all are being read: what is read of them may be out of date. */
  private newer: Set<string> | null = new Set()
  private outdated = true
  private wake: (() => void) | undefined
  private stopped = false

  constructor(listener: MailListener) {
    this.listener = listener
    this.stops.push(
      // The set stays open meanwhile, so that the way back to the list is quick.
      inboxRows.subscribe(() => {}),
      onMailChanged((changes) => this.follow(changes)),
      insightFacts.subscribe(() => this.changed()),
      useApp.subscribe((next, before) => next.accounts !== before.accounts && this.renewRule()),
      useFolders.subscribe((next, before) => next.lists !== before.lists && this.renewRule())
    )
    const inbox = this.readInbox()
    const all = Promise.all([inbox, this.readOtherFolders(), insightFacts.readAll()]).then(() => {
      this.newer = null
    })
    const telling = Promise.all([inbox, Promise.race([all, delay(PATIENCE_MS)])]).then(() => this.keepTelling())
    Promise.all([all, telling]).catch((error: unknown) => this.fail(error))
  }

  stop(): void {
    this.stopped = true
    for (const stop of this.stops.splice(0)) stop()
    this.wake?.()
  }

  /** Its last word: figures that came after it would pass for whole ones. */
  private fail(error: unknown): void {
    if (this.stopped) return
    this.stop()
    this.listener.onFailure(error)
  }

  private async readInbox(): Promise<void> {
    const stored = await inboxRows.storedRows()
    for (const some of slicesOf([...stored, ...mailUnderway().map((row) => [row])], MAILS_AT_ONCE)) {
      await scheduler.yield()
      if (this.stopped) return
      for (const rows of some) this.fill(rows)
    }
  }

  private async readOtherFolders(): Promise<void> {
    for (const [accountId, folder] of await storedFolders(db)) {
      if (folder === INBOX) continue
      for await (const rows of folderRowPages(db, { accountId, folder })) {
        if (this.stopped) return
        this.fill(rows)
      }
    }
  }

  private fill(rows: readonly MessageRow[]): void {
    for (const row of rows) if (!this.newer?.has(row.id)) this.copies.set(row)
    this.changed()
  }

  private follow({ stored, filed, deleted }: MailChanges): void {
    for (const row of [...filed, ...stored]) {
      this.copies.set(row)
      this.newer?.add(row.id)
    }
    for (const id of deleted) {
      this.copies.delete(id)
      this.newer?.add(id)
    }
    this.changed()
  }

  private renewRule(): void {
    this.rule = currentRule()
    this.changed()
  }

  private changed(): void {
    this.outdated = true
    this.wake?.()
  }

  private async keepTelling(): Promise<void> {
    while (!this.stopped) {
      this.outdated = false
      const mail = await this.copies.deduplicate(this.rule, () => scheduler.yield())
      if (this.stopped) return
      this.listener.onMail(mail)
      await delay(REST_MS)
      if (this.outdated || this.stopped) continue
      await new Promise<void>((resolve) => {
        this.wake = resolve
      })
    }
  }
}

function currentRule(): MergeRule {
  return mergeRule(useApp.getState().accounts, useFolders.getState().lists)
}

function delay(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms))
}
