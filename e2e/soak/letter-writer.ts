import { setTimeout as pause } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import type { SendRequest } from '../../src/bridge/mail.ts'
import { waitFor } from '../desktop.ts'
import { type Relay, startRelay } from '../servers/relay.ts'
import { type Smtp, startSmtp } from '../servers/smtp.ts'
import type { Asked } from './journal.ts'
import type { Ledger } from './ledger.ts'
import type { OtherClient } from './other-client.ts'
import { readAiStore } from './page-store.ts'
import { itemAt } from './random.ts'
import type { TriedProgram } from './tried-program.ts'

const LETTER = /Letter-\d+-ends/
const WRITING_PROBABILITY = 0.35
/** The server has the letter and says nothing yet: long enough for a turn's fault to strike just then. */
const SCAN_MS = 400
/** A loaded machine may need so long for a letter, or for the mark that follows it. */
const SENDING_MS = 20_000

/** The user as a writer, with the server that takes their letters. Whatever comes back unsent, they send again. */
export class LetterWriter {
  /** The way to the outgoing server. */
  readonly line: Relay
  private readonly smtp: Smtp
  /** How often each letter, by its text, was sent again in spite of a warning. */
  private readonly warned = new Map<string, number>()
  private readonly unmarked: string[] = []
  /** The requests that sent a waiting reply. */
  private readonly fromQueue = new Set<string>()
  private written = 0

  static async start(password: string): Promise<LetterWriter> {
    const smtp = await startSmtp({ password, beforeAnswer: () => pause(SCAN_MS) })
    return new LetterWriter(smtp, await startRelay(smtp.port))
  }

  private constructor(smtp: Smtp, line: Relay) {
    this.smtp = smtp
    this.line = line
  }

  async stop(): Promise<void> {
    this.line.stop()
    await this.smtp.stop()
  }

  /** Now and then writes a letter or answers a mail. Answers what they did, for the log. */
  async perhapsWrite(program: TriedProgram, [where, , chance]: readonly number[]): Promise<string | undefined> {
    const { page } = program
    if (!page) return undefined
    if (await this.sendOpenDraft(program)) return 'sends an open draft'
    if (chance === undefined || chance >= WRITING_PROBABILITY) return undefined
    await page.keyboard.press('Escape')
    const row = chance > WRITING_PROBABILITY / 3 && itemAt(await page.getByTestId('mail-row').all(), where ?? 0)
    if (row) {
      await row.click()
      await page.keyboard.press('r')
    } else {
      await page.getByRole('button', { name: /^Compose/ }).click()
    }
    await this.sendOpenDraft(program, true)
    return row ? 'answers a mail' : 'writes a letter'
  }

  /** Answers whether there was one. */
  async sendOpenDraft(program: TriedProgram, expected = false): Promise<boolean> {
    const { page } = program
    const body = page?.getByRole('textbox', { name: 'Message body' })
    // What was typed into a card that has gone waits folded away.
    const folded = page?.getByRole('button', { name: 'Continue writing' })
    if (await folded?.isVisible()) await folded?.click()
    if (!page || !body || !(expected || (await body.isVisible()))) return false
    const recipients = page.getByRole('combobox', { name: 'To' })
    const ann = recipients.locator('..').getByRole('button', { name: 'ann@example.org', exact: true })
    // A letter that has come back stays as it is.
    if (!(await ann.isVisible())) {
      await recipients.press('ControlOrMeta+a')
      await recipients.press('Delete')
      await recipients.fill('ann@example.org')
    }
    const letter = await this.write(body, await body.textContent())
    const insist = () => this.warned.set(letter, (this.warned.get(letter) ?? 0) + 1)
    if (await page.getByText('This message may have been sent already').isVisible()) insist()
    const since = Date.now()
    // Each reply that waits beside the composer has such a button, too.
    await page.locator('header', { has: recipients }).getByRole('button', { name: 'Send', exact: true }).click()
    const question = page.getByRole('alertdialog')
    await waitFor('the answer', async () => (await question.isVisible()) || (await isSettled(page)), SENDING_MS)
    if (await question.isVisible()) {
      // What was typed into a card has outlived it, as its mail was answered elsewhere.
      insist()
      await question.getByRole('button', { name: 'Send', exact: true }).click()
      await waitFor('the answer', () => isSettled(page), SENDING_MS)
    }
    if (!(await body.isVisible())) await this.expectMark(program, page, since)
    return true
  }

