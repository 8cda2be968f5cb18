import { z } from 'zod'
import {
  type AssistantRequest,
  type DigestRequest,
  type DiscoverLabelsRequest,
  type DraftRequest,
  type EditTextRequest,
  type ExplainRequest,
  type ReplyDraftRequest,
  TARGET_LANGUAGES,
  type TranslateRequest,
  WRITING_STYLES
} from '../../../bridge/ai.ts'
import {
  AI_LABEL_LIMITS,
  AI_MAIL_LIMITS,
  MAX_ASSISTANT_MAIL_CHARS,
  MAX_ASSISTANT_MAILS,
  MAX_ASSISTANT_MESSAGE_CHARS,
  MAX_ASSISTANT_TOOL_ARGUMENTS_CHARS,
  MAX_ASSISTANT_TOOL_NAME_CHARS,
  MAX_ASSISTANT_TOOL_RESULT_CHARS,
  MAX_ASSISTANT_TURNS,
  MAX_DRAFT_INSTRUCTION_CHARS,
  MAX_EXPLAIN_CHARS,
  MAX_EXPLAIN_CONTEXT_CHARS,
  MAX_LABEL_SAMPLE_MAILS,
  MAX_LABEL_SAMPLE_TEXT,
  MAX_REPLY_INSTRUCTIONS_CHARS,
  MAX_TEXT_EDIT_CHARS,
  MAX_TEXT_EDIT_INSTRUCTION_CHARS,
  MAX_TRANSLATE_CHUNK_CHARS
} from '../../../shared/ai-limits.ts'
import { LABEL_COLORS } from '../../../shared/insight.ts'
import { REPLY_LENGTHS, REPLY_REQUEST_NAME, REPLY_TONES } from '../../../shared/reply-options.ts'
import { payload } from '../register-request.ts'

// Where a limit has something added, the page aims at the limit and may overshoot to end a word or a mark.

const upTo = (max: number) => z.string().max(max)
const filled = (max: number) => z.string().min(1).max(max)

const targetLanguage = z.enum(TARGET_LANGUAGES)
const summaryLanguage = z.enum(['auto', ...TARGET_LANGUAGES])
const requestId = filled(200)
const mailId = filled(AI_MAIL_LIMITS.id)
const line = upTo(AI_MAIL_LIMITS.line)
const body = upTo(AI_MAIL_LIMITS.body)
const address = z.object({ name: upTo(AI_MAIL_LIMITS.address).exactOptional(), email: upTo(AI_MAIL_LIMITS.address) })
const addresses = z.array(address).max(AI_MAIL_LIMITS.recipients)
const userName = upTo(AI_MAIL_LIMITS.userName)
const flag = z.boolean().exactOptional()

const headers = { subject: line, from: address, to: addresses, date: z.number() }
const bodies = { html: body.exactOptional(), text: body.exactOptional() }
const user = { now: z.number(), userName, userEmail: upTo(AI_MAIL_LIMITS.address) }

const invitation = z.object({
  uid: upTo(AI_MAIL_LIMITS.id),
  title: line,
  start: z.number(),
  end: z.number(),
  allDay: z.boolean(),
  location: line.exactOptional(),
  description: upTo(AI_MAIL_LIMITS.inviteDescription).exactOptional(),
  organizer: address.exactOptional(),
  meetingUrl: line.exactOptional(),
  method: upTo(AI_MAIL_LIMITS.inviteMethod),
  sequence: z.number(),
  status: z.enum(['needs-action', 'accepted', 'tentative', 'declined'])
})

const label = z.object({
  id: filled(AI_LABEL_LIMITS.id),
  name: upTo(AI_LABEL_LIMITS.name),
  description: upTo(AI_LABEL_LIMITS.description),
  color: z.enum(LABEL_COLORS)
})

const digest: z.ZodType<DigestRequest> = z.object({
  mail: z.object({
    id: mailId,
    ...headers,
    ...bodies,
    hasListUnsubscribe: z.boolean(),
    calendar: invitation.exactOptional()
  }),
  labels: z.array(label).max(AI_LABEL_LIMITS.count),
  language: summaryLanguage,
  ...user,
  userRequested: flag
})

