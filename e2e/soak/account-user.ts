/*
 * Plays the user of one installation: each deed of a turn is carried out in the window, or through
 * the page's pelliwick object, and answered as a phrase for the log. Before any deed but a kill,
 * dialogs are closed and the user signs in if need be; the way back to the list is taken even if
 * the deed fails. Deeds records what should have come of it, for judgeAccount to compare with the
 * service later. A new calendar, for one, stands as 'perhaps' until the subscription has gone
 * through, so that a deed broken off midway allows either outcome.
 */
import type { Locator, Page } from 'playwright-core'
import { waitFor } from '../desktop.ts'
import { SERVICE_PASSWORD } from '../servers/ai-service.ts'
import { ICLOUD_FEED } from '../servers/calendar-feeds.ts'
import type { CalendarHost } from '../servers/calendar-host.ts'
import type { AiDeed } from './ai-turns.ts'
import type { LetterWriter } from './letter-writer.ts'
import { readAiStore } from './page-store.ts'
import { itemAt } from './random.ts'
import type { TriedProgram } from './tried-program.ts'
import type { Step } from './turns.ts'

/** Both installations choose among the first few replies, so that they meet. */
const REPLIES_IN_SIGHT = 4
/**
 * Bounds the waits of editReply and discardReply for the page's store to show the effect.
 */
const SAVING_MS = 5000

/** What the user has seen done, on either installation. What was begun and not seen done may have happened or not. */
export class Deeds {
  /** By a reply's id: what each installation had last saved of the user's typing, and what it may have saved since. */
  readonly typed = new Map<string, Map<string, readonly string[]>>()
  /** The mails that the replies answer, by the replies' ids. */
  readonly questions = new Map<string, string>()
  /**
   * By a reply's id: 'perhaps' from before the click, 'done' once the reply has left the store.
   * Either excuses a missing reply, but only 'done' makes its return a fault.
   */
  readonly discarded = new Map<string, 'perhaps' | 'done'>()
  /** By a calendar's first name, which stays the beginning of every later one. */
  readonly calendars = new Map<string, 'added' | 'perhaps' | 'removed'>()
  /**
   * One count serves all kinds, so Typed-1 may be followed by Calendar-2.
   */
  private count = 0

  /** Words that were never written before. */
  newWords(kind: string): string {
    return `${kind}-${++this.count}`
  }
}

/**
 * What a user needs besides the program. Users that are judged together must share one Deeds,
 * because judgeAccount takes a single record for all of them.
 */
export interface Surroundings {
  readonly email: string
  readonly host: CalendarHost
  readonly writer: LetterWriter
  readonly deeds: Deeds
}

/** The user at one installation, as the owner of the AI account. */
export class AccountUser {
  /**
   * Tells the installations apart in Deeds.typed and in the judge's lines, so no two may have the
   * same.
   */
  readonly name: string
  readonly program: TriedProgram
  private readonly around: Surroundings

  constructor(name: string, program: TriedProgram, around: Surroundings) {
    this.name = name
    this.program = program
    this.around = around
  }

  /**
   * Asks the program at each use instead of keeping the page, since a restart can bring another
   * one. Without a window the deed fails here.
   */
  private get page(): Page {
    const { page } = this.program
    if (!page) throw new Error('there is no window')
    return page
  }

  /** Answers what they did, for the log. Afterwards the list that was open is open again. */
  async do({ deed, which: [where] }: Step<AiDeed>): Promise<string> {
    // A kill needs neither a sign-in nor the way back to the list, so it returns before the try.
    if (deed === 'be killed') return this.program.kill().then(() => 'is killed and started anew')
    try {
      await this.program.user?.closeDialogs()
      const signedIn = (await this.signIn()) ? 'signs in and ' : ''
      return signedIn + (await this.act(deed, where))
    } finally {
      await this.program.user?.goBack()
    }
  }

