import { shownSubject } from '../../src/shared/shown-subject.ts'
import { readAiStore, type StoredByAi } from './page-store.ts'
import type { TriedProgram } from './tried-program.ts'

/** Something that the page keeps for a mail, by the row that it belongs to. */
interface Tie {
  readonly what: string
  readonly subject: string
  readonly mailId: string | undefined
}

/** Watches what the page knows about mail: a summary, a to-do and a chat follow it wherever it goes. */
export class MailTies {
  /** By tie and mail, the Message-ID: the letters of one conversation share their subject. */
  private readonly seen = new Map<string, string>()

  async look({ page }: TriedProgram): Promise<void> {
    if (page) this.remember(await readAiStore(page))
  }

  /** What has lost its mail, though the page has that, or stands at another. */
  async faults({ page }: TriedProgram): Promise<readonly string[]> {
    if (!page) throw new Error('The program is down.')
    const store = await readAiStore(page)
    this.remember(store)
    const present = new Set(store.rows.map(({ messageId }) => messageId))
    const { held, misplaced } = placesOf(store)
    return [
      ...misplaced,
      ...[...this.seen]
        .filter(([name, messageId]) => present.has(messageId) && !held.has(name))
        .map(([name]) => `${name} has lost its mail`)
    ]
  }

  private remember(store: StoredByAi): void {
    for (const [name, messageId] of placesOf(store).held) this.seen.set(name, messageId)
  }
}

function placesOf(store: StoredByAi) {
  const rows = new Map(store.rows.map((row) => [row.id, row]))
  const held = new Map<string, string>()
  const misplaced: string[] = []
  for (const { what, subject, mailId = '' } of tiesOf(store)) {
    const row = rows.get(mailId)
    // The model is told "(no subject)", too.
    if (row && shownSubject(row.subject) === shownSubject(subject))
      held.set(`the ${what} of “${subject}”, ${row.messageId},`, row.messageId)
    else if (row) misplaced.push(`the ${what} of “${subject}” stands at “${row.subject}”`)
  }
  return { held, misplaced }
}

/** The model names the mail in all that it says. */
function tiesOf({ insights, todos, chats }: StoredByAi): readonly Tie[] {
  return [
    ...insights
      .filter(({ source }) => source === 'claude')
      .map(({ mailId, summary }) => ({ what: 'summary', subject: `${summary[0]}`.replace('In short: ', ''), mailId })),
    ...todos.map(({ mailId, title }) => ({ what: 'to-do', subject: title, mailId })),
    ...chats.flatMap(({ id, mails }) => Object.values(mails).map((mail) => ({ ...mail, what: `chat ${id}` })))
  ]
}
