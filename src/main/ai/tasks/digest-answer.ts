/*
 * Turns the model's JSON into a digest that the program can keep. The schema first gives the
 * fields a known shape and puts defaults in place of bad values; the helpers then check them
 * against the user's labels, the mail's links and the program's own rules. An answer whose summary
 * does not fit gives `undefined`, while a summary of blank lines throws. Spam keeps its summary
 * and category but loses labels, links and to-dos.
 */
import { z } from 'zod'
import type { DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import { MAX_LABELS_PER_MAIL } from '../../../shared/ai-limits.ts'
import {
  type CategorizeInput,
  categorize,
  isVerificationMail,
  MAIL_CATEGORIES,
  type MailCategory
} from '../../../shared/categorize.ts'
import type { SuggestedTodo, SummaryLink } from '../../../shared/insight.ts'
import { lookup } from '../../../shared/lookup.ts'
import { BOLD_WORDS, cutText, shortenText, squashWhitespace } from '../../../shared/text.ts'
import { linkHost } from '../../../shared/web-links.ts'
import type { JsonObject } from '../../storage/json-file.ts'
import { ServiceError } from '../errors.ts'
import { isJsonObject } from '../json.ts'
import { parseDueDate } from '../text/due-date.ts'
import { guessLanguage } from '../text/language.ts'
import { redactLinks } from '../text/redact-links.ts'
import type { DigestMail } from './digest-mail.ts'

const MAX_SUMMARY_BULLETS = 3
const MAX_BULLET_CHARS = 300
const MAX_LINKS = 3
const MAX_TODOS = 1
const MAX_TITLE_CHARS = 120
const MAX_LINK_LABEL_CHARS = 40
/**
 * Bounds the raw text of titles and link labels before it is searched for addresses. The shorter
 * limits above apply to the finished words.
 */
const MAX_RAW_TITLE_CHARS = 500

/**
 * The keys are in lower case because `chooseCategory` lowers the model's word before it looks
 * here.
 */
const CATEGORY_SYNONYMS: Readonly<Record<string, MailCategory>> = {
  primary: 'important',
  personal: 'important',
  update: 'updates',
  promotion: 'promotions',
  forum: 'forums'
}

interface LinkPick {
  readonly id: number
  readonly label: string
}

const plainText = z.string().transform((words) => words.replace(BOLD_WORDS, '$1'))
/**
 * A missing key, null or a number becomes an empty string, which the later steps read as "not
 * given".
 */
const text = plainText.catch('')
/**
 * The entries stay unknown at first, so that one bad entry is dropped by itself and does not cost
 * the whole list.
 */
const list = z.array(z.unknown()).catch([])
const todoSchema = z.object({ title: text, priority: text, due: text })

/** The contract. Only without a summary is an answer worth nothing; every other slip of the model is forgiven. */
const answerSchema = z.object({
  summary: z.union([plainText.transform((line) => [line]), z.array(plainText).min(1)]),
  language: text,
  isSpam: z.union([z.boolean(), z.enum(['true', 'false']).transform((word) => word === 'true')]).catch(false),
  category: text,
  labels: list.transform((ids) => ids.filter((id) => typeof id === 'string')),
  links: list.transform((picks) => picks.flatMap(readPick)),
  todos: list.transform((todos) => todos.flatMap((todo) => todoSchema.safeParse(todo).data ?? []))
})

type Answer = z.infer<typeof answerSchema>

/** Nothing that the model names is taken on trust: labels are the user's, links the mail's own. */
export function readDigestAnswer(json: JsonObject, request: DigestRequest, mail: DigestMail): DigestResult | undefined {
  const answer = answerSchema.safeParse(json).data
  if (!answer) return undefined
  const { isSpam } = answer
  const known = new Set(request.labels.map(({ id }) => id))
  // Ids are trimmed before the set removes duplicates: 'a', 'x' and ' a' leave just 'a' when the
  // user has no label 'x'.
  const labels = [...new Set(answer.labels.map((id) => id.trim()))].filter((id) => known.has(id))
  // To-dos without a title are filtered out before the list is cut, so a blank first entry does
  // not use up the only place.
  return {
    insight: {
      mailId: request.mail.id,
      summary: summaryLines(answer.summary),
      links: isSpam ? [] : pickLinks(answer.links, mail.links),
      language: languageTag(answer.language) ?? guessLanguage(mail.text),
      isSpam,
      category: chooseCategory(answer.category, { ...mail.facts, to: request.mail.to }),
      labels: isSpam ? [] : labels.slice(0, MAX_LABELS_PER_MAIL),
      generatedAt: Date.now(),
      source: 'claude'
    },
    todos: isSpam
      ? []
      : answer.todos
          .map(toTodo)
          .filter(({ title }) => title !== '')
          .slice(0, MAX_TODOS)
  }
}

function readPick(pick: unknown): readonly LinkPick[] {
  const { id, label } = isJsonObject(pick) ? pick : { id: pick, label: '' }
  // `Number` turns a blank string into 0, so blank ids are kept as strings and fail the next
  // check. The string '1' becomes 1, while 1.5 is refused.
  const number = typeof id === 'string' && id.trim() !== '' ? Number(id) : id
  return typeof number === 'number' && Number.isInteger(number)
    ? [{ id: number, label: typeof label === 'string' ? label : '' }]
    : []
}

function summaryLines(summary: readonly string[]): readonly string[] {
  const lines = summary.map((line) => line.trim()).filter((line) => line !== '')
  // The schema accepts [' '], so a summary that is empty once trimmed is only noticed here.
  if (lines.length === 0) throw new ServiceError('bad-response', 'The AI returned an empty summary. Please try again.')
  return lines.slice(0, MAX_SUMMARY_BULLETS).map((line) => shortenText(line, MAX_BULLET_CHARS))
}

function pickLinks(picks: readonly LinkPick[], candidates: readonly SummaryLink[]): readonly SummaryLink[] {
  const picked = new Map<number, SummaryLink>()
  for (const { id, label } of picks) {
    // The prompt numbers the links from 1. An id of 0 or one past the end finds nothing and is
    // skipped; for a repeated id the first pick stays.
    const link = candidates[id - 1]
    if (!link || picked.has(id)) continue
    const words = plainLabel(label) || plainLabel(link.label) || linkHost(link.url)
    picked.set(id, { label: shortenText(words, MAX_LINK_LABEL_CHARS), url: link.url })
  }
  return [...picked.values()].slice(0, MAX_LINKS)
}

/** Empty for a label that holds an address: that could pass for where the link leads. */
function plainLabel(label: string): string {
  // Redaction serves as the test here: if it would change the words, they hold an address.
  const words = squashWhitespace(cutText(label, MAX_RAW_TITLE_CHARS))
  return redactLinks(words) === words ? words : ''
}

function languageTag(value: string): string | undefined {
  const tag = value.trim().replaceAll('_', '-')
  // Only the first part is put in lower case, so 'ZH_hant' gives 'zh-hant' and 'zh-Hant' stays as
  // it is. Anything else leaves the choice to `guessLanguage`.
  return /^[a-z]{2,3}(?:-[a-z\d]{2,8})*$/i.test(tag) ? tag.replace(/^[^-]+/, (first) => first.toLowerCase()) : undefined
}

/** The rules see the code that was hidden from the model, so they know best what is a verification mail. */
function chooseCategory(value: string, facts: CategorizeInput): MailCategory {
  if (isVerificationMail(facts)) return 'verification'
  const name = value.trim().toLowerCase()
  // An exact name comes first, then a synonym (' Promotion' gives 'promotions'), and the program's
  // own rules decide about any other word.
  return MAIL_CATEGORIES.find((category) => category === name) ?? lookup(CATEGORY_SYNONYMS, name) ?? categorize(facts)
}

function toTodo({ title, priority, due }: Answer['todos'][number]): SuggestedTodo {
  const level = priority.trim().toLowerCase()
  // Addresses are replaced before the title is shortened, because one that was cut in half might
  // no longer be recognized.
  return {
    title: shortenText(squashWhitespace(redactLinks(cutText(title, MAX_RAW_TITLE_CHARS))), MAX_TITLE_CHARS),
    priority: level === 'high' || level === 'low' ? level : 'medium',
    dueAt: parseDueDate(due)
  }
}
