import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { AccountService } from '../../accounts/account-service.ts'
import { describeError } from '../../requests/describe-error.ts'
import { serverSavesSentMail } from '../imap/append-to-sent.ts'
import type { ImapService } from '../imap/imap-service.ts'

export interface SentCopyOptions {
  /** Where the copies wait. */
  readonly folder: string
  /** The server has refused a copy, in these words. Told once for each, however often it is tried. */
  readonly onRefused: (reason: string) => void
}

const OWNER_ONLY_FILE = 0o600
const OWNER_ONLY_FOLDER = 0o700
const COPY = '.eml'
/** An empty file beside a copy whose refusal has been told. */
const TOLD = '.refused'

/**
 * Files the copies of sent mail. Each is the writer's only one, so it waits on the disk until the Sent folder
 * has it, and is tried again at every new connection.
 */
export class SentCopies {
  private readonly accounts: AccountService
  private readonly imap: ImapService
  private readonly options: SentCopyOptions
  /** The paths of those that stand in their account's queue, with that account. */
  private readonly queued = new Map<string, string>()

  constructor(accounts: AccountService, imap: ImapService, options: SentCopyOptions) {
    this.accounts = accounts
    this.imap = imap
    this.options = options
    imap.onConnected((accountId) => {
      // A copy that breaks the line each time must not be tried for ever on the connections it makes itself.
      if (!this.queued.values().some((id) => id === accountId)) this.fileWaiting(accountId)
    })
  }

  /**
   * Resolves when the copy is on the disk and in the account's queue. It never fails: the message has left, and
   * whoever took it for unsent would send it twice.
   */
  async keep(accountId: string, messageId: string, raw: Uint8Array): Promise<void> {
    if (!this.wantsCopies(accountId)) return
    const path = join(this.folderOf(accountId), digest(messageId) + COPY)
    await writeWhole(path, raw).catch(warn)
    if (!this.wantsCopies(accountId)) return this.removeAccount(accountId)
    void this.file(accountId, path, () => raw)
    this.fileWaiting(accountId)
  }

  removeAccount(accountId: string): void {
    try {
      rmSync(this.folderOf(accountId), { recursive: true, force: true })
    } catch (error) {
      console.warn('[mail] could not delete the sent mail of a removed account:', describeError(error))
    }
  }

  private fileWaiting(accountId: string): void {
    const folder = this.folderOf(accountId)
    try {
      const names = existsSync(folder) ? readdirSync(folder) : []
      for (const path of names.filter((name) => name.endsWith(COPY)).map((name) => join(folder, name))) {
        void this.file(accountId, path, () => readFileSync(path))
      }
    } catch (error) {
      warn(error)
    }
  }

  private async file(accountId: string, path: string, read: () => Uint8Array): Promise<void> {
    if (this.queued.has(path)) return
    this.queued.set(path, accountId)
    try {
      const refusal = await this.imap.appendToSent(accountId, read())
      if (refusal === undefined) {
        for (const file of [path, path + TOLD]) rmSync(file, { force: true })
      } else if (!existsSync(path + TOLD)) {
        this.options.onRefused(refusal)
        writeFileSync(path + TOLD, '', { mode: OWNER_ONLY_FILE })
      }
    } catch (error) {
      warn(error)
    } finally {
      this.queued.delete(path)
    }
  }

  private wantsCopies(accountId: string): boolean {
    return this.accounts.list().some((account) => account.id === accountId && !serverSavesSentMail(account))
  }

  private folderOf(accountId: string): string {
    return join(this.options.folder, digest(accountId))
  }
}

/** Half a message must never be taken for the copy: it gets its name when all of it is on the disk. */
async function writeWhole(path: string, raw: Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: OWNER_ONLY_FOLDER })
  await writeFile(`${path}.tmp`, raw, { mode: OWNER_ONLY_FILE, flush: true })
  await rename(`${path}.tmp`, path)
}

/** A name that every file system takes. */
function digest(id: string): string {
  return createHash('sha256').update(id).digest('hex').slice(0, 32)
}

function warn(error: unknown): void {
  console.warn('[mail] sent, but could not file a copy in Sent:', describeError(error))
}