  /** Answers whether there was need to. */
  async signIn(): Promise<boolean> {
    const { page } = this
    // A missing answer counts as signed out, and then the form is filled in.
    if ((await page.evaluate(() => pelliwick?.ai.getAccount()))?.signedIn) return false
    await this.button('Settings').click()
    await page.getByRole('dialog').getByRole('button', { name: 'Account', exact: true }).click()
    // Only an input counts, should another element bear the same label.
    await page.getByLabel('Email', { exact: true }).and(page.locator('input')).fill(this.around.email)
    await page.getByLabel('Password', { exact: true }).fill(SERVICE_PASSWORD)
    await page.keyboard.press('Enter')
    // The password field going away is the sign that the sign-in was accepted; if it stays, this
    // wait fails.
    await page.getByLabel('Password', { exact: true }).waitFor({ state: 'detached' })
    await this.program.user?.closeDialogs()
    return true
  }

  /**
   * Unlike the single deeds, this waits for results: for the button to be called “Rebuild labels”,
   * and for a first reply card after the inbox check.
   */
  async switchEverythingOn(): Promise<void> {
    await this.rebuildLabels()
    await this.button('Rebuild labels').waitFor()
    await this.program.user?.closeDialogs()
    await this.openQueue()
    await this.page.getByRole('checkbox', { name: 'Draft replies to new mail' }).check()
    await this.button('Check inbox').click()
    await this.page.getByRole('article').first().waitFor()
    await this.program.user?.goBack()
  }

  /** As when the network has come back. */
  async sync(): Promise<void> {
    await this.page.evaluate(() => dispatchEvent(new Event('online')))
  }

  /**
   * An empty list if the page has no pelliwick object.
   */
  async calendars(): Promise<readonly { readonly id: string; readonly name: string }[]> {
    return (await this.page.evaluate(() => pelliwick?.calendars.list())) ?? []
  }

  /**
   * The number chooses the reply, mail or calendar; deeds that need no choice ignore it. The
   * answer completes a sentence, as in “signs in and adds Calendar-3”.
   */
  private async act(deed: Exclude<AiDeed, 'be killed'>, where: number): Promise<string> {
    switch (deed) {
      case 'check the inbox':
        await this.openQueue()
        await this.button('Check inbox').click()
        return 'has the inbox checked for replies'
      case 'edit a reply':
        return this.editReply(where)
      case 'discard a reply':
        return this.discardReply(where)
      case 'send a reply': {
        const { card, subject } = await this.pickReply(where)
        await this.around.writer.sendFromQueue(this.program, card)
        return `sends the reply to ${subject}`
      }
      case 'ask about a mail': {
        const mail = await this.program.user?.askAbout(where)
        return `asks the assistant about ${mail}`
      }
      case 'rebuild the labels':
        return this.rebuildLabels()
      case 'add a calendar':
        return this.addCalendar()
      case 'rename a calendar':
      case 'remove a calendar':
        return this.changeCalendar(where, deed === 'remove a calendar')
    }
  }

  /**
   * Opens the queue and chooses from the stored replies, not from the cards. With six waiting,
   * only the four newest can be chosen. The card is then found by its subject, which therefore has
   * to be on one card only.
   */
  private async pickReply(where: number): Promise<{ card: Locator; id: string; subject: string }> {
    await this.openQueue()
    const { replies } = await readAiStore(this.page)
    const reply = itemAt(replies.toSorted((a, b) => b.date - a.date).slice(0, REPLIES_IN_SIGHT), where)
    if (!reply) throw new Error('no reply is waiting')
    const card = this.page.getByRole('article').filter({ has: this.page.getByText(reply.subject, { exact: true }) })
    // Noted before anything happens to the reply, because once it is gone the store can no longer
    // tell which mail it answered.
    this.around.deeds.questions.set(reply.id, reply.messageId)
    return { card, id: reply.id, subject: reply.subject }
  }