  async sendFromQueue(program: TriedProgram, card: Locator): Promise<void> {
    const { page } = program
    if (!page) return
    const text = card.getByRole('textbox')
    await this.write(text, await text.inputValue())
    const since = Date.now()
    await card.getByRole('button', { name: 'Send', exact: true }).click()
    const send = () => program.asked.find(({ channel, at }) => channel === 'mail:send' && at >= since)
    await waitFor('the answer', () => program.page !== page || send()?.answer, SENDING_MS)
    this.fromQueue.add(send()?.id ?? '')
    if (send()?.answer?.result) await this.expectMark(program, page, since)
  }

  async faults(program: TriedProgram, others: OtherClient, ledger: Ledger): Promise<string[]> {
    const letters = Map.groupBy(this.smtp.sent, ({ source }) => LETTER.exec(source)?.[0] ?? '')
    const repeated = [...letters].filter(([letter, { length }]) => length > 1 + (this.warned.get(letter) ?? 0))

    const sends = program.asked.filter(({ channel }) => channel === 'mail:send')
    const accepted = sends.filter(({ answer }) => answer?.result)
    const places = await others.findAll()
    const misfiled = accepted
      .map((send) => letterOf(send).messageId ?? '')
      .map((messageId) => ({ messageId, copies: places.get(messageId)?.length ?? 0 }))
      // Whoever has moved or deleted a copy may have done so between two tries to file it.
      .filter(({ messageId, copies }) => copies !== 1 && !ledger.wasTouched(messageId))

    const answers = Map.groupBy(accepted, (send) => letterOf(send).inReplyTo)
    const second = sends.filter((send) => {
      const earlier = answers.get(letterOf(send).inReplyTo) ?? []
      return this.fromQueue.has(send.id) && earlier.some(({ answer }) => answer && answer.at < send.at)
    })
    const isAnswered = (id: string) => answers.has(id) || ledger.answered.has(id)
    const waiting = program.page ? (await readAiStore(program.page)).replies : []
    const marked: string[] = []
    for (const folder of await others.folders()) {
      const { messages } = await others.read(folder)
      marked.push(...messages.filter((message) => message.answered).map(({ messageId }) => messageId))
    }
    return [
      ...repeated.map(([letter, { length }]) => `${letter} has left ${length} times without a warning`),
      ...misfiled.map(({ messageId, copies }) => `${messageId} was sent and has ${copies} copies`),
      ...marked.filter((id) => !isAnswered(id)).map((id) => `${id} is marked answered, and nobody has answered it`),
      ...second.map((send) => `${letterOf(send).inReplyTo} had its answer, and got the one that was waiting, too`),
      ...waiting
        .filter(({ messageId }) => isAnswered(messageId))
        .map(({ messageId }) => `${messageId} has its answer, and another one is still waiting`),
      ...this.unmarked.map((id) => `${id} was answered, and nobody was asked to mark it`)
    ]
  }

  /** Makes a new letter of whatever isn't one yet, and answers its words. */
  private async write(field: Locator, text: string | null): Promise<string> {
    const begun = LETTER.exec(text ?? '')?.[0]
    if (begun) return begun
    const letter = `Letter-${++this.written}-ends`
    await field.fill(letter)
    return letter
  }

  private async expectMark(program: TriedProgram, page: Page, since: number): Promise<void> {
    const asked = (name: string) => program.asked.filter(({ channel, at }) => channel === name && at >= since)
    const { inReplyTo } = letterOf(asked('mail:send')[0])
    if (inReplyTo === undefined) return
    const isMarked = async () => {
      if (program.page !== page || JSON.stringify(asked('mail:set-flags')).includes('answered')) return true
      const { rows } = await program.readStore()
      // It may have been answered before, or be gone.
      return rows.every(({ messageId, flags }) => messageId !== inReplyTo || flags.answered)
    }
    await waitFor('the mark', isMarked, SENDING_MS).catch(() => program.page === page && this.unmarked.push(inReplyTo))
  }
}

function letterOf(send: Asked | undefined): Partial<SendRequest> {
  return (send?.args[0] ?? {}) as Partial<SendRequest>
}

async function isSettled(page: Page): Promise<boolean> {
  return (await page.getByText('Sending…').count()) === 0
}