const discoverLabels: z.ZodType<DiscoverLabelsRequest> = z.object({
  mails: z
    .array(z.object({ id: mailId, subject: line, from: address, text: upTo(MAX_LABEL_SAMPLE_TEXT) }))
    .min(1)
    .max(MAX_LABEL_SAMPLE_MAILS),
  language: summaryLanguage
})

const translate: z.ZodType<TranslateRequest> = z.object({
  text: filled(MAX_TRANSLATE_CHUNK_CHARS + 2000),
  language: targetLanguage
})

const editedText = filled(MAX_TEXT_EDIT_CHARS + 2000)

const editText: z.ZodType<EditTextRequest> = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['polish', 'grammar', 'shorter']), text: editedText }),
  z.object({
    action: z.literal('custom'),
    text: editedText,
    instruction: z.string().trim().min(1).max(MAX_TEXT_EDIT_INSTRUCTION_CHARS)
  })
])

const explain: z.ZodType<ExplainRequest> = z.object({
  text: filled(MAX_EXPLAIN_CHARS + 1000),
  context: upTo(MAX_EXPLAIN_CONTEXT_CHARS + 1000).exactOptional(),
  language: targetLanguage
})

const draftReply: z.ZodType<ReplyDraftRequest> = z.object({
  mail: z.object({ ...headers, cc: addresses, ...bodies }),
  tone: z.enum(REPLY_TONES),
  length: z.enum(REPLY_LENGTHS),
  language: summaryLanguage,
  optional: z.boolean(),
  instructions: upTo(MAX_REPLY_INSTRUCTIONS_CHARS),
  reasonLanguage: summaryLanguage,
  ...user,
  userRequested: flag,
  force: flag
})

const draft: z.ZodType<DraftRequest> = z.object({
  requestId,
  mode: z.enum(['reply', 'forward', 'new', 'rewrite']),
  instruction: upTo(MAX_DRAFT_INSTRUCTION_CHARS),
  style: z.enum(WRITING_STYLES),
  language: summaryLanguage,
  original: z.object({ subject: line, from: address, date: z.number(), text: body }).exactOptional(),
  currentDraft: upTo(1_000_000).exactOptional(),
  userName
})

const attachedMail = z.object({
  ref: z.string().regex(/^m\d{1,4}$/),
  ...headers,
  text: upTo(MAX_ASSISTANT_MAIL_CHARS + 2000),
  summary: z.array(line).max(10).exactOptional()
})

const toolName = upTo(MAX_ASSISTANT_TOOL_NAME_CHARS)

const toolCall = z.object({
  name: toolName,
  arguments: z
    .record(z.string(), z.unknown())
    .refine(
      (values) => JSON.stringify(values).length <= MAX_ASSISTANT_TOOL_ARGUMENTS_CHARS,
      'tool arguments are too long'
    )
})

const turn = z.discriminatedUnion('role', [
  z.object({
    role: z.literal('user'),
    text: upTo(MAX_ASSISTANT_MESSAGE_CHARS + 1000),
    mails: z.array(attachedMail).max(MAX_ASSISTANT_MAILS)
  }),
  z.object({ role: z.literal('assistant'), text: upTo(1_000_000), toolCall: toolCall.exactOptional() }),
  z.object({ role: z.literal('tool'), name: toolName, result: upTo(MAX_ASSISTANT_TOOL_RESULT_CHARS + 2000) })
])

const assistant: z.ZodType<AssistantRequest> = z.object({
  requestId,
  turns: z.array(turn).min(1).max(MAX_ASSISTANT_TURNS),
  language: targetLanguage,
  ...user,
  allowTools: z.boolean()
})

/** The arguments of the requests that go to a model, by the name of the bridge's method. */
export const TASK_PAYLOADS = {
  digest: payload(['digest request', digest]),
  discoverLabels: payload(['label discovery request', discoverLabels]),
  translate: payload(['translate request', translate]),
  editText: payload(['text edit request', editText]),
  explain: payload(['explain request', explain]),
  draftReply: payload([REPLY_REQUEST_NAME, draftReply]),
  startDraft: payload(['draft request', draft]),
  cancelDraft: payload(['draft id', requestId]),
  startAssistant: payload(['assistant request', assistant]),
  cancelAssistant: payload(['assistant request id', requestId])
}
