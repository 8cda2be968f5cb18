import { OVERHANG_CHARS } from '../../shared/secrets/halved-secrets.ts'
import { hideCodes, UNKNOWN_MAIL } from '../../shared/secrets/hide-codes.ts'
import { type Placeholders, redactSecrets } from '../../shared/secrets/hide-secrets.ts'
import { normalizeText, withoutInvisible } from '../../shared/secrets/normalize-text.ts'
import { cutText, squashWhitespace } from '../../shared/text.ts'
import { type MailWords, withCodes } from './text/mail-body.ts'
import { breakChatMarks, neutralizeTags } from './text/neutralize-tags.ts'

declare const checked: unique symbol

/** Text that a model may see. Only this file makes it, so raw mail in a prompt doesn't compile. */
export type PromptText = string & { readonly [checked]: true }

/** The names of the tags that give a prompt its structure. No text inside may open or close one. */
export type PromptTags = readonly string[]

export interface PromptPart {
  readonly text: PromptText
  readonly truncated: boolean
}

export const MAX_BODY_CHARS = 60_000
const MAX_UNTRUSTED_CHARS = 80_000
const TRUNCATION_MARKER = '[truncated]'

/** Words that others wrote: a header, a tool's result, anything from a mail. */
export function promptText(text: string, tags: PromptTags, max = MAX_UNTRUSTED_CHARS): PromptText {
  return admit(withCodes({ text, truncated: false }, UNKNOWN_MAIL), tags, max).text
}

/** The same on one line. */
export function promptLine(text: string, tags: PromptTags, max?: number): PromptText {
  return squashWhitespace(promptText(text, tags, max)) as PromptText
}

/** The subject, or a link's words: one line of a mail, without the codes that the rest of it tells of. */
export function promptMailLine(
  text: string,
  { codes }: MailWords,
  tags: PromptTags,
  max = MAX_UNTRUSTED_CHARS
): PromptText {
  return squashWhitespace(admit({ text, truncated: false, codes }, tags, max).text) as PromptText
}

/** A mail's body as `rawBody` reads it; "(empty)" when it has none. */
export function promptBody(body: MailWords, tags: PromptTags, max = MAX_BODY_CHARS): PromptPart {
  const { text, truncated } = admit(body, tags, max)
  return { text: (text.trim() || '(empty)') as PromptText, truncated }
}

/** What the user wrote to the model, such as an instruction. It is sent as written, secrets included. */
export function ownText(text: string, tags: PromptTags): PromptText {
  return neutralizeTags(text.toWellFormed(), tags) as PromptText
}

/** The user's own draft: as `ownText`, but no longer than a mail's body. */
export function ownBody(text: string, tags: PromptTags): PromptPart {
  const truncated = text.length > MAX_BODY_CHARS
  return { text: ownText(truncated ? cutAndMark(text, MAX_BODY_CHARS) : text, tags), truncated }
}

/** Text that comes back in the answer and is kept: its letters stay as they are, and `secrets` can restore it. */
export function keptText(text: string, tags: PromptTags, secrets: Placeholders): PromptText {
  return ownText(secrets.hide(text), tags)
}

/** The value's type if it is checked text, a number or a literal of the source; no type at all for any other string. */
type Fit<Value> = Value extends PromptText | number
  ? Value
  : Value extends string
    ? Record<never, never> extends Record<Value, true>
      ? never
      : Value
    : never

type AllFit<Values extends readonly unknown[]> = Values & { [Index in keyof Values]: Fit<Values[Index]> }

/** The program's own words, with checked text between them. */
export function prompt<Values extends readonly (string | number)[]>(
  words: TemplateStringsArray,
  ...values: AllFit<Values>
): PromptText {
  return String.raw({ raw: words }, ...values) as PromptText
}

export function promptLines<Lines extends readonly string[]>(...lines: AllFit<Lines>): PromptText {
  return lines.join('\n') as PromptText
}

type PromptJson = PromptText | number | readonly PromptJson[] | { readonly [key: string]: PromptJson }

/** Checked text as JSON, for a prompt that has its structure from that. */
export function promptJson(value: PromptJson): PromptText {
  return JSON.stringify(value) as PromptText
}

/** A line for the model when a part, such as the "email body", was cut; otherwise none. */
export function truncationNote<What extends string>(truncated: boolean, what: What & Fit<What>): readonly PromptText[] {
  const limit = MAX_BODY_CHARS.toLocaleString('en-US')
  const note = `Note: the ${what} was cut at ${limit} characters, where it says ${TRUNCATION_MARKER}. Work from the visible part.`
  return truncated ? [note as PromptText] : []
}

/**
 * The one way in for outside text, and the order matters: a code in full-width digits is only found once it is
 * normalised, and a card number only while it is whole.
 */
function admit(words: MailWords, tags: PromptTags, max: number): PromptPart {
  const reach = max + OVERHANG_CHARS
  const visible = withoutInvisible(words.text)
  const plain = normalizeText(visible, reach)
  const hidden = hideCodes(redactSecrets(cutText(plain, reach)), words.codes)
  const overhangs = Math.max(visible.length, plain.length) > reach
  // Markers are shorter than most secrets, and must not draw the end of the overhang into view.
  const cap = overhangs ? Math.max(0, Math.min(max, hidden.length - OVERHANG_CHARS)) : max
  const truncated = words.truncated || overhangs || hidden.length > cap
  const cut = truncated ? cutAndMark(hidden, cap) : hidden
  return { text: neutralizeTags(breakChatMarks(cut), tags) as PromptText, truncated }
}

function cutAndMark(text: string, max: number): string {
  return `${cutText(text, max).trimEnd()}\n${TRUNCATION_MARKER}`
}
