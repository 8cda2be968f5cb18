/*
 * Gives each mail a digest without a model: a summary, a category, labels and sometimes a to-do.
 * The sample mails are rebuilt from the seed time and looked up by id; some have a hand-written
 * digest, found by UID, and the rest get their opening sentences and the seed's category and
 * labels. Times within a digest depend on the request's `now`, so the hand-written set is made
 * anew for each call.
 */
import type { DigestResult } from '../../bridge/ai.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { categorize } from '../../shared/categorize.ts'
import { htmlToText } from '../../shared/html-to-text.ts'
import type { Insight, SuggestedTodo } from '../../shared/insight.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { buildSeedMessages } from './seed-mail.ts'

const HOUR = 3_600_000

interface CannedDigest extends Pick<Insight, 'category' | 'labels' | 'summary'> {
  /**
   * When left out, the empty list from the common fields stays.
   */
  readonly links?: Insight['links']
  readonly todo?: SuggestedTodo
}

/** Six of the demo's mails have a summary written by hand; the others get their first sentences. */
export function createDemoDigest(seedTime: number): Bridge['ai']['digest'] {
  const seeds = new Map(buildSeedMessages(seedTime).map((seed) => [seed.id, seed]))
  return async ({ mail, now }): Promise<DigestResult> => {
    const seed = seeds.get(mail.id)
    const common = { mailId: mail.id, language: 'en', isSpam: false, generatedAt: now, links: [] }
    // The UID is the last part of the id, after the final colon: an id that ends in “:101” finds
    // entry 101. An ending that isn't a number finds nothing and leads to the plain summary.
    const canned = cannedDigests(seed?.calendar, now)[Number(mail.id.split(':').at(-1))]
    if (canned) {
      // The to-do is taken out because it travels beside the insight, not in it. The remaining
      // fields go over the common ones, so an entry's own links replace the empty list.
      const { todo, ...fields } = canned
      return { insight: { ...common, ...fields, source: 'claude' }, todos: todo ? [todo] : [] }
    }
    // A mail that is not among the seeds is still handled: its category is worked out from sender
    // and subject, and it gets no labels. The HTML is turned into text only if there is no plain
    // text.
    const { from, subject, hasListUnsubscribe, text, html = '' } = mail
    return {
      insight: {
        ...common,
        summary: firstSentences(text ?? htmlToText(html), 2),
        category: seed?.category ?? categorize({ from, subject, hasListUnsubscribe, hasCalendarInvite: false }),
        labels: seed?.labels ?? [],
        source: 'heuristic'
      },
      todos: []
    }
  }
}

/**
 * Drops blank lines and lines that open with a greeting, then cuts the rest at end marks, Chinese
 * ones included. “Hi Mara,” followed by “The lamps came. They work! Call me.” gives, for a count
 * of 2, “The lamps came.” and “They work!”. A last sentence without an end mark counts too, and a
 * text with nothing left gives an empty list.
 */
export function firstSentences(text: string, count: number): readonly string[] {
  const joined = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !/^(?:hi|hello|hey|dear)\b/i.test(line))
    .join(' ')
  return (joined.match(/[^.!?。！？]+[.!?。！？]?/g) ?? [joined])
    .map((sentence) => sentence.trim())
    .filter((sentence) => sentence !== '')
    .slice(0, count)
}

/** By the mail's UID. */
function cannedDigests(invitation: CalendarInvite | undefined, now: number): Readonly<Record<number, CannedDigest>> {
  // Takes the invitation's own start, so that the summary names the same day as the invite;
  // without one, the day two days from now stands in.
  const day = new Date(invitation?.start ?? now + 48 * HOUR).toLocaleDateString('en-US', {
    weekday: 'long',
    month: 'long',
    day: 'numeric'
  })
  // setHours returns a timestamp. The to-do below is due at noon if that is still ahead, otherwise
  // in two hours: at 9:00 it is due at 12:00, at 15:00 at 17:00.
  const noon = new Date(now).setHours(12, 0, 0, 0)
  return {
    101: {
      category: 'important',
      labels: ['work'],
      summary: [
        `Priya invites Mara to review the reading room’s materials on ${day}, 10:00–10:45 AM.`,
        'The meeting settles the tables, window seats and lamps; Mara presents the samples.',
        'Mara should bring the sample board, a printed floor plan and an ID to the office.'
      ],
      todo: { title: 'Accept Priya’s invitation', priority: 'high', dueAt: noon > now ? noon : now + 2 * HOUR }
    },
    102: {
      category: 'important',
      labels: ['updates'],
      summary: [
        'Pelliwick puts the gist of each new mail on top, with a to-do where one is needed.',
        'Mara can try “write with AI” in a reply, and “Ask Pelliwick AI” to talk about the inbox.'
      ],
      todo: { title: 'Try drafting a reply with the AI', priority: 'low', dueAt: null }
    },
    103: {
      category: 'important',
      labels: ['travel'],
      summary: [
        'Mara’s stay at Fjord House begins on Friday, with check-in from 3 PM.',
        'The door code comes on the morning of the arrival.'
      ]
    },
    201: {
      category: 'important',
      labels: ['finance'],
      summary: ['Larkfield charged $29.99 to the card ending in 4417 for the yearly cloud storage plan.']
    },
    204: {
      category: 'important',
      labels: ['finance'],
      summary: ['Halden Works paid $2,400.00 for invoice 1082; the money arrives in two days.'],
      links: [{ label: 'View the payment', url: 'https://dashboard.copperpay.example/payments/1082' }]
    },
    402: {
      category: 'promotions',
      labels: [],
      summary: ['Fernridge takes 30% off rain shells, trail shoes and packs until Sunday.'],
      links: [
        { label: 'Shop the sale', url: 'https://fernridge.example/spring' },
        { label: 'Unsubscribe', url: 'https://fernridge.example/unsubscribe' }
      ]
    }
  }
}
