/*
 * Validates and normalises the arguments of mail requests. Small building blocks for ids, cursors,
 * addresses and message references are combined into request schemas, and `satisfies` ties these
 * to the types of the bridge, so that a mismatch between the two fails to compile. Some schemas
 * also rewrite what they accept: addresses are trimmed, file names and types cleaned, unusable
 * thread ids dropped. Callers must therefore go on with the parsed value, not with the one they
 * passed in.
 */
import { z } from 'zod'
import type { OAuthConnectInput } from '../../bridge/accounts.ts'
import type {
  AttachmentRequest,
  FetchOlderRequest,
  FlagChange,
  ForwardedAttachments,
  InlineContentRequest,
  MailDateRange,
  MoveRequest,
  OutgoingAttachment,
  RsvpRequest,
  SendRequest,
  SyncRequest
} from '../../bridge/mail.ts'
import {
  MAX_COMPOSE_ATTACHMENT_BYTES,
  MAX_COMPOSE_ATTACHMENTS,
  TOO_LARGE_TOTAL_MESSAGE
} from '../../shared/attachment-limits.ts'
import { MAX_LOCATION_CHARS, MAX_TITLE_CHARS } from '../../shared/calendar/calendar-invite.ts'
import { isValidEmail, type MailAddress, withAsciiDomain } from '../../shared/email-address.ts'
import { MADE_UP_ID_HOST } from '../../shared/mail-ids.ts'
import { MAX_INLINE_CIDS, MAX_MESSAGE_ID_CHARS } from '../../shared/mail-limits.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { safeFilename } from '../../shared/safe-filename.ts'
import {
  MAX_OUTGOING_BODY_CHARS,
  MAX_OUTGOING_SUBJECT_CHARS,
  MAX_RECIPIENT_NAME_CHARS,
  MAX_RECIPIENTS
} from '../../shared/send-rules.ts'
import { trimReferences } from '../../shared/trim-references.ts'
import { MAX_PAGE_SIZE, MAX_RECONCILED } from './limits.ts'

/**
 * UIDs in IMAP are unsigned 32-bit numbers, and 0 is not one of them.
 */
const MAX_UID = 0xffff_ffff
const MAX_LISTED_MESSAGES = 10_000

/** The last moment that a date can hold, less a day for the time zone. */
const MAX_MAIL_TIME = 8.64e15 - 86_400_000

/**
 * Takes lower case only, so a type is lowered before the test. Parameters do not fit: 'text/plain;
 * charset=utf-8' fails at the semicolon.
 */
const MIME_TYPE = /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/

const text = (maxLength: number, minLength = 0) => z.string().min(minLength).max(maxLength)

export const accountIdSchema = text(200, 1)
export const folderSchema = text(1000, 1)
const uidSchema = z.int().min(1).max(MAX_UID)
export const uidsSchema = z.array(uidSchema).max(MAX_LISTED_MESSAGES)
/** 0 stands for none, as on messages of the Gmail API. */
const legacyUidSchema = z.int().min(0).max(MAX_UID)
export const uidValiditySchema = z.int().min(0)
/**
 * The pattern alone would let an empty string through; the minimum of 1 rules that out.
 */
const gmailMessageIdSchema = text(300, 1).regex(/^\S*$/)
export const gmailMessageIdsSchema = z.array(gmailMessageIdSchema).max(MAX_LISTED_MESSAGES)
const gmailCursorSchema = text(1_000_000, 1).regex(/^[^\r\n]*$/)
export const requestIdSchema = text(100, 1).regex(/^[\w-]*$/)
const pageLimitSchema = z.int().min(1).max(MAX_PAGE_SIZE)

/**
 * The steps for the address run in this order: outer spaces go, the domain is put into its ASCII
 * form, and only then is the result judged. A check placed earlier would judge a text other than
 * the one handed on.
 */
const addressSchema = z.object({
  name: text(MAX_RECIPIENT_NAME_CHARS)
    .regex(/^[^\r\n]*$/, 'must be a single line')
    .exactOptional(),
  email: z.string().trim().overwrite(withAsciiDomain).refine(isValidEmail, 'Invalid email address')
}) satisfies z.ZodType<MailAddress>

const recipientsSchema = z.array(addressSchema).max(MAX_RECIPIENTS)

/**
 * With `exactOptional` a field may be missing, but one that is present and undefined is refused.
 * Keys not listed here are dropped without an error.
 */
