/*
 * Judges the AI account after the turns. The service is set to work, each installation signs in
 * again if it has to, and they sync until all hold the same replies and calendars as the service
 * or time runs out. Agreement alone could mean that all have lost the same thing, so the service's
 * holdings are then checked against the user's recorded deeds as well. Each fault is a line of
 * text, and no lines means that all is well. Labels are judged separately, by whether they suit a
 * mail's subject.
 */
import type { SendRequest } from '../../src/bridge/mail.ts'
import { waitFor } from '../desktop.ts'
import type { AccountUser, Deeds } from './account-user.ts'
import type { Ledger } from './ledger.ts'
import { isAbout, type MoodyService } from './moody-service.ts'
import { readAiStore } from './page-store.ts'
import type { TriedProgram } from './tried-program.ts'

/** Replies may still be being written, on a loaded machine. */
const AGREEMENT_MS = 60_000

/** What an installation has of the account. */
interface Holdings {
  /**
   * Calendars are compared by name alone, replies by id and text.
   */
  readonly replies: readonly { readonly id: string; readonly text: string }[]
  readonly calendars: readonly string[]
}

/** Lets the service work again and the installations sync, and answers what is wrong with the account then. */
export async function judgeAccount(
  service: MoodyService,
  users: readonly AccountUser[],
  deeds: Deeds,
  ledger: Ledger
): Promise<readonly string[]> {
  service.turn('work')
  await Promise.all(
    users.map(async (user) => {
      // Sooner than waiting out the minute.
      if (service.hasLimited) await user.program.quit()
      // Asked for only after a possible quit, which may have changed the window.
      const window = user.program.user
      await window?.patiently(async () => {
        await window.goBack()
        await user.signIn()
      })
    })
  )

  let kept = onService(service)
  let differences: readonly string[] = []
  const agree = async () => {
    // Each installation syncs and comes to rest in turn; only then are all of them read, and the
    // service after them.
    for (const user of users) await user.sync().then(() => user.program.rest())
    const held = await Promise.all(users.map(onInstallation))
    kept = onService(service)
    differences = users.flatMap(({ name }, index) => differencesOf(name, held[index], kept))
    return differences.length === 0
  }
  // Running out of time with differences is a finding, returned below with the others. An error
  // without any has another cause and goes on to the caller.
  await waitFor('agreement', agree, AGREEMENT_MS).catch((error: Error) => {
    if (differences.length === 0) throw error
  })
  return [...differences, ...forgottenDeeds(kept, deeds), ...(await lostWords(kept, deeds, users, ledger))]
}

/** Mail that bears a label of another meaning than the model gave it. */
export async function wrongLabels(program: TriedProgram): Promise<readonly string[]> {
  if (!program.page) throw new Error('The program is down.')
  const { labels, rows } = await readAiStore(program.page)
  // A label id that the store's labels don't include is passed over.
  return rows.flatMap(({ id, subject, labels: borne }) =>
    labels
      .filter((label) => borne.includes(label.id) && !isAbout(subject, label.name))
      .map(({ name }) => `${id}, “${subject}”, is filed under ${name}`)
  )
}

/**
 * Deleted items are still listed by the service, so they are left out here, as is the settings
 * entry among them.
 */
function onService({ server, user }: MoodyService): Holdings {
  const itemsOf = (kind: string) =>
    server.sync
      .items(user.email, kind)
      .filter(({ key, deleted }) => !deleted && key !== 'settings')
      .map(({ key, data }) => ({ id: key, ...(data as { readonly text: string; readonly name: string }) }))
  return { replies: itemsOf('reply-drafts'), calendars: itemsOf('calendars').map(({ name }) => name) }
}

async function onInstallation(user: AccountUser): Promise<Holdings | undefined> {
  const { page } = user.program
  if (!page) return undefined
  const { replies } = await readAiStore(page)
  return { replies, calendars: (await user.calendars()).map(({ name }) => name) }
}

/**
 * A reply whose text differs gives two lines, one for each side's version. An installation without
 * a window counts as down.
 */
function differencesOf(name: string, held: Holdings | undefined, kept: Holdings): readonly string[] {
  if (!held) return [`the ${name} is down`]
  // A set drops repeated names, so a calendar that is there twice goes unnoticed here;
  // forgottenDeeds counts them.
  const linesOf = ({ replies, calendars }: Holdings) =>
    new Set([...replies.map(({ id, text }) => `the reply ${id}, “${text}”`), ...calendars])
  const [here, there] = [linesOf(held), linesOf(kept)]
  return [
    ...[...here].filter((line) => !there.has(line)).map((line) => `only the ${name} has ${line}`),
    ...[...there].filter((line) => !here.has(line)).map((line) => `the ${name} lacks ${line}`)
  ]
}

/**
 * Checks what is left on the service against what the user saw done, in both directions for
 * calendars: too many and too few.
 */
function forgottenDeeds({ replies, calendars }: Holdings, deeds: Deeds): readonly string[] {
  const faults: string[] = []
  for (const { id, text } of replies) {
    if (deeds.discarded.get(id) === 'done') faults.push(`the discarded reply ${id} is back`)
    // Of two installations' typing either may win, and so may a letter that could not be sent.
    const typed = [...(deeds.typed.get(id)?.values() ?? [])].flat()
    // If one installation last saved Typed-4 and the other may have saved Typed-6 or Typed-7, any
    // of the three will do. Replies nobody typed in are not checked.
    if (typed.length > 0 && !typed.includes(text) && !text.startsWith('Letter-'))
      faults.push(`the reply ${id} reads “${text}”, and not ${typed.join(' or ')}`)
  }
  for (const [first, state] of deeds.calendars) {
    const { length } = calendars.filter((name) => name.split(' ')[0] === first)
    // 'added' asks for exactly one, 'perhaps' allows none or one, and 'removed' allows none.
    // Renamed calendars count under their first word.
    if (length > (state === 'removed' ? 0 : 1) || (state === 'added' && length === 0))
      faults.push(`${first} was ${state} and is there ${length} times`)
  }
  return faults
}

/**
 * A reply that the user has typed in goes when they discard it or answer its mail, or becomes a letter of the composer
 * where its card had to go.
 */
async function lostWords(
  { replies }: Holdings,
  { typed, questions, discarded }: Deeds,
  users: readonly AccountUser[],
  ledger: Ledger
): Promise<readonly string[]> {
  const pages = users.flatMap(({ program: { page } }) => page ?? [])
  const letters = (await Promise.all(pages.map(readAiStore))).flatMap((store) => store.letters)
  // Every request to send counts, whatever came of it, since only the channel is looked at.
  const sends = users.flatMap(({ program }) => program.asked.filter(({ channel }) => channel === 'mail:send'))
  const answered = new Set([
    ...ledger.answered,
    ...sends.map(({ args: [letter] }) => (letter as SendRequest).inReplyTo)
  ])
  const kept = new Set([...replies.map(({ id }) => id), ...letters.map(({ replyDraftId }) => replyDraftId)])
  // A discard that is only 'perhaps' done is excuse enough here. Each id in typed has its
  // question, because pickReply notes that before editReply records any typing.
  return [...typed.keys()]
    .filter((id) => !kept.has(id) && !discarded.has(id) && !answered.has(questions.get(id)))
    .map((id) => `the reply to ${questions.get(id)} is gone, with what the user has typed`)
}
