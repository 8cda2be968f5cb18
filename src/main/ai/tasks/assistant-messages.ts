/*
 * Renders an assistant request as the chat messages that go to the model. The attached mails of
 * the whole chat go into one context message at the front, and each turn is rendered on its own. A
 * window then picks the latest turns that fit in what the context leaves of the budget, and
 * neighbours of one role are joined last. Text from mails and tools passes through the filtering
 * helpers of `prompt-text.ts`, while the user's words and earlier answers go through `ownText`,
 * which leaves secrets in.
 */
import type { AssistantMail, AssistantRequest, AssistantRequestTurn } from '../../../bridge/ai.ts'
import {
  MAX_ASSISTANT_MAIL_CHARS,
  MAX_ASSISTANT_MAILS,
  MAX_ASSISTANT_TOOL_RESULT_CHARS
} from '../../../shared/ai-limits.ts'
import { shownSubject } from '../../../shared/shown-subject.ts'
import type { ToolCall } from '../../../shared/tool-call.ts'
import type { ChatMessage } from '../model/chat.ts'
import { formatAddress, formatAddressList, formatLocalDateTime } from '../prompt-formats.ts'
import {
  ownText,
  type PromptText,
  prompt,
  promptBody,
  promptLine,
  promptLines,
  promptMailLine,
  promptText
} from '../prompt-text.ts'
import { withCodes } from '../text/mail-body.ts'
import { TOOL_LIMIT_NOTE } from './assistant-prompt.ts'
import { TOOL_CALL_CLOSE, TOOL_CALL_OPEN } from './tool-calls.ts'

/**
 * Not a hard ceiling: the context and the last question with what follows it are sent even when
 * they exceed it. Only earlier exchanges are dropped to keep to it.
 */
const MAX_PROMPT_CHARS = 150_000
const MAX_PROMPT_MESSAGES = 40
const MAX_HEADER_CHARS = 1000
const MAX_MAIL_TEXT = MAX_ASSISTANT_MAIL_CHARS + 2000
const MAX_TOOL_RESULT = MAX_ASSISTANT_TOOL_RESULT_CHARS + 2000
const MAX_TOOL_NAME_CHARS = 40
const MAX_REF_CHARS = 10

/** An earlier answer keeps its draft, so that the user can ask for changes; no mail may bring one. */
const ASSISTANT_TAGS = ['context', 'email', 'tool_call', 'tool_result']
const UNTRUSTED_TAGS = [...ASSISTANT_TAGS, 'draft']

interface RenderedMessage extends ChatMessage {
  /** The user typed it; a tool's result only has their role. */
  readonly fromUser: boolean
}

/** What follows the system message: who asks and when, the attached mails, and as much of the chat as fits. */
export function buildAssistantMessages(request: AssistantRequest): readonly ChatMessage[] {
  // Built first because its length decides how much chat fits: a context of 30,000 characters
  // leaves a little under 120,000.
  const context = contextBlock(request, attachedMails(request.turns))
  const budget = MAX_PROMPT_CHARS - context.length - TOOL_LIMIT_NOTE.length
  // The window normally opens with a user's question, so merging joins that question to the
  // context. The closing note likewise joins a tool result or question before it.
  return mergeSameRole([
    { role: 'user', content: context },
    ...recentWindow(request.turns.map(renderTurn), budget, MAX_PROMPT_MESSAGES),
    ...(request.allowTools ? [] : [{ role: 'user', content: TOOL_LIMIT_NOTE } as const])
  ])
}

/** Of the whole chat, so that a mail stays known when the question that brought it no longer fits. */
function attachedMails(turns: readonly AssistantRequestTurn[]): readonly AssistantMail[] {
  const mails = turns.flatMap((turn) => (turn.role === 'user' ? turn.mails : []))
  // The first mail with a ref wins, and the cap comes after the duplicates are gone, so they take
  // up no places: m1, m2, m1 counts as two.
  return mails
    .filter((mail, index) => mails.findIndex(({ ref }) => ref === mail.ref) === index)
    .slice(0, MAX_ASSISTANT_MAILS)
}

function contextBlock(
  { now, userName, userEmail, language }: AssistantRequest,
  mails: readonly AssistantMail[]
): PromptText {
  const user = userEmail === '' ? userName.trim() || 'unknown' : formatAddress({ name: userName, email: userEmail })
  // `prompt` accepts no plain string, so `language` gets in only because its type is narrower than
  // that. The mails stand after the closing context tag, each set off by an empty line.
  return promptLines(
    '<context>',
    prompt`Now: ${formatLocalDateTime(now)}`,
    prompt`User: ${header(user)}`,
    prompt`Preferred language: ${language}`,
    prompt`Attached emails: ${mails.length === 0 ? 'none' : refsOf(mails)}`,
    '</context>',
    ...mails.map((mail) => promptLines('', renderMail(mail)))
  )
}