export const syncRequestSchema = z.object({
  accountId: accountIdSchema,
  folder: folderSchema,
  uidValidity: uidValiditySchema.exactOptional(),
  sinceUid: z.int().min(0).exactOptional(),
  limit: pageLimitSchema.exactOptional(),
  reconcileUids: z.array(z.int().positive()).max(MAX_RECONCILED).exactOptional(),
  missedIds: z.array(gmailMessageIdSchema).max(MAX_RECONCILED).exactOptional(),
  gmailHistoryId: gmailCursorSchema.exactOptional(),
  reconcileGmailMessageIds: z.array(gmailMessageIdSchema).max(MAX_RECONCILED).exactOptional(),
  gmailRelist: z.literal(true).exactOptional(),
  markReadBefore: z.int().positive().exactOptional()
}) satisfies z.ZodType<SyncRequest>

/**
 * A beforeUid of 0 means that there is no IMAP position, which is accepted only along with a
 * uidValidity of 0. So 0 with 0 passes and 120 with 7 passes, but 0 with 7 is refused at
 * `beforeUid`.
 */
export const fetchOlderRequestSchema = z
  .object({
    accountId: accountIdSchema,
    folder: folderSchema,
    uidValidity: uidValiditySchema,
    beforeUid: legacyUidSchema,
    gmailPageToken: gmailCursorSchema.exactOptional(),
    limit: pageLimitSchema.exactOptional(),
    idle: z.literal(true).exactOptional(),
    dateRange: z
      .strictObject({ since: z.number().exactOptional(), before: z.number().exactOptional() })
      .refine(isValidMailDateRange, 'Choose a valid date range')
      .exactOptional()
  })
  .refine(({ beforeUid, uidValidity }) => beforeUid !== 0 || uidValidity === 0, {
    path: ['beforeUid'],
    message: 'Choose a valid history cursor'
  }) satisfies z.ZodType<FetchOlderRequest>

/**
 * Either end may be left open. Times must be whole numbers within what a date can hold, and the
 * range must not be empty: since 1000 and before 1000 fails, before 1001 passes.
 */
function isValidMailDateRange({ since, before }: MailDateRange): boolean {
  const isMailTime = (time: number | undefined) =>
    time === undefined || (Number.isInteger(time) && Math.abs(time) < MAX_MAIL_TIME)
  if (!isMailTime(since) || !isMailTime(before)) return false
  return since === undefined || before === undefined || since < before
}

/** The fields that name one message on its server. */
const messageReference = {
  accountId: accountIdSchema,
  folder: folderSchema,
  uid: legacyUidSchema,
  uidValidity: uidValiditySchema,
  gmailMessageId: gmailMessageIdSchema.exactOptional()
}

const attachmentIdSchema = text(300, 1)

export const attachmentRequestSchema = z.object({
  ...messageReference,
  attachmentId: attachmentIdSchema,
  action: z.enum(['preview', 'save'])
}) satisfies z.ZodType<AttachmentRequest>

/**
 * Strict, unlike the attachment request: an unknown key is refused here rather than dropped.
 */
export const inlineContentRequestSchema = z.strictObject({
  ...messageReference,
  cids: z.array(text(512, 1)).max(MAX_INLINE_CIDS),
  body: z.boolean(),
  requestId: requestIdSchema.exactOptional()
}) satisfies z.ZodType<InlineContentRequest>

/**
 * A flag that is left out stays out of the result, so it can be told from one set to false. An
 * empty object passes too.
 */
export const flagChangeSchema = z.object({
  seen: z.boolean().exactOptional(),
  flagged: z.boolean().exactOptional(),
  answered: z.boolean().exactOptional()
}) satisfies z.ZodType<FlagChange>

/** Never empty: a search for nothing finds any message. */
export const messageIdSchema = text(MAX_MESSAGE_ID_CHARS).min(1)

/**
 * A target is either one of four roles or an object with a folder path, so a folder that happens
 * to be called 'trash' cannot be mistaken for the role.
 */
export const moveRequestSchema = z.object({
  accountId: accountIdSchema,
  folder: folderSchema,
  uids: uidsSchema,
  gmailMessageIds: gmailMessageIdsSchema.exactOptional(),
  target: z.union([z.enum(['archive', 'trash', 'inbox', 'junk']), z.strictObject({ path: folderSchema })]),
  uidValidity: uidValiditySchema.exactOptional(),
  resumed: z.literal(true).exactOptional()
}) satisfies z.ZodType<MoveRequest>

const outgoingAttachmentSchema = z.object({
  filename: text(1000).transform(safeFilename),
  contentType: text(300).transform((type) => {
    // A type that does not fit becomes an empty string, and the file is still accepted.
    const lowerCase = type.toLowerCase()
    return MIME_TYPE.test(lowerCase) ? lowerCase : ''
  }),
  content: z
    .custom<Uint8Array>((value) => value instanceof Uint8Array)
    .refine(({ byteLength }) => byteLength <= MAX_COMPOSE_ATTACHMENT_BYTES, 'File too large')
}) satisfies z.ZodType<OutgoingAttachment>

