/*
 * Writes the demo's email drafts from templates and streams them word by word under the request's
 * id. The text is complete before the first word goes out, chosen by the mode, the instruction and
 * the mail being answered. A plain reply to the organizer has its own text; anything else is a
 * greeting, a body and a sign-off.
 */
import type { DraftEvent, DraftRequest } from '../../bridge/ai.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { firstName } from '../kit/people.ts'
import { DEMO_ORGANIZER, DEMO_USER, firstWord } from './people.ts'
import { createDemoStreams } from './stream-words.ts'

/**
 * Paragraphs are joined by blank lines, but the sign-off and the name share one entry, so they
 * stay on adjacent lines.
 */
const DEMO_REPLY_TO_ORGANIZER = [
  `Hi ${firstName(DEMO_ORGANIZER)},`,
  'Thank you for the invitation. I will be there in person on Tuesday, with the sample board, a print of the latest floor plan and my ID, and I will come a little early for check-in.',
  'Looking forward to it.',
  `Best,\n${firstName(DEMO_USER)}`
].join('\n\n')

/** Drafts made from a few set phrases, at a model's pace. */
export function createDemoDrafts(): Pick<Bridge['ai'], 'startDraft' | 'cancelDraft' | 'onDraftEvent'> {
  const { streamWords, cancel, subscribe } = createDemoStreams<DraftEvent>()
  return {
    startDraft: async (request) => streamWords(request.requestId, demoDraft(request)),
    cancelDraft: cancel,
    onDraftEvent: subscribe
  }
}

function demoDraft(request: DraftRequest): string {
  const { mode, instruction, original } = request
  // The ready-made reply fits only the organizer's mail, and only while the user has typed no
  // wish; an instruction of spaces counts as none.
  const answersInvitation = mode === 'reply' && original?.from.email === DEMO_ORGANIZER.email
  return answersInvitation && instruction.trim() === '' ? DEMO_REPLY_TO_ORGANIZER : genericDraft(request)
}

function genericDraft(request: DraftRequest): string {
  const { original, style, userName } = request
  const signOff = style === 'formal' || style === 'professional' ? 'Best regards' : 'Best'
  return `Hi ${original ? firstName(original.from) : 'there'},\n\n${genericBody(request)}\n\n${signOff},\n${firstWord(userName)}`
}

/**
 * The first case that fits wins, and a typed wish goes before the mode. “ask for Friday” becomes
 * “Thanks for your note. Ask for Friday.”, with the full stop added only where no end mark is
 * there.
 */
function genericBody({ mode, instruction, original, currentDraft }: DraftRequest): string {
  const wish = instruction.trim()
  if (wish !== '') {
    return `Thanks for your note. ${wish.charAt(0).toUpperCase()}${wish.slice(1)}${/[.!?]$/.test(wish) ? '' : '.'}`
  }
  // An empty draft leaves nothing to rewrite and falls through to the cases below.
  if (mode === 'rewrite' && currentDraft) return currentDraft
  if (original) return `Thanks for your email about “${original.subject}”. I will follow up with the details soon.`
  return 'I wanted to check in with a quick update.'
}
