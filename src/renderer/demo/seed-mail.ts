/*
 * Turns a hand-written list of seeds into full mail messages. The list is made for the given time,
 * then each seed gets its defaults, ids, date and conversation headers; a reply's references are
 * found by following its answers field back through the same list. Nothing random goes in, so
 * building the mails again gives the same ids, which the demo's label discovery relies on to
 * recognise them. Most dates are plain minutes counted back, while the invite is placed by the
 * local calendar.
 */
import type { MailCategory } from '../../shared/categorize.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import { makeSnippet } from '../../shared/html-to-text.ts'
import { makeMailId } from '../../shared/mail-ids.ts'
import type { AttachmentMeta, CalendarInvite, MailMessage } from '../../shared/mail-message.ts'
import { deriveThreadId } from '../../shared/thread-id.ts'
import { DEMO_ACCOUNTS, DEMO_COLLEAGUE, DEMO_HOST, DEMO_ORGANIZER, DEMO_USER } from './people.ts'
import { TRAIL_PICTURE } from './trail-picture.ts'

interface SeedSpec {
  /**
   * Unique over all accounts and folders, though IMAP asks for that only within a mailbox: the
   * Message-ID is made from the UID alone, and answers finds its seed by it.
   */
  readonly uid: number
  /**
   * Has to equal the id of one of DEMO_ACCOUNTS, such as demo-outlook, or the sync of that account
   * won't pick the mail up.
   */
  readonly accountId: string
  readonly folder?: string
  readonly from: MailAddress
  readonly to?: readonly MailAddress[]
  readonly cc?: readonly MailAddress[]
  readonly subject: string
  /**
   * Counted back from the seed time, so a larger number is an older mail. A reply needs a smaller
   * one than the mail it answers, as with 1680, 1620, 1600 and 1570 for the lamp test.
   */
  readonly ageMinutes: number
  readonly seen: boolean
  readonly category: MailCategory
  /**
   * Ids of default labels, as the demo's label discovery drops others. It also wants two mails for
   * a label when it is given more than one, so over all seeds finance, with three, reaches the
   * mark, while work, with one, does not.
   */
  readonly labels?: readonly string[]
  /**
   * The only body a seed has: the snippet is made from it, and no plain text goes into the
   * message.
   */
  readonly html: string
  readonly calendar?: CalendarInvite
  readonly attachments?: readonly AttachmentMeta[]
  readonly hasListUnsubscribe?: boolean
  /** The UID of the seed that this one answers. */
  readonly answers?: number
}

/**
 * In milliseconds: a mail of 38 minutes is dated 38 × 60,000 = 2,280,000 before the seed time.
 */
const MINUTE = 60_000

/** The demo's mail, dated back from the given time. */
export function buildSeedMessages(seedTime: number): readonly MailMessage[] {
  const specs = seedSpecs(seedTime)
  // The result keeps the order of the list, which isn't sorted by age, so whoever wants the newest
  // first has to sort by date.
  return specs.map((spec) => {
    const folder = spec.folder ?? 'INBOX'
    const messageId = seedMessageId(spec.uid)
    const references = seedReferences(spec, specs)
    // References run oldest first, so the last one is the direct parent; a mail that answers
    // nothing has none, and this is undefined.
    const inReplyTo = references.at(-1)
    // Spread twice below, so that a mail without a parent has no inReplyTo key at all, rather than
    // one set to undefined.
    const answered = inReplyTo === undefined ? {} : { inReplyTo }
    // Needed for the default recipient alone: mail in demo-yahoo is addressed to that account's
    // own address, and an unknown account id falls back to the user's main one.
    const account = DEMO_ACCOUNTS.find(({ id }) => id === spec.accountId)
    // The UID validity of 1, in the id and in the message, has to agree with the one that the
    // demo's mail server reports. The thread id is derived from the same Message-ID and references
    // that the message carries, so the two can't disagree.
    return {
      id: makeMailId(spec.accountId, folder, 1, spec.uid),
      accountId: spec.accountId,
      folder,
      uid: spec.uid,
      uidValidity: 1,
      messageId,
      threadId: deriveThreadId({ messageId, references, ...answered }),
      ...answered,
      references,
      subject: spec.subject,
      from: spec.from,
      to: spec.to ?? [{ name: DEMO_USER.name, email: account?.email ?? DEMO_USER.email }],
      cc: spec.cc ?? [],
      replyTo: [],
      date: seedTime - spec.ageMinutes * MINUTE,
      snippet: makeSnippet({ html: spec.html }),
      html: spec.html,
      flags: { seen: spec.seen, flagged: false, answered: false },
      category: spec.category,
      labels: spec.labels ?? [],
      attachments: spec.attachments ?? [],
      ...(spec.calendar && { calendar: spec.calendar }),
      hasListUnsubscribe: spec.hasListUnsubscribe ?? false
    }
  })
}

