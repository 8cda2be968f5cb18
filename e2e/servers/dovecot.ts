import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  chownSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync
} from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { certificates, createCertificates } from './certificates.ts'
import { type DovecotWishes, dovecotSettings } from './dovecot-settings.ts'
import { freePort, portAnswers } from './ports.ts'

/** What a test needs to know of the running server. Any user name signs in with the one password. */
export interface Dovecot {
  readonly host: 'localhost'
  /** Plain, upgraded with STARTTLS. */
  readonly imapPort: number
  /** TLS from the first byte. */
  readonly imapsPort: number
  readonly password: string
  readonly folder: string
}

export interface OwnDovecot extends Dovecot {
  /** Ends every session, and comes back on the same ports with the same mail. */
  restart(): Promise<void>
  stop(): void
}

const NOBODY = 65534
const root = process.getuid?.() === 0
const owner = root ? { uid: NOBODY, gid: NOBODY } : userInfo()

/** Starts a Dovecot of its own in a new folder. */
export async function startDovecot(wishes: DovecotWishes = {}): Promise<OwnDovecot> {
  createCertificates()
  // A short path: the names of Dovecot's sockets must fit into a hundred characters.
  const folder = mkdtempSync('/tmp/pw-dovecot-')
  chmodSync(folder, 0o755)
  copyFileSync(certificates.certificate, join(folder, 'c.pem'))
  copyFileSync(certificates.key, join(folder, 'k.pem'))
  mkdirSync(join(folder, 'mail'))
  own(join(folder, 'mail'))

  const server: Dovecot = {
    host: 'localhost',
    imapPort: await freePort(),
    imapsPort: await freePort(),
    password: 'correct-horse',
    folder
  }
  const file = join(folder, 'dovecot.conf')
  writeFileSync(file, dovecotSettings({ ...server, owner, authority: certificates.authority }, wishes))
  let complaints = ''
  const start = () => {
    const started = spawn('dovecot', ['-F', '-c', file], { stdio: ['ignore', 'ignore', 'pipe'] })
    started.stderr.on('data', (text) => (complaints += text))
    return started
  }
  let process = start()
  const restart = async () => {
    process.kill('SIGTERM')
    await once(process, 'exit')
    process = start()
    await portAnswers(server.imapsPort)
  }
  const stop = () => end(process, folder)
  try {
    await portAnswers(server.imapsPort)
  } catch (error) {
    // It has no log yet where its settings are refused.
    const log = existsSync(join(folder, 'log')) ? readFileSync(join(folder, 'log'), 'utf8') : ''
    stop()
    throw new Error(`Dovecot did not start: ${complaints}${log}`, { cause: error })
  }
  return { ...server, restart, stop }
}

function end(process: ChildProcess, folder: string): void {
  process.kill('SIGTERM')
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
}

function own(path: string): void {
  if (root) chownSync(path, NOBODY, NOBODY)
}

/** Puts a message into a user's folder as a delivery would; the server finds it there. */
export function deliver(
  { folder }: Pick<Dovecot, 'folder'>,
  user: string,
  message: string | Uint8Array,
  { mailbox = 'INBOX', flags = '' }: { readonly mailbox?: string; readonly flags?: string } = {}
): void {
  const home = join(folder, 'mail', user)
  const maildir = maildirOf(folder, user, mailbox)
  for (const path of [home, maildir, ...['tmp', 'new', 'cur'].map((part) => join(maildir, part))]) {
    mkdirSync(path, { recursive: true })
    own(path)
  }
  deliveries++
  // The server numbers messages in the order of their names.
  const name = `${Date.now()}.M${process.pid}P${String(deliveries).padStart(6, '0')}.localhost`
  // A message in "cur" has been seen by some client, which is where flags can stand.
  const path = join(maildir, flags ? 'cur' : 'new', flags ? `${name}:2,${flags}` : name)
  // A server that looks just now must not find half of it.
  const unfinished = join(maildir, 'tmp', name)
  writeFileSync(unfinished, message)
  own(unfinished)
  renameSync(unfinished, path)
}

let deliveries = 0

/** Makes one of an inbox's first messages unreadable for the server, as a restore with the wrong owner does, or mends it. */
export function setReadable({ folder }: Pick<Dovecot, 'folder'>, user: string, uid: number, readable: boolean): void {
  const maildir = maildirOf(folder, user, 'INBOX')
  const files = ['new', 'cur'].flatMap((part) => readdirSync(join(maildir, part)).map((name) => ({ part, name })))
  const file = files.toSorted((a, b) => (a.name < b.name ? -1 : 1))[uid - 1]
  if (file) chmodSync(join(maildir, file.part, file.name), readable ? 0o600 : 0)
}

/** The server can read none of a user's mail meanwhile. */
export async function whileUnreadable(
  { folder }: Pick<Dovecot, 'folder'>,
  user: string,
  work: () => Promise<void>
): Promise<void> {
  const home = join(folder, 'mail', user)
  const setMode = (mode: number) => {
    for (const entry of readdirSync(home, { recursive: true, withFileTypes: true })) {
      if (!entry.isFile() || !/[/\\](new|cur)$/.test(entry.parentPath)) continue
      try {
        chmodSync(join(entry.parentPath, entry.name), mode)
      } catch {
        // The server has just given it another name.
      }
    }
  }
  setMode(0)
  try {
    await work()
  } finally {
    for (const _ of ['what is there', 'what was being renamed']) setMode(0o600)
  }
}

function maildirOf(folder: string, user: string, mailbox: string): string {
  const home = join(folder, 'mail', user)
  return mailbox === 'INBOX' ? home : join(home, `.${mailbox.replaceAll('/', '.')}`)
}

/** Numbers a mailbox anew, as when it was restored from a backup: UIDVALIDITY changes, and so does every UID. */
export function renumber({ folder }: Pick<Dovecot, 'folder'>, user: string, mailbox = 'INBOX'): void {
  const maildir = maildirOf(folder, user, mailbox)
  const list = join(maildir, 'dovecot-uidlist')
  const uidValidity = Number(/ V(\d+)/.exec(readFileSync(list, 'utf8'))?.[1])
  for (const file of readdirSync(maildir)) if (file.startsWith('dovecot.index')) rmSync(join(maildir, file))
  writeFileSync(list, `3 V${uidValidity + 1} N1\n`)
}
