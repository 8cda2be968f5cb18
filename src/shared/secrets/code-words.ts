import { WORD_EDGE, wholeWord, withoutPrefixes } from '../mail-words.ts'
import { secretNames } from './secret-names.ts'

// What mail says around a one-time code.

const list = (...patterns: readonly string[]) => `(?:${patterns.join('|')})`

/** Phrases that name a one-time code and nothing else, the looser ones among them only in a mail as a whole. */
const STRONG_CODE_WORDS = list(
  secretNames('code'),
  secretNames('codeOrName'),
  secretNames('confirmation'),
  '(?:sign-?up|single[- ]use|temporary|temp|recovery|two[- ]step|mfa|multi[- ]factor|device|email|account)\\s*(?:code|passcode|pin|otp)',
  wholeWord('(?:verification|security)\\s+number')
)

/** What stands before "code" where it opens no account. */
const OTHER_CODE = wholeWord(
  'error|fault|project|cost|reference|customer|client|supplier|vendor|job|course|country|dress|survey|qr'
)

const codeWord = (words: string) => `(?<!${OTHER_CODE}\\s)${wholeWord(words)}`
/** Words that mean a one-time code only in mail about signing in. */
const GENERIC_CODE_WORDS = codeWord(secretNames('bare'))
const ENGLISH_CODE_WORDS = codeWord('code|pin')

/** "Your code", and "your Acme code". */
export const YOUR_CODE = list(
  `${wholeWord(secretNames('your'))}\\s(?:\\S{1,20}\\s){0,2}?${GENERIC_CODE_WORDS}`,
  secretNames('yourCode')
)

/** Numbers around these belong to orders, bookings, coupons and parcels. */
export const NON_AUTH_CONTEXT = new RegExp(
  list(
    wholeWord(
      'discount|coupon|promo|promotional|voucher|gift|referral|invite|rebate|cashback|(?<!in\\s)order|booking|reservation|itinerary|trip|flight|passengers?|appointment|hotel|pnr|tracking|shipment|shipping|parcel|package|delivery|invoice|receipt|billing|postal|zip|area\\s+code|swift|bic|iban|routing|sort\\s+code|hs\\s+code|branch\\s+code|product\\s+code|item\\s+code|sku|ticket'
    ),
    `(?<!\\p{L})${secretNames('booking')}`
  ),
  'iu'
)

export const AUTH_CONTEXT = new RegExp(
  list(
    '\\b(?:verif\\w*|confirm|confirming|confirmation|sign[- ]?in|log[- ]?in|sign[- ]?up|authenticat\\w*|two[- ]factor|two[- ]step|2fa|mfa|single[- ]use|one[- ]time|passcode|password\\s+reset|reset\\s+(?:your\\s+)?password|new\\s+device|unrecognized\\s+device|suspicious|account)\\b',
    secretNames('signIn')
  ),
  'iu'
)

/** Mail that talks about codes, or quotes one. */
export function isDiscussion(subject: string): boolean {
  return withoutPrefixes(subject) !== subject || DISCUSSION.test(subject)
}

const DISCUSSION = /\b(?:how|why|guide|tutorial|newsletter|digest|weekly|blog)\b/i

export const YEAR = /^(?:19|20)\d\d$/

/** What follows a number that is an amount. Longer words that begin so count as well. */
export const FOLLOWED_BY_UNIT =
  /^\s*(?:sec|min|hour|hrs?|day|week|month|year|ms|px|em|rem|pt|kb|mb|gb|am|pm|usd|eur|gbp|cny|rmb|jpy|[%€$£¥秒天元块年月日号番円년월일원분초]|分钟|分鐘|小时|小時)/i

// The patterns below keep each repeat short: a mail can't make them slow.

/** Not a part of an address or a name. */
const GUARD = '(?<![?&#/_-])'
const FILLER = "(?:[ \\t]+(?!(?:valid|expiring|lasts?|good|within|after|before)\\b|expire)[\\p{L}'’]{1,20}){0,3}?"
const MARK = '[:：=—–]'
const JOIN = list(
  `\\s{0,3}${wholeWord(secretNames('is'))}(?:\\s{0,2}${MARK})?\\s{0,3}`,
  `\\s{0,3}${MARK}\\s{0,3}`,
  '\\s{1,3}'
)
const OPEN_WRAP = '["\'“‘「[(*]?'
const TOKEN = '(\\d{3} \\d{3}|\\d{4} \\d{4}|\\d{2} \\d{2} \\d{2}|(?=[a-z-]{0,11}\\d)[a-z\\d][a-z\\d-]{2,10}[a-z\\d])'
const BOUNDARY_BEFORE = `${WORD_EDGE}(?<![\\p{N}@./:#$€£¥-])`
const BOUNDARY_AFTER = `${WORD_EDGE}(?![\\p{N}@%]|[./:][\\p{L}\\p{N}])`
const MODIFIER = list(
  '(?:[\\p{L}\\p{N}-]{1,40}\\s){0,3}?',
  '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}ー]{0,6}?'
)

const after = (words: string) => new RegExp(`${GUARD}${words}${JOIN}${OPEN_WRAP}${TOKEN}${BOUNDARY_AFTER}`, 'giu')
/** As in "one-time password (OTP): 123456" and "code for your account: 123456". */
const withMore = (words: string) => `${words}\\)?${FILLER}`
const before = (words: string, link = secretNames('isYour')) =>
  new RegExp(`${BOUNDARY_BEFORE}${TOKEN}\\s{0,3}${link}\\s{0,3}${MODIFIER}${words}`, 'giu')

/** Where a text names a code with these words, and where it gives it; the code is the first group. */
export interface CodePhrases {
  readonly mention: RegExp
  readonly after: RegExp
  readonly before: RegExp
}

export const STRONG: CodePhrases = {
  mention: new RegExp(`${GUARD}${STRONG_CODE_WORDS}`, 'iu'),
  after: after(withMore(STRONG_CODE_WORDS)),
  before: before(STRONG_CODE_WORDS, list(secretNames('isYour'), 'is\\s+the'))
}

export const GENERIC: CodePhrases = {
  mention: new RegExp(`${GUARD}${GENERIC_CODE_WORDS}`, 'iu'),
  // "Tu código de Acme es 482913" brings a code, but "Código de cliente: 48213377" is on every bill.
  after: after(list(withMore(list(YOUR_CODE, ENGLISH_CODE_WORDS)), GENERIC_CODE_WORDS)),
  before: before(GENERIC_CODE_WORDS)
}

/** "Confirm your address: 123456" */
export const SUBJECT_VERIFY_TRAILING = new RegExp(
  `(?:verify|confirm|sign[- ]?in|log[- ]?in|authentication|two[- ]factor|2fa|验证|驗證|确认|確認|登录|登入)[^:：—–|]{0,80}[:：—–|]\\s*${OPEN_WRAP}${TOKEN}${BOUNDARY_AFTER}`,
  'giu'
)