/**
 * Two files can each keep to the limit and still exceed it together, so the sum is checked as
 * well.
 */
const outgoingAttachmentsSchema = z
  .array(outgoingAttachmentSchema)
  .max(MAX_COMPOSE_ATTACHMENTS)
  .refine((files) => totalBytes(files) <= MAX_COMPOSE_ATTACHMENT_BYTES, TOO_LARGE_TOTAL_MESSAGE)

export function totalBytes(files: readonly OutgoingAttachment[]): number {
  return files.reduce((total, { content }) => total + content.byteLength, 0)
}

/**
 * A forward without files has to leave out the whole object, since an empty list of ids is
 * refused.
 */
const forwardedAttachmentsSchema = z.object({
  ...messageReference,
  attachmentIds: z.array(attachmentIdSchema).min(1).max(MAX_COMPOSE_ATTACHMENTS),
  messageId: text(MAX_MESSAGE_ID_CHARS).exactOptional()
}) satisfies z.ZodType<ForwardedAttachments>

const bodySchema = text(MAX_OUTGOING_BODY_CHARS)

/**
 * The recipient check covers the three lists together, so mail with only a bcc passes; its error
 * is filed under `to`. `inReplyTo` and the entries of `references` are taken as unknown, so that a
 * wrong type among them cannot fail the parse. The last step sorts them out, and does so before
 * trimming, so that unusable ids take no place from usable ones.
 */
export const sendRequestSchema = z
  .object({
    accountId: accountIdSchema,
    messageId: text(MAX_MESSAGE_ID_CHARS)
      .regex(/^<[\w.-]+@[\w.-]+>$/)
      .exactOptional(),
    to: recipientsSchema,
    cc: recipientsSchema,
    bcc: recipientsSchema,
    subject: text(MAX_OUTGOING_SUBJECT_CHARS).transform((subject) => subject.replace(/[\r\n]+/g, ' ')),
    html: bodySchema,
    text: bodySchema,
    inReplyTo: z.unknown().optional(),
    references: z.array(z.unknown()).exactOptional(),
    gmailThreadId: gmailMessageIdSchema.exactOptional(),
    attachments: outgoingAttachmentsSchema.exactOptional(),
    forwarded: forwardedAttachmentsSchema.exactOptional()
  })
  .refine(({ to, cc, bcc }) => to.length + cc.length + bcc.length > 0, {
    path: ['to'],
    message: 'Add at least one recipient'
  })
  // Ids that came with odd mail must not keep its answer from being sent: they are left out.
  .transform(({ inReplyTo, references, ...request }) => ({
    ...request,
    ...(isUsableMessageId(inReplyTo) && { inReplyTo }),
    ...(references && { references: trimReferences(references.filter(isUsableMessageId)) })
  })) satisfies z.ZodType<SendRequest>

function isUsableMessageId(value: unknown): value is string {
  return (
    typeof value === 'string' && value.length <= MAX_MESSAGE_ID_CHARS && /^\S+$/.test(value) && !namesItsPlace(value)
  )
}

/** Earlier versions made a missing Message-ID of account, folder and UID, which are nobody else's business. */
function namesItsPlace(messageId: string): boolean {
  // Both signs are needed: a made-up id without a colon stays usable, and so does an id with a
  // colon on another host.
  return messageId.includes(':') && messageId.toLowerCase().endsWith(`@${MADE_UP_ID_HOST}>`)
}

const calendarInviteSchema = z.object({
  uid: text(1000),
  title: text(MAX_TITLE_CHARS),
  start: z.number(),
  end: z.number(),
  allDay: z.boolean(),
  location: text(MAX_LOCATION_CHARS).exactOptional(),
  description: text(100_000).exactOptional(),
  organizer: addressSchema.exactOptional(),
  meetingUrl: text(4000).exactOptional(),
  method: text(50),
  sequence: z.int().min(0),
  status: z.enum(['needs-action', 'accepted', 'tentative', 'declined']),
  recurrenceId: text(1000).exactOptional()
}) satisfies z.ZodType<CalendarInvite>

/**
 * The answer cannot be 'needs-action', which the invite itself may still carry as its status.
 */
export const rsvpRequestSchema = z.object({
  accountId: accountIdSchema,
  mailId: text(2000, 1),
  status: z.enum(['accepted', 'tentative', 'declined']),
  invite: calendarInviteSchema,
  attendee: addressSchema,
  gmailThreadId: gmailMessageIdSchema.exactOptional()
}) satisfies z.ZodType<RsvpRequest>

export const oauthConnectSchema = z.object({
  provider: z.enum(['gmail', 'outlook']),
  email: z.string().trim().refine(isValidEmail, 'Enter a valid email address').exactOptional(),
  accountId: accountIdSchema.exactOptional()
}) satisfies z.ZodType<OAuthConnectInput>