function renderMail({ ref, from, to, date, subject, summary = [], text }: AssistantMail): PromptText {
  // The codes are gathered from body and subject together before any line is made, so that `line`
  // can hide in the subject or summary a code that the body gives away.
  const words = withCodes({ text: text.trim(), truncated: false }, { subject })
  const line = (told: string) => promptMailLine(told, words, UNTRUSTED_TAGS, MAX_HEADER_CHARS)
  const summaryLines = summary.map((each) => prompt`- ${line(each)}`)
  return promptLines(
    prompt`<email ref="${safeRef(ref)}">`,
    prompt`From: ${header(formatAddress(from))}`,
    prompt`To: ${header(formatAddressList(to))}`,
    prompt`Date: ${formatLocalDateTime(date)}`,
    prompt`Subject: ${line(shownSubject(subject))}`,
    ...(summary.length === 0 ? [] : [promptLines('Summary:', ...summaryLines)]),
    '',
    words.text === '' ? prompt`(no text)` : promptBody(words, UNTRUSTED_TAGS, MAX_MAIL_TEXT).text,
    '</email>'
  )
}

function renderTurn(turn: AssistantRequestTurn): RenderedMessage {
  switch (turn.role) {
    case 'user': {
      const note = turn.mails.length === 0 ? [] : [prompt`(Attached ${refsOf(turn.mails)} with this message.)`]
      return { role: 'user', fromUser: true, content: promptLines(...note, ownText(turn.text, ASSISTANT_TAGS)) }
    }
    case 'assistant': {
      const text = turn.text === '' ? [] : [ownText(turn.text, ASSISTANT_TAGS)]
      const call = turn.toolCall ? [renderCall(turn.toolCall)] : []
      return { role: 'assistant', fromUser: false, content: promptLines(...text, ...call) }
    }
    case 'tool': {
      // Quotes and angle brackets become underscores too, so the name can't break out of the
      // attribute: "Search mail" gives `search_mail`.
      const name = turn.name.toLowerCase().replace(/\W+/g, '_').slice(0, MAX_TOOL_NAME_CHARS)
      const content = promptLines(
        prompt`<tool_result name="${ownText(name, [])}">`,
        promptText(turn.result.trim(), UNTRUSTED_TAGS, MAX_TOOL_RESULT),
        '</tool_result>'
      )
      return { role: 'user', fromUser: false, content }
    }
  }
}

function renderCall(call: ToolCall): PromptText {
  // An argument that holds `</tool_call>` would otherwise end the call early. In JSON the escape
  // stands for the same character, so the arguments keep their meaning.
  const json = JSON.stringify({ name: call.name, arguments: call.arguments }).replaceAll('<', '\\u003c')
  return prompt`${TOOL_CALL_OPEN}${ownText(json, ASSISTANT_TAGS)}${TOOL_CALL_CLOSE}`
}

/** The last question with all that follows it, whatever its size, and as many whole exchanges before it as fit. */
function recentWindow(messages: readonly RenderedMessage[], budget: number, maxCount: number): readonly ChatMessage[] {
  let start = messages.findLastIndex(({ fromUser }) => fromUser)
  // Without a question from the user there is no place to cut, so everything is sent and neither
  // limit applies.
  if (start === -1) return messages
  let total = messages.slice(start).reduce((sum, { content }) => sum + content.length, 0)
  // Walks back from the last question, but moves the start only on reaching another question. With
  // sizes 50, 30, 20, 10, 10, questions at 0, 2 and 4 and a budget of 100, the total is 40 at
  // index 2 and 70 at index 1, then 120 at index 0. The window starts at 2: the answer at 1 would
  // fit, but not its question.
  for (const [index, { content, fromUser }] of [...messages.slice(0, start).entries()].reverse()) {
    total += content.length
    if (total > budget || messages.length - index > maxCount) break
    if (fromUser) start = index
  }
  return messages.slice(start)
}

/** Some models refuse two messages of one role in a row. */
function mergeSameRole(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const merged: ChatMessage[] = []
  for (const { role, content } of messages) {
    const before = merged.at(-1)?.role === role ? merged.pop() : undefined
    // Builds a new object, which leaves the input as it was and drops `fromUser` from what is
    // sent.
    merged.push({ role, content: before ? promptLines(before.content, '', content) : content })
  }
  return merged
}

function header(text: string): PromptText {
  return promptLine(text, UNTRUSTED_TAGS, MAX_HEADER_CHARS)
}

function refsOf(mails: readonly AssistantMail[]): PromptText {
  return ownText(mails.map(({ ref }) => safeRef(ref)).join(', '), [])
}

/**
 * Used for the email tag and for every list of refs alike, so that the model sees one spelling:
 * `m-12"` becomes `m12` in both.
 */
function safeRef(ref: string): PromptText {
  return ownText(ref.replace(/[^a-z\d]/gi, '').slice(0, MAX_REF_CHARS), [])
}
