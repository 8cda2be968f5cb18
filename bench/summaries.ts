import { setTimeout as pause } from 'node:timers/promises'
import type { Launched } from '../e2e/desktop.ts'
import { startAiProvider } from '../e2e/servers/ai-provider.ts'
import { digestAnswer, type ModelAnswer } from '../e2e/servers/model.ts'
import { noteFact } from './compare.ts'
import { makeMail } from './mail.ts'

/** Quicker than any real model, so that more summaries come in than a user will ever see. */
const MS_FOR_A_SUMMARY = 400
const MAILS_AT_ONCE = 50
/** How long a sync may take before more mail is sent after it. */
const SYNC_MS = 3000
/** Beyond the numbers of every mailbox. */
const FIRST_NUMBER = 10_000_000
const LONG_AGO = Date.UTC(2010, 0)

/** The model behind the program's own key. It writes the summaries by itself. */
export interface BenchedModel {
  /** What it says in the assistant's chat. */
  chat: ModelAnswer
  /** The labels that it finds in a sample. */
  discover: ModelAnswer
}

/** Keeps the program summarising for as long as it is measured: whenever it runs out of mail, more arrives. */
export async function withSummaries(
  { page, desktop }: Launched,
  deliver: (mail: string) => void,
  measure: (model: BenchedModel) => Promise<void>
): Promise<void> {
  const provider = await startAiProvider()
  const model: BenchedModel = { chat: () => '', discover: () => '' }
  let written = 0
  let busyUntil = 0
  provider.model.answer = async (call) => {
    provider.model.calls.length = 0
    if (call.body.stream) return model.chat(call)
    if (call.user.startsWith('{')) return model.discover(call)
    busyUntil = Date.now() + 2 * MS_FOR_A_SUMMARY
    await pause(MS_FOR_A_SUMMARY)
    written++
    // Rows show it in place of the subject, by which they are found.
    return digestAnswer({ summary: [/^Subject: (.*)/m.exec(call.user)?.[1], 'An answer is expected by Friday.'] })
  }
  await page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  await page.reload()

  let number = FIRST_NUMBER
  const supply = setInterval(() => {
    if (Date.now() < busyUntil) return
    busyUntil = Date.now() + SYNC_MS
    // At the list's far end, where they push away no row that is about to be clicked.
    for (let mail = 0; mail < MAILS_AT_ONCE; mail++) deliver(makeMail(number++, LONG_AGO + number))
    desktop.act('resume').catch((error: unknown) => console.error(error))
  }, 100)
  const started = performance.now()
  try {
    await measure(model)
  } finally {
    clearInterval(supply)
    noteFact('Summaries that came in meanwhile', `${written} in ${((performance.now() - started) / 1000).toFixed(0)} s`)
    await provider.stop()
  }
}