function seedMessageId(uid: number): string {
  return `<seed-${uid}@${DEMO_HOST}>`
}

/** The conversation up to this mail, oldest first. */
function seedReferences(spec: SeedSpec, specs: readonly SeedSpec[]): string[] {
  // A seed without answers compares each UID with undefined and finds nothing, and a parent that
  // isn't in the list isn't found either; both end the recursion with an empty list.
  const answered = specs.find(({ uid }) => uid === spec.answers)
  // For UID 107 this goes back over 603 and 106 to 602, which answers nothing, and returns the ids
  // of 602, 106 and 603. The answers must not form a loop, or the recursion would not end.
  return answered ? [...seedReferences(answered, specs), seedMessageId(answered.uid)] : []
}

/** The next such weekday at that local time; a week from now when today is one. */
export function nextWeekdayAt(now: number, weekday: number, hour: number, minute: number): number {
  const date = new Date(now)
  // Adding 7 keeps the remainder from going negative. With 2 for Tuesday, a Wednesday gives (2 - 3
  // + 7) % 7 = 6 and a Monday gives 1. A Tuesday gives 0, which becomes 7, so the result is never
  // today, even when the hour is still to come.
  const days = (weekday - date.getDay() + 7) % 7 || 7
  // setDate carries a day past the month's end into the next month. Moving by calendar days, and
  // not by 24 hours each, keeps the local hour right across a clock change.
  date.setDate(date.getDate() + days)
  return date.setHours(hour, minute, 0, 0)
}

/**
 * Paragraphs go in as markup, unescaped, which lets the seeds use bold text, links and line
 * breaks; a literal angle bracket has to be written as an entity.
 */
function simple(...paragraphs: readonly string[]): string {
  return paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join('\n')
}

/**
 * The text names Tuesday, so it has to change together with the weekday that demoMeetingInvite
 * asks for.
 */
const ORGANIZER_INVITE_HTML = `<p>Hi Mara,</p>
<p>On Tuesday we choose the materials for the Halden reading room, and I would love to have you in the room for it.</p>
<h3>What we decide</h3>
<ul>
<li>Oak or ash for the long tables</li>
<li>The colour of the window seats</li>
<li>Which lamps go into the first order</li>
</ul>
<h3>Please bring</h3>
<ul>
<li>The sample board from your studio</li>
<li>Your latest floor plan, printed</li>
<li>A badge or ID for the front desk</li>
</ul>
<p>We start on time, so please plan a few minutes for check-in downstairs.</p>
<p>Priya Raman<br>Head of Workplace, Halden Works</p>`

const SALE_HTML = `<img src="${TRAIL_PICTURE}" alt="Hikers on a ridge" width="560">
<p>Spring starts on the trail. Until Sunday, take <strong>30% off</strong> rain shells, trail shoes and packs.</p>
<p><a href="https://fernridge.example/spring">Shop the spring collection</a></p>
<p><small><a href="https://fernridge.example/unsubscribe">Unsubscribe</a> · <a href="https://fernridge.example/privacy">Privacy</a></small></p>`

