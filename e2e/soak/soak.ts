import { setTimeout as pause } from 'node:timers/promises'
import { waitFor } from '../desktop.ts'
import { startCalendarHost } from '../servers/calendar-host.ts'
import { type OwnDovecot, whileUnreadable } from '../servers/dovecot.ts'
import { type Relay, startRelay } from '../servers/relay.ts'
import { AccountUser, Deeds } from './account-user.ts'
import { type AiTurn, aiTurnsOf } from './ai-turns.ts'
import { judge } from './judge.ts'
import { judgeAccount, wrongLabels } from './judge-account.ts'
import { Ledger } from './ledger.ts'
import { LetterWriter } from './letter-writer.ts'
import { MailTies } from './mail-ties.ts'
import { MoodyService } from './moody-service.ts'
import { OtherClient } from './other-client.ts'
import { TriedProgram } from './tried-program.ts'
import { type Fault, type Step, type Turn, turnsOf } from './turns.ts'
import type { WindowUser } from './window-user.ts'

/** More than one page of older mail. */
const FIRST_MAILS = 130
/** A loaded machine may need so long until a star is on its way. */
const STAR_MS = 10_000
const LONGEST_OUTAGE_MS = 3000
/** Longer than the program trusts a silent connection. */
const QUIET_MS = 2500
/** It takes 5 s. Far below the 120 s of a command that hangs, and with room for a loaded machine. */
const NEW_LINE_MS = 30_000
/** From a kill to the next window, on a loaded machine. */
const NEW_WINDOW_MS = 60_000
const LONGEST_ANSWER_BYTES = 100_000
/** About how long it takes from the beginning of a turn until its letter has left. */
const LETTER_MS = 1500

export interface SoakOptions {
  readonly seed: number
  /** Whether there is another turn after so many. */
  readonly goesOn: (turns: number) => boolean
  readonly log: (line: string) => void
}

/** Lets the program live through a bad time, and answers what is wrong with its mail and its AI account afterwards. */
export async function soak(dovecot: OwnDovecot, { seed, goesOn, log }: SoakOptions): Promise<readonly string[]> {
  const { password } = dovecot
  const username = `soak${seed}.${process.pid}.${Date.now().toString(36)}`
  const ledger = new Ledger()
  const relay = await startRelay(dovecot.imapsPort)
  const writer = await LetterWriter.start(password)
  const others = await OtherClient.connect(dovecot, username, ledger)
  await others.deliver('INBOX', FIRST_MAILS, 0.9)
  // So that even a short run has one to rename.
  await others.do({ deed: 'create a folder', which: [0, 0, 0], delayMs: 0 }, [])
  const email = `${username}@mail.test`
  const service = await MoodyService.start(email)
  const host = await startCalendarHost()
  const account = {
    email,
    username,
    password,
    imapPort: relay.port,
    smtpPort: writer.line.port,
    env: service.server.env
  }
  const logPage = (who: string) => (text: string) => log(`      ${who.padEnd(6)} ${text.split('\n', 1)[0]}`)
  const starts = [
    TriedProgram.start(account, logPage('page')),
    // It only reads the mail, on a line that holds.
    TriedProgram.start({ ...account, imapPort: dovecot.imapsPort }, logPage('page 2'))
  ] as const
  try {
    const [program, second] = await Promise.all(starts)
    const around = { email, host, writer, deeds: new Deeds() }
    const desk = new AccountUser('desk', program, around)
    const laptop = new AccountUser('laptop', second, around)
    await Promise.all([desk, laptop].map((user) => user.program.user?.patiently(() => user.signIn())))
    await program.user?.patiently(() => desk.switchEverythingOn())
    await laptop.sync()

    const aiTurns = aiTurnsOf(seed)
    const opened = new Set(['INBOX', 'Sent'])
    const faults: string[] = []
    const ties = new MailTies()
    let turns = 0
    for (const turn of turnsOf(seed)) {
      if (!goesOn(turns)) break
      turns++
      if (!program.user) await program.kill()
      if (!second.user) await second.kill()
      if (turn.fault?.deed.startsWith('cut')) setTimeout(writer.line.cut, turn.fault.which[1] * LETTER_MS)
      await take(turn, aiTurns.next().value, {
        others: (step) => others.do(step, program.user?.touched ?? []),
        async user(step) {
          const { user } = program
          if (!user) throw new Error('there is no window')
          const written = await writer.perhapsWrite(program, step.which)
          if (written) log(`      user   ${written}`)
          const since = Date.now()
          const { told, folder } = await user.do(step)
          if (folder !== undefined) opened.add(folder)
          if (step.deed === 'star' && !(await sendsStar(program, others, user, since)))
            faults.push(`Nobody heard of it: ${told}`)
          return told
        },
        async desk(step) {
          await waitFor('the window', () => program.user, NEW_WINDOW_MS)
          await writer.sendOpenDraft(program)
          return desk.do(step)
        },
        async laptop(step) {
          await second.user?.goBack()
          await second.user?.refresh()
          return laptop.do(step).finally(() => laptop.sync())
        },
        service: async ({ deed }) => service.turn(deed),
        fault: (step) => fail(step, { program, relay, others, dovecot, username, faults }),
        log: (who, told) => log(`${String(turns).padStart(4)}  ${who.padEnd(6)} ${told}`)
      })
      await ties.look(program)
    }
    log(`After ${turns} turns everyone rests.`)
    relay.open()
    if (!program.user) await program.kill()
    await program.user?.closeDialogs()
    while (await writer.sendOpenDraft(program)) log('      user   sends an open draft')
    if (!second.user) await second.kill()
    faults.push(...(await judgeAccount(service, [desk, laptop], around.deeds, ledger)))
    // A draft that it restores comes with its mail, which is read then.
    ledger.enter(second.asked)
    return [
      ...faults,
      ...(await judge(program, others, ledger, opened)),
      ...(await writer.faults(program, others, ledger)),
      ...(await wrongLabels(program)),
      ...(await ties.faults(program)),
      ...second.pageErrors.map((message) => `an error in the laptop’s page: ${message}`)
    ]
  } finally {
    await Promise.allSettled(starts.map(async (start) => (await start).end()))
    await others.close()
    relay.stop()
    await Promise.all([writer.stop(), service.server.stop(), host.stop()])
  }
}

