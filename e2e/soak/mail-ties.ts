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
  private readonly seen = new Map<string, Tie>()

  async look({ page }: TriedProgram): Promise<void> {
    if (page) this.remember(tiesOf(await readAiStore(page)))
  }

  /** What has lost its mail, though the page has that. */
  async faults({ page }: TriedProgram): Promise<readonly string[]> {
    if (!page) throw new Error('The program is down.')
    const store = await readAiStore(page)
    const ties = tiesOf(store)
    this.remember(ties)
    const subjects = new Map(store.rows.map(({ id, subject }) => [id, subject]))
    const present = new Set(subjects.values())
    const holding = new Set(ties.filter(({ mailId = '', subject }) => subjects.get(mailId) === subject).map(nameOf))
    return [...this.seen]
      .filter(([name, { subject }]) => present.has(subject) && !holding.has(name))
      .map(([name]) => `${name} has lost its mail`)
  }

  private remember(ties: readonly Tie[]): void {
    for (const tie of ties) this.seen.set(nameOf(tie), tie)
  }
}

function nameOf({ what, subject }: Tie): string {
  return `the ${what} of “${subject}”`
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