  /**
   * Types new words into a reply and waits until the store has them, which settles what this
   * installation saved last.
   */
  private async editReply(where: number): Promise<string> {
    const { deeds } = this.around
    const { card, id, subject } = await this.pickReply(where)
    const text = deeds.newWords('Typed')
    await card.getByRole('textbox').fill(text)
    await card.getByRole('textbox').blur()
    const typed = deeds.typed.get(id)
    // Until the save is seen, either text may be the one that lasts: after Typed-3, typing Typed-4
    // makes the list Typed-3, Typed-4. A reply without earlier typing gets no entry yet.
    typed?.set(this.name, [...(typed.get(this.name) ?? []), text])
    const isSaved = async () => (await readAiStore(this.page)).replies.some((reply) => reply.text === text)
    await waitFor('the typed reply', isSaved, SAVING_MS)
    // Now only the new text counts for this installation, so the list shrinks to Typed-4. The
    // copied map keeps what the other installation typed.
    deeds.typed.set(id, new Map(typed).set(this.name, [text]))
    return `makes the reply to ${subject} “${text}”`
  }

  private async discardReply(where: number): Promise<string> {
    const { discarded } = this.around.deeds
    const { card, id, subject } = await this.pickReply(where)
    // A reply already known to be discarded stays 'done', even if it is met again and this attempt
    // fails.
    discarded.set(id, discarded.get(id) ?? 'perhaps')
    await card.getByRole('button', { name: 'Discard' }).click()
    const confirm = this.page.getByRole('alertdialog').getByRole('button', { name: 'Discard' })
    const isGone = async () => {
      // Looked at on each try, so it works whether the question comes late or not at all.
      if (await confirm.isVisible()) await confirm.click()
      return (await readAiStore(this.page)).replies.every((reply) => reply.id !== id)
    }
    await waitFor('the reply to go', isGone, SAVING_MS)
    discarded.set(id, 'done')
    return `discards the reply to ${subject}`
  }

  /** Doesn't wait for the labels: mail goes on being moved and summarized meanwhile. */
  private async rebuildLabels(): Promise<string> {
    await this.button('Configure smart labels').press('Enter')
    await this.button(/^(Discover with AI|Rebuild labels)$/).click()
    await this.page
      .getByRole('alertdialog')
      .getByRole('button', { name: /^(Discover|Rebuild) labels$/ })
      .click()
    return 'has the labels rebuilt'
  }

  private async addCalendar(): Promise<string> {
    const { deeds, host } = this.around
    const name = deeds.newWords('Calendar')
    const url = host.publish(`/${name}.ics`, ICLOUD_FEED)
    // Set before the request: if that breaks off, the calendar may be there once or not at all.
    deeds.calendars.set(name, 'perhaps')
    await this.page.evaluate((input) => pelliwick?.calendars.subscribe(input), { url, name })
    deeds.calendars.set(name, 'added')
    return `adds ${name}`
  }

  /**
   * Renames or removes one of the calendars this installation lists, which may have been added on
   * the other one.
   */
  private async changeCalendar(where: number, remove: boolean): Promise<string> {
    const { deeds } = this.around
    const calendar = itemAt(await this.calendars(), where)
    if (!calendar) throw new Error('there is no calendar')
    // The first word identifies a calendar through all its names: “Calendar-3 Renamed-5” can
    // become “Calendar-3 Renamed-8”, and both belong to the entry Calendar-3.
    const [first = ''] = calendar.name.split(' ')
    if (!remove) {
      const name = `${first} ${deeds.newWords('Renamed')}`
      await this.page.evaluate((input) => pelliwick?.calendars.update(input), { id: calendar.id, name })
      return `calls it ${name}`
    }
    // Only 'added' is weakened while the removal is under way. A calendar already recorded as
    // removed must not become doubtful again.
    if (deeds.calendars.get(first) === 'added') deeds.calendars.set(first, 'perhaps')
    await this.page.evaluate((id) => pelliwick?.calendars.unsubscribe(id), calendar.id)
    deeds.calendars.set(first, 'removed')
    return `removes ${first}`
  }

  private openQueue(): Promise<void> {
    return this.button(/^Reply drafts/).click()
  }

  /**
   * A string has to match the whole name. Playwright ignores exact for a pattern, so openQueue
   * finds its button by the beginning of the name, whatever follows.
   */
  private button(name: string | RegExp): Locator {
    return this.page.getByRole('button', { name, exact: true })
  }
}