function demoMeetingInvite(seedTime: number): CalendarInvite {
  // 2 is Tuesday, at 10:00 local time. The meeting lies one to seven days ahead of the seed time,
  // and ends 45 × 60,000 = 2,700,000 ms after it starts.
  const start = nextWeekdayAt(seedTime, 2, 10, 0)
  return {
    uid: 'reading-room-materials@haldenworks.example',
    title: 'Reading room: choosing materials',
    start,
    end: start + 45 * MINUTE,
    allDay: false,
    location: '14 Quay Street, 3rd floor · Google Meet',
    organizer: DEMO_ORGANIZER,
    meetingUrl: 'https://meet.google.com/dem-owal-kno',
    method: 'REQUEST',
    sequence: 0,
    status: 'needs-action'
  }
}

/**
 * The UIDs are grouped so that they stay unique: the 100s to 500s are the inboxes of the five
 * accounts in the order of DEMO_ACCOUNTS, the 600s are sent mail and the 700s the archive. The
 * seed time is needed here for the invite only, since ages become dates later.
 */
function seedSpecs(seedTime: number): readonly SeedSpec[] {
  // Taking out a mail that another one answers cuts the conversation: without 603, mail 107 would
  // get no references at all, not even those to 602 and 106.
  return [
    {
      uid: 101,
      accountId: 'demo-gmail',
      from: DEMO_ORGANIZER,
      cc: [{ name: 'Jonas Falk', email: 'jonas.falk@haldenworks.example' }],
      subject: 'Invitation: Reading room: choosing materials',
      ageMinutes: 1,
      seen: false,
      category: 'important',
      labels: ['work'],
      html: ORGANIZER_INVITE_HTML,
      calendar: demoMeetingInvite(seedTime)
    },
    {
      uid: 102,
      accountId: 'demo-gmail',
      from: { name: 'Pelliwick', email: 'hello@pelliwick.example' },
      subject: 'Welcome to Pelliwick',
      ageMinutes: 2,
      seen: false,
      category: 'important',
      labels: ['updates'],
      html: simple(
        'Hi Mara, welcome. Pelliwick reads each new mail for you and puts the gist on top, with a to-do where one is needed.',
        'Press <strong>Reply</strong> and then <strong>write with AI</strong> to have an answer drafted, or <strong>Ask Pelliwick AI</strong>, at the top right, to talk about your inbox.',
        'Everything here is sample mail, so feel free to archive, star and delete as you like.'
      )
    },
    {
      uid: 201,
      accountId: 'demo-outlook',
      from: { name: 'Larkfield Store', email: 'receipts@larkfield.example' },
      subject: 'Your receipt from Larkfield Store',
      ageMinutes: 38,
      seen: false,
      category: 'important',
      labels: ['finance'],
      html: simple(
        'Thank you for your purchase, Mara.',
        'Cloud storage, yearly plan: $29.99, charged to the card ending in 4417.',
        'You find this receipt in your purchase history at any time.'
      ),
      hasListUnsubscribe: false
    },
    {
      uid: 202,
      accountId: 'demo-outlook',
      from: { name: 'Papertrail', email: 'billing@papertrail.example' },
      subject: 'Receipt for your Papertrail subscription',
      ageMinutes: 124,
      seen: false,
      category: 'important',
      labels: ['finance'],
      html: simple('We received your payment of $12.00 for the Studio plan.', 'Your next payment is due in one month.')
    },
    {
      uid: 203,
      accountId: 'demo-outlook',
      from: { name: 'Green Basket', email: 'delivery@greenbasket.example' },
      subject: 'Your groceries arrive between 6 and 7 PM',
      ageMinutes: 142,
      seen: true,
      category: 'important',
      labels: ['updates'],
      html: simple('Your driver has left the store with 14 items.', 'One item was replaced: oat milk, 1 litre.')
    },
    {
      uid: 301,
      accountId: 'demo-icloud',
      from: { name: 'The Harbour Post', email: 'newsletter@harbourpost.example' },
      subject: 'Morning digest: what the new harbour law changes',
      ageMinutes: 176,
      seen: false,
      category: 'important',
      labels: ['ai-news'],
      html: simple(
        'The council voted late last night: from autumn on, the old docks open to the public.',
        'Also today: a language model that reads tide tables, and the return of the night ferry.'
      ),
      hasListUnsubscribe: true
    },
    {
      uid: 204,
      accountId: 'demo-outlook',
      from: { name: 'Copperpay', email: 'notifications@copperpay.example' },
      subject: 'You received a payment from Halden Works',
      ageMinutes: 208,
      seen: true,
      category: 'important',
      labels: ['finance'],
      html: simple(
        'Halden Works paid <strong>$2,400.00</strong> for invoice 1082. The money reaches your bank account in two days.',
        '<a href="https://dashboard.copperpay.example/payments/1082">View the payment</a>'
      )
    },
    {
      uid: 205,
      accountId: 'demo-outlook',
      from: { name: 'Lumen TV', email: 'info@lumentv.example' },
      subject: 'New this week on Lumen TV',
      ageMinutes: 250,
      seen: true,
      category: 'important',
      html: simple('The second season of “Salt and Granite” is here, and three films leave at the end of the month.'),
      hasListUnsubscribe: true
    },
    {
      uid: 206,
      accountId: 'demo-outlook',
      from: { name: 'Makers Corner', email: 'digest@makerscorner.example' },
      subject: 'This week at Makers Corner',
      ageMinutes: 275,
      seen: true,
      category: 'important',
      html: simple(
        'Most read: bending plywood at home without a steam box.',
        'Twelve new answers in threads you follow.'
      ),
      hasListUnsubscribe: true
    },
    {
      uid: 103,
      accountId: 'demo-gmail',
      from: { name: 'Cabin & Coast', email: 'reservations.no-reply@cabinandcoast.example' },
      subject: 'Your stay at Fjord House begins soon',
      ageMinutes: 1560,
      seen: false,
      category: 'important',
      labels: ['travel'],
      html: simple(
        'Fjord House is ready for you from Friday, 3 PM. The itinerary is attached.',
        'We send the door code on the morning of your arrival.'
      ),
      attachments: [
        {
          id: 'demo-itinerary',
          filename: 'Fjord House itinerary.pdf',
          contentType: 'application/pdf',
          size: 184_320,
          inline: false
        }
      ]
    },
    {
      uid: 104,
      accountId: 'demo-gmail',
      from: { name: 'Forgeyard', email: 'notifications@forgeyard.example' },
      subject: 'Build passed: floor-planner, main',
      ageMinutes: 95,
      seen: true,
      category: 'updates',
      labels: ['updates'],
      html: simple('All 214 checks passed in 3 minutes.', 'Latest change: “Snap windows to the grid”.')
    },
    {
      uid: 105,
      accountId: 'demo-gmail',
      from: { name: 'Forgeyard', email: 'security@forgeyard.example' },
      subject: 'New sign-in to your Forgeyard profile',
      ageMinutes: 300,
      seen: false,
      category: 'updates',
      labels: ['updates'],
      html: simple('Someone signed in from a new browser in Gothenburg.', 'If this was you, there is nothing to do.')
    },
    {
      uid: 401,
      accountId: 'demo-yahoo',
      from: { name: 'Nordwing Air', email: 'no-reply@nordwing.example' },
      subject: 'Check-in is open for your flight to Bergen',
      ageMinutes: 1800,
      seen: false,
      category: 'updates',
      labels: ['travel'],
      html: simple('Flight NW 318 leaves on Friday at 9:40 AM.', 'Choose your seat now and skip the queue at the desk.')
    },
    {
      uid: 402,
      accountId: 'demo-yahoo',
      from: { name: 'Fernridge', email: 'offers@fernridge.example' },
      subject: 'Spring sale: 30% off for the trail',
      ageMinutes: 420,
      seen: true,
      category: 'promotions',
      html: SALE_HTML,
      hasListUnsubscribe: true
    },
    {
      uid: 501,
      accountId: 'demo-qq',
      from: { name: 'Model Weekly', email: 'newsletter@modelweekly.example' },
      subject: 'Small models, big week',
      ageMinutes: 540,
      seen: false,
      category: 'promotions',
      labels: ['ai-news'],
      html: simple('Five releases that run on a laptop, and one that runs on a watch.'),
      hasListUnsubscribe: true
    },
    {
      uid: 502,
      accountId: 'demo-qq',
      from: { name: 'Weft & Warp', email: 'marketing@weftandwarp.example' },
      subject: 'Linen shirts: 20% off this weekend',
      ageMinutes: 1860,
      seen: true,
      category: 'promotions',
      html: simple('Six new colours, cut for warm days, at a lower price until Sunday evening.'),
      hasListUnsubscribe: true
    },
    {
      uid: 601,
      accountId: 'demo-gmail',
      folder: 'Sent',
      from: DEMO_USER,
      to: [DEMO_ORGANIZER],
      subject: 'Re: Samples for the reading room',
      ageMinutes: 300,
      seen: true,
      category: 'important',
      html: simple(
        'Hi Priya,',
        'The oak and ash samples are on their way and should reach you tomorrow. I put the lamp catalogue in the same box.',
        'Best,<br>Mara'
      )
    },
    {
      uid: 602,
      accountId: 'demo-gmail',
      folder: 'Sent',
      from: DEMO_USER,
      to: [DEMO_COLLEAGUE],
      subject: 'Checklist for the lamp test',
      ageMinutes: 1680,
      seen: true,
      category: 'important',
      html: simple(
        'Hi Tomas,',
        'Could you run the three lamps through the usual list: heat after an hour, flicker on camera, and how they look beside oak?',
        'Thanks,<br>Mara'
      )
    },
    {
      uid: 106,
      accountId: 'demo-gmail',
      from: DEMO_COLLEAGUE,
      subject: 'Re: Checklist for the lamp test',
      ageMinutes: 1620,
      seen: true,
      category: 'important',
      html: simple('Hi Mara,', 'Happy to. Shall I test them with the dimmer as well?', 'Best,<br>Tomas'),
      answers: 602
    },
    {
      uid: 603,
      accountId: 'demo-gmail',
      folder: 'Sent',
      from: DEMO_USER,
      to: [DEMO_COLLEAGUE],
      subject: 'Re: Checklist for the lamp test',
      ageMinutes: 1600,
      seen: true,
      category: 'important',
      html: simple('Yes, please, at half and at a quarter.', 'Mara'),
      answers: 106
    },
    {
      uid: 107,
      accountId: 'demo-gmail',
      from: DEMO_COLLEAGUE,
      subject: 'Re: Checklist for the lamp test',
      ageMinutes: 1570,
      seen: true,
      category: 'important',
      html: simple(
        'All three pass. The brass one stays coolest, the paper one looks best beside oak.',
        'At a quarter the steel lamp hums a little.',
        'Do you want me to ask the maker about the hum, or shall we drop that lamp from the order?',
        'Tomas'
      ),
      answers: 603
    },
    {
      uid: 701,
      accountId: 'demo-gmail',
      folder: 'Archive',
      from: { name: 'Halden Works Travel', email: 'service@travel.haldenworks.example' },
      subject: 'Confirmed: Hotel Quayside, two nights',
      ageMinutes: 8640,
      seen: true,
      category: 'updates',
      html: simple('Your room at Hotel Quayside is confirmed, breakfast included. Halden Works pays the bill directly.')
    }
  ]
}