interface Cast {
  readonly others: (step: Turn['others'][number]) => Promise<string>
  readonly user: (step: Turn['user'][number]) => Promise<string>
  readonly desk: (step: AiTurn['desk']) => Promise<string>
  readonly laptop: (step: AiTurn['laptop']) => Promise<string>
  readonly service: (step: AiTurn['service']) => Promise<string>
  readonly fault: (step: Step<Fault>) => Promise<string>
  readonly log: (who: string, told: string) => void
}

/** Everyone does their part at the same time. */
async function take(turn: Turn, ai: AiTurn, { others, user, desk, laptop, service, fault, log }: Cast): Promise<void> {
  const play = async <Deed extends string>(
    who: string,
    steps: readonly Step<Deed>[],
    act: (step: Step<Deed>) => Promise<string>
  ) => {
    for (const step of steps) {
      await pause(step.delayMs)
      const told = await act(step).catch((error: Error) => `fails to ${step.deed}: ${error.message.split('\n', 1)[0]}`)
      log(who, told)
    }
  }
  await Promise.all([
    play('other', turn.others, others),
    // One after the other: they share a window, which is left alone while its line goes silent.
    play('user', turn.user, user).then(() => play('desk', turn.user.length > 0 ? [ai.desk] : [], desk)),
    play('laptop', [ai.laptop], laptop),
    play('ai', [ai.service], service),
    play('fault', turn.fault ? [turn.fault] : [], fault)
  ])
}

/** A star that is never sent would look set until the next sync takes it back. */
async function sendsStar(
  program: TriedProgram,
  others: OtherClient,
  user: WindowUser,
  since: number
): Promise<boolean> {
  const isStar = ([, , , change]: readonly unknown[]) => JSON.stringify(change).includes('flagged')
  const isSent = () =>
    program.user !== user ||
    program.asked.some(({ channel, args, at }) => channel === 'mail:set-flags' && at >= since && isStar(args))
  try {
    return await waitFor('the star', isSent, STAR_MS)
  } catch {
    // Mail that has just left the folder can't be starred, nor what the other client has starred a moment before.
    const [place] = user.touched
    const { rows } = await program.readStore()
    const row = rows.find(({ folder, uid }) => folder === place?.folder && uid === place.uid)
    if (!row) return true
    const { messages } = await others.read(row.folder)
    return messages.some(({ uid, flagged }) => uid === row.uid && flagged === row.flags.flagged)
  }
}

interface Stage {
  readonly program: TriedProgram
  readonly relay: Relay
  readonly others: OtherClient
  readonly dovecot: OwnDovecot
  readonly username: string
  /** What is found wrong on the way. */
  readonly faults: string[]
}

/** As when the computer changes its network between two syncs. */
async function silenceLine({ program, relay, faults }: Stage): Promise<string> {
  await program.rest()
  for (let received = -1; received !== relay.received; await pause(QUIET_MS)) received = relay.received
  relay.goSilent()
  const since = Date.now()
  await program.user?.refresh()
  await program.rest()
  const told = `the line went silent, and a refresh took ${Date.now() - since} ms`
  if (Date.now() - since > NEW_LINE_MS) faults.push(told)
  return told
}

async function fail({ deed, which: [amount] }: Step<Fault>, stage: Stage): Promise<string> {
  const { program, relay, others, dovecot, username } = stage
  switch (deed) {
    case 'cut the connections':
      relay.cut()
      return 'the connections are cut'
    case 'cut them in the middle of an answer': {
      const bytes = Math.floor(amount ** 3 * LONGEST_ANSWER_BYTES)
      relay.cutAfter(bytes)
      return `the connections will be cut ${bytes} bytes later`
    }
    case 'be offline':
      relay.close()
      await pause(amount * LONGEST_OUTAGE_MS)
      relay.open()
      return 'the server was out of reach'
    case 'let the line go silent':
      return silenceLine(stage)
    case 'restart the server':
      await others.sitOut(dovecot.restart)
      return 'the server was restarted'
    case 'withhold new mail':
      await others.do({ deed: 'deliver', which: [0.5, amount, amount], delayMs: 0 }, [])
      await others.sitOut(() =>
        whileUnreadable(dovecot, username, async () => {
          await program.user?.refresh().catch(() => {})
          await pause(LONGEST_OUTAGE_MS)
        })
      )
      return 'the server could not read the inbox for a while'
    case 'wake up from sleep':
      await program.resume()
      return 'the computer wakes up'
    case 'kill the page':
      return (await program.killPage())
        ? 'the page was killed'
        : 'the page was killed once too often, and the program started anew'
    case 'kill the program':
      await program.kill()
      return 'the program was killed and started anew'
    case 'quit the program':
      await program.quit()
      return 'the program was quit and started anew'
  }
}
