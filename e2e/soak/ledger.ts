import type { MoveRequest, MoveTarget, SyncResult } from '../../src/bridge/mail.ts'
import type { MailFlags } from '../../src/shared/mail-message.ts'
import { type Change, flagging, moving, possibleOutcomes, renaming, type Situation } from './history.ts'
import type { Asked } from './journal.ts'

/** Where the server has a message now. */
export interface Found {
  readonly folder: string
  readonly seen: boolean
  readonly flagged: boolean
}

/** For so long a command can still take effect whose answer was lost. */
const AFTERMATH_MS = 15_000

const ROLE_FOLDERS = { archive: 'Archive', trash: 'Trash', junk: 'Junk', inbox: 'INBOX' } as const

/** What everyone did to the mail, to tell what the server must have at the end. */
export class Ledger {
  /** What the other client has answered. */
  readonly answered = new Set<string>()
  private readonly births = new Map<string, { readonly at: number; readonly situation: Situation }>()
  private readonly changes = new Map<string, Change[]>()
  private readonly folderChanges: Change[] = []
  /** Which message has a number in a folder. */
  private readonly numbers = new Map<string, string>()

  arrived(messageId: string, folder: string, number: string, flags: Pick<Situation, 'seen' | 'flagged'>): void {
    this.births.set(messageId, { at: Date.now(), situation: { folder, number, former: [], ...flags } })
    this.know(folder, number, messageId)
  }

  know(folder: string, number: string, messageId: string): void {
    this.numbers.set(`${folder} ${number}`, messageId)
  }

  changed(messageId: string, change: Change): void {
    this.changes.set(messageId, [...(this.changes.get(messageId) ?? []), change])
  }

  wasTouched(messageId: string): boolean {
    return this.changes.has(messageId)
  }

  folderRenamed(from: number, folder: string, name: string | null): void {
    this.folderChanges.push({ from, until: Date.now(), certain: true, effect: renaming(folder, name) })
  }

  /** Enters what the page had the program do. */
  enter(asked: readonly Asked[]): void {
    for (const { channel, answer } of asked) {
      if (channel !== 'mail:sync' && channel !== 'mail:fetch-older') continue
      const { folder, uidValidity, messages = [] } = (answer?.result ?? {}) as Partial<SyncResult>
      for (const { uid, messageId } of messages) this.know(folder ?? '', `${uidValidity}:${uid}`, messageId)
    }
    for (const request of asked) {
      if (request.channel === 'mail:set-flags') {
        const [, folder, uids, { seen, flagged }, uidValidity] = request.args as SetFlags
        const flags = { ...(seen !== undefined && { seen }), ...(flagged !== undefined && { flagged }) }
        this.enterRequest(request, folder, uids, uidValidity, (number) => flagging(folder, number, flags))
      }
      if (request.channel === 'mail:move') {
        const [{ folder, uids, uidValidity, target }] = request.args as [MoveRequest]
        this.enterRequest(request, folder, uids, uidValidity, (number) => moving(folder, number, pathOf(target)))
      }
    }
  }

  private enterRequest(
    { at, answer }: Asked,
    folder: string,
    uids: readonly number[],
    uidValidity: number | undefined,
    effectOn: (number: string) => Change['effect']
  ): void {
    const certain = answer !== undefined && answer.error === undefined
    const until = certain ? answer.at : (answer?.at ?? at) + AFTERMATH_MS
    for (const uid of uids) {
      const number = `${uidValidity}:${uid}`
      const messageId = this.numbers.get(`${folder} ${number}`)
      if (messageId !== undefined) this.changed(messageId, { from: at, until, certain, effect: effectOn(number) })
    }
  }

  /** What is wrong with what the server has, a line for each message. */
  faults(onServer: ReadonlyMap<string, readonly Found[]>): string[] {
    return [...this.births].flatMap(([messageId, { at, situation }]) => {
      const found = onServer.get(messageId) ?? []
      if (found.length > 1) return [`${messageId} is there ${found.length} times: ${JSON.stringify(found)}`]
      const since = this.folderChanges.filter(({ from }) => from >= at)
      const outcomes = possibleOutcomes(situation, [...(this.changes.get(messageId) ?? []), ...since])
      const [place] = found
      const explained = outcomes.some(({ folder, seen, flagged }) =>
        place ? folder === place.folder && seen === place.seen && flagged === place.flagged : folder === null
      )
      if (explained) return []
      const expected = outcomes.map(({ folder, seen, flagged }) => JSON.stringify({ folder, seen, flagged }))
      return [
        `${messageId} is ${place ? JSON.stringify(place) : 'lost'}, and not ${[...new Set(expected)].join(' or ')}`
      ]
    })
  }
}

type SetFlags = [accountId: string, folder: string, uids: number[], change: Partial<MailFlags>, uidValidity?: number]

function pathOf(target: MoveTarget): string {
  return typeof target === 'object' ? target.path : ROLE_FOLDERS[target]
}
