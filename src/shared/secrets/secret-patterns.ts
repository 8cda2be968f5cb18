import { wholeWord } from '../mail-words.ts'
import { ENDS_ADDRESS } from '../web-links.ts'
import { secretNames } from './secret-names.ts'

// How secrets are written. The secret is what a pattern's group "value" holds, or else all of its match, and
// nothing of the match follows it. Any sender can feed these: none may scan a long run more than once.

const { raw } = String
const anyOf = (...choices: readonly string[]) => `(?:${choices.join('|')})`

/** What an earlier pass has hidden stays as it is. */
const MARKER = raw`(?:\[redacted|⟦|\x00)`
const UNMARKED = `(?!${MARKER})`

export const PEM_BOUNDARY = /-----(BEGIN|END) [A-Z ]*PRIVATE KEY-----/g

/** Also matches a first part that stands alone: were that a failure, the run would be tried again from each "eyJ" in it. */
export const WEB_TOKEN_START = /\beyJ[\w-]{10,}(\.[\w-]{10,}\.[\w-]{10,})?/g

export const VENDOR_KEY = new RegExp(
  raw`\b${anyOf(
    raw`sk-[\w-]{20,}`,
    raw`(?:gh[pousr]|github_pat)_\w{20,}`,
    raw`gl(?:pat|rt|dt|ptt|cbt)-[\w-]{20,}`,
    raw`(?:npm|hf|dckr_pat|gsk|dop_v1)_[\w-]{20,}`,
    raw`SG\.[\w-]{16,64}\.[\w-]{16,}`,
    raw`pypi-[\w-]{40,}`,
    raw`shp(?:at|ca|pa|ss)_[a-fA-F\d]{32}`,
    raw`xox[abprs]-[A-Za-z\d-]{10,}`,
    raw`A[KS]IA[A-Z\d]{16}\b`,
    raw`AIza[\w-]{35}`,
    raw`[srp]k_(?:live|test)_[A-Za-z\d]{16,}`
  )}`,
  'g'
)

const KEY_LABEL = anyOf('(?:api|secret)[ _-]?key', '(?:access|auth|refresh)[ _-]?token', 'client[ _-]?secret')

export const LABELLED_KEY = new RegExp(
  raw`\b(?:bearer\s+|${KEY_LABEL}\s{0,3}[:=：]\s{0,3})["']?(?<value>[\w.~+/=-]{12,512})`,
  'gi'
)

const PARAMETER = anyOf(
  raw`[\w-]{0,40}token`,
  '(?:api_?)?key',
  'auth|secret|sig|signature|password|pwd|(?:oob)?code|otp|magic|session|sid'
)

export const URL_PARAMETER = new RegExp(
  raw`[?&#]${PARAMETER}=${UNMARKED}(?<value>[^&#\s"'<>${ENDS_ADDRESS}]{6,})`,
  'gi'
)

/** An address as its host and what follows. */
export const WEB_ADDRESS = /\b((?:https?:\/\/|www\.)[^\s<>"'/?#]*)([^\s<>"']*)/gi
/** Whoever opens such an address is signed in by it, or chooses the account's new password. */
export const SIGN_IN_PATH = /reset|password|magic|log[-_]?in|sign[-_]?in|verif|confirm|activat|invit/i
export const ADDRESS_PART = /[\w~%+-]+/g
/** Twelve or more letters and digits in a row, of both kinds. */
export const RANDOM_RUN = /(?<![a-z\d])(?=[a-z]*\d)(?=\d*[a-z])[a-z\d]{12}/i

/** The part of an address before its host: "https://ann:secret@mail.test". A password may hold an "@", too. */
export const ADDRESS_PASSWORD = /:\/\/[^\s/?#:@"'<>]{0,100}:(?<value>[^\s/?#"'<>]{1,200})(?=@[\w[])/g

/** As in "password for your account is". */
const FILLER = raw`(?:[ \t]+[\p{L}'’]{1,20}){0,3}?`
/** As in "PIN to collect the parcel is": so far from the word, only "is" or a colon tells that the number belongs to it. */
const LONG_FILLER = raw`(?:[ \t]+[\p{L}'’]{1,20}){4,7}?`
const JOIN = raw`\s{0,3}(?:${wholeWord(secretNames('is'))}|[:：=])\s{0,3}`
const QUOTE = `["'“‘「]?`

/**
 * The value is printable ASCII without quotes and angle brackets, and the letters that Europeans add to it. It
 * doesn't end in a sentence's punctuation. A link whose secret part is hidden already is none.
 */
export const PASSWORD = new RegExp(
  raw`${secretNames('password')}${FILLER}${JOIN}${QUOTE}(?!https?:\S{0,500}${MARKER})(?<value>(?:${UNMARKED}[!#-&(-;=?-~\u00c0-\u024f]){4,128}(?<![(),.:;?[\]{}]))`,
  'giu'
)

const CODE_WORD = anyOf(
  secretNames('code'),
  secretNames('codeOrName'),
  secretNames('pickup'),
  raw`(?:verification|security|authentication|auth|log-?in|sign-?in|access|one[- ]time|activation|2fa|two[- ]factor)\s*number`,
  wholeWord('pin')
)
const CONFIRMATION_WORD = secretNames('confirmation')
/** A traveller asks for the "confirmation code" of a booking, which has letters more often than not. */
const ALL_DIGITS = raw`(?=\D{0,80}(?<![a-z-])\d{4,8}(?![a-z\d]))`

/** These scripts need no blank between a word and its number. */
const AFTER_CJK = raw`(?<=[\u3040-\ud7af])`

export const CODE_AFTER_WORD = new RegExp(
  raw`(?:${CODE_WORD}|${CONFIRMATION_WORD}${ALL_DIGITS})(?:${FILLER}(?:${JOIN}|\s{1,3}|${AFTER_CJK})|${LONG_FILLER}${JOIN})${QUOTE}(?=[a-z-]{0,11}\d)(?<value>[a-z\d][a-z\d-]{2,10}[a-z\d])(?![a-z\d])`,
  'giu'
)

const ANY_CODE_WORD = anyOf(CODE_WORD, CONFIRMATION_WORD, secretNames('bare'))

/** Here, too, what has letters may be a booking's reference: whoever knows the whole mail finds those that aren't. */
export const CODE_BEFORE_PHRASE = new RegExp(
  raw`(?<![a-z\d])\d{4,10}(?=\s{0,3}${secretNames('isYour')}\s{0,3}(?:[\p{L}-]+\s){0,4}?${ANY_CODE_WORD})`,
  'giu'
)

export const IDENTITY_NUMBER =
  /(?<!\d)[1-9]\d{5}(?:19|20)\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])\d{3}[\dXx](?![\dA-Za-z])/g

export const IBAN = /\b[A-Z]{2}\d\d(?: ?[A-Z\d]{4}){2,7}(?: ?[A-Z\d]{1,4})?\b/g

/** From the start of any group of digits, as many whole groups as a card number can span. */
export const CARD_NUMBER = /(?<!\d)[2-6](?:[ -]?\d){12,18}(?!\d)/g
