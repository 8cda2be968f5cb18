/*
 * Answers the demo's chat questions from set phrases and tool calls, picked by patterns in the
 * text where a real assistant would ask a model. A request becomes either a text, streamed in
 * words, or one tool call, sent after a short delay. Once a tool's result comes back as the last
 * turn, the next request turns it into a readable list. The reply is worked out from the turns
 * passed in alone, so a conversation has to be sent whole each time.
 */
import type { AssistantEvent, AssistantMail, AssistantRequest } from '../../bridge/ai.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import type { ToolCall } from '../../shared/tool-call.ts'
import { formatAddress } from '../kit/people.ts'
import { replySubject } from '../store/subjects.ts'
import { firstWord } from './people.ts'
import { createDemoStreams } from './stream-words.ts'

const DEMO_LOOKUP_DELAY_MS = 350

/**
 * The boundaries keep “anything” from counting as “any”. The Chinese words stand outside them,
 * since \b sees no edge between Chinese characters. Without the g flag, test() keeps no position
 * from one request to the next.
 */
const FIND = /\b(?:find|search|look for|show|list|any)\b|找|搜|查/i
const TODOS = /\b(?:to-?dos?|tasks?|schedules?|need to do)\b|待办|日程/i
const DRAFT = /\b(?:draft|reply|respond|write)\b|回复|草稿|写/i
const NEW_EMAIL = /\b(?:new email|new message|email to|write to)\b|新邮件|写信/i

/**
 * Lower case throughout, because searchCall lowers the question's words before it looks them up
 * here.
 */
const FILLER = new Set(
  'find search look for show list any me my the all emails email mail mails messages about from with new recent please related similar other this one'.split(
    ' '
  )
)
const MAX_QUERY_WORDS = 3

const RESULT_LINE = /^\[(m\d+)\] [^·\n]*· From: (.*?)(?: <[^<>\n]*>)? · Subject: ([^·\n]*) ·/gm

/** An assistant that goes by a few words, and looks mail up as the real one does. */
export function createDemoAssistant(): Pick<Bridge['ai'], 'startAssistant' | 'cancelAssistant' | 'onAssistantEvent'> {
  const streams = createDemoStreams<AssistantEvent>()
  return {
    async startAssistant(request) {
      const { requestId } = request
      const reply = demoAssistantReply(request)
      if (typeof reply === 'string') streams.streamWords(requestId, reply)
      else streams.sendLater({ requestId, type: 'tool-call', text: '', call: reply }, DEMO_LOOKUP_DELAY_MS)
    },
    cancelAssistant: streams.cancel,
    onAssistantEvent: streams.subscribe
  }
}

function demoAssistantReply({ turns, allowTools, userName }: AssistantRequest): string | ToolCall {
  const last = turns.at(-1)
  // This has to come first: the question that led to the lookup is still among the turns and would
  // ask for the same tool again.
  if (last?.role === 'tool')
    return last.name === 'list_todos' ? describeTodos(last.result) : describeResults(last.result)
  const questions = turns.filter((turn) => turn.role === 'user')
  const question = questions.at(-1)?.text ?? ''
  // The latest mail of all the user's turns, so a follow-up question that brings no mail still
  // refers to the earlier one.
  const mail = questions.flatMap(({ mails }) => mails).at(-1)
  // Tested before FIND, because “Show my tasks” matches both and means the list of to-dos.
  if (allowTools && TODOS.test(question)) return { name: 'list_todos', arguments: {} }
  // With no mail to talk about, even a question without a search word becomes a search.
  if (allowTools && (FIND.test(question) || !mail)) return searchCall(question, mail)
  if (!mail) return 'I can search your mailbox, read emails and list your schedules. Try “Find emails from Priya”.'
  return DRAFT.test(question) ? draftFor(mail, question, userName) : answerAbout(mail)
}

function searchCall(question: string, mail: AssistantMail | undefined): ToolCall {
  // Two of the panel's own suggestions ask for these, and not for a sender called "this".
  const unread = /\bunread\b/i.test(question)
  const attached = /\battachments?\b/i.test(question)
  // Taking “this week” out leaves “from” without a word after it, so “emails from this week” names
  // no sender.
  const rest = question.replace(/\b(?:unread|attachments?|this week)\b/gi, '')
  const named = /\bfrom\s+([\w.@-]+)/i.exec(rest)?.[1]
  const words = rest
    .toLowerCase()
    .split(/[^\p{L}\p{N}-]+/u)
    .filter((word) => word !== '' && !FILLER.has(word) && word !== named?.toLowerCase())
  const query = words.slice(0, MAX_QUERY_WORDS).join(' ')
  // The mail's own sender is used only if the question holds nothing else to search by: “Show
  // related emails” looks for more from that person, while “Show unread emails” leaves the sender
  // open.
  const from = named ?? (query === '' && rest === question ? mail?.from.email : undefined)
  return {
    name: 'search_mail',
    arguments: {
      ...(query && { query }),
      ...(from && { from }),
      ...(unread && { unread }),
      ...(attached && { has_attachment: true })
    }
  }
}

function describeResults(result: string): string {
  const lines = Array.from(
    result.matchAll(RESULT_LINE),
    ([, ref, sender = '', subject = '']) => `- ${subject.trim()}, from ${sender.trim()} [${ref}]`
  )
  if (lines.length === 0) return 'I found no matching email. Try other words, or the name of a sender.'
  return ['Here is what I found:', ...lines].join('\n')
}

/** The lookup's own first line is written for a model. */
function describeTodos(result: string): string {
  // Drops the heading; a result of that one line means that there are no to-dos.
  const [, ...lines] = result.split('\n')
  return lines.length === 0 ? 'You have no open schedules.' : ['These are your open schedules:', ...lines].join('\n')
}

function answerAbout({ subject, from, ref, summary, text }: AssistantMail): string {
  // Without a summary, the first sentence of the text serves: the split happens after an end mark,
  // and the limit of 1 keeps just the first piece.
  const gist = summary?.join(' ') ?? text.split(/(?<=[.!?])\s/, 1)[0]
  return `**${subject}** is from ${from.name || from.email} [${ref}]. ${gist}`.trim()
}

function draftFor({ subject, from, ref }: AssistantMail, question: string, userName: string): string {
  // A new email gets a subject of its own, while a reply also names the mail it answers by its
  // ref.
  const isNew = NEW_EMAIL.test(question)
  return [
    isNew ? 'Here is a new email for you.' : 'Here is a reply for you.',
    '<draft>',
    `To: ${formatAddress(from)}`,
    ...(isNew ? [`Subject: Follow-up: ${subject}`] : [`Subject: ${replySubject(subject)}`, `In reply to: ${ref}`]),
    '',
    `Hi ${firstWord(from.name || from.email)},`,
    '',
    isNew
      ? `I am following up on “${subject}”: do you have 15 minutes this week to go through the open points?`
      : `Thanks for your email about “${subject}”; I will send you the details shortly.`,
    '',
    'Best,',
    firstWord(userName),
    '</draft>'
  ].join('\n')
}
