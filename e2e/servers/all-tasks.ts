import { digestAnswer, type ModelCall } from './model.ts'

/** What a model makes of a mailbox, by the subjects alone. */
export interface Opinions {
  /** Asked once for each discovery: the names of the labels that it finds. */
  readonly topics: () => readonly string[]
  readonly isAbout: (subject: string, topic: string) => boolean
  readonly reply: (subject: string) => string | undefined
  readonly todo: (subject: string) => string | undefined
}

/** A model for tests in which summaries, labels and reply drafts are all asked for at once. */
export function answerAllTasks(opinions: Opinions, { system, user }: ModelCall): string {
  if (system.includes('You organize a mailbox')) return discover(opinions, user)
  const subject = /^Subject: (.*)/m.exec(user)?.[1] ?? ''
  if (system.includes('reply assistant')) {
    const draft = opinions.reply(subject)
    return JSON.stringify(draft ? { reply: 'needed', reason: 'Somebody waits.', draft } : { reply: 'none' })
  }
  const title = opinions.todo(subject)
  const candidates = [...user.matchAll(/^- id: (\S+) \| name: (.*?) \|/gm)]
  return digestAnswer({
    summary: [`In short: ${subject}`],
    labels: candidates.filter(([, , name = '']) => opinions.isAbout(subject, name)).map(([, id]) => id),
    todos: title ? [{ title }] : []
  })
}

function discover({ topics, isAbout }: Opinions, sample: string): string {
  const emails: readonly { readonly number: number; readonly subject: string }[] = JSON.parse(sample).emails
  const labels = topics().map((name) => ({
    name,
    description: `Mail about ${name}.`,
    messages: emails.filter(({ subject }) => isAbout(subject, name)).map(({ number }) => number)
  }))
  return JSON.stringify({ labels })
}
