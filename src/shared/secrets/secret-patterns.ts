// How secrets are written. The secret is what a pattern's group "value" holds, or else all of its match, and
// nothing of the match follows it. Any sender can feed these: none may scan a long run more than once.

const { raw } = String
const anyOf = (...choices: readonly string[]) => `(?:${choices.join('|')})`

/** What an earlier pass has hidden stays as it is. */
const UNMARKED = raw`(?!\[redacted|⟦|\x00)`

export const PEM_BOUNDARY = /-----(BEGIN|END) [A-Z ]*PRIVATE KEY-----/g

/** Also matches a first part that stands alone: were that a failure, the run would be tried again from each "eyJ" in it. */
export const WEB_TOKEN_START = /\beyJ[\w-]{10,}(\.[\w-]{10,}\.[\w-]{10,})?/g

export const VENDOR_KEY = new RegExp(
  raw`\b${anyOf(
    raw`sk-[\w-]{20,}`,
    raw`(?:gh[pousr]|github_pat)_\w{20,}`,
    raw`glpat-[\w-]{20,}`,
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

export const URL_PARAMETER = new RegExp(raw`[?&#]${PARAMETER}=${UNMARKED}(?<value>[^&#\s"'<>]{6,})`, 'gi')

/** An address as its host and what follows. */
export const WEB_ADDRESS = /\b((?:https?:\/\/|www\.)[^\s<>"'/?#]*)([^\s<>"']*)/gi
/** Whoever opens such an address is signed in by it, or chooses the account's new password. */
export const SIGN_IN_PATH = /reset|password|magic|log[-_]?in|sign[-_]?in|verif|confirm|activat|invit/i
export const ADDRESS_PART = /[\w~%+-]+/g
/** Twelve or more letters and digits in a row, of both kinds. */
export const RANDOM_RUN = /(?<![a-z\d])(?=[a-z]*\d)(?=\d*[a-z])[a-z\d]{12}/i

/** As in "password for your account is". */
const FILLER = raw`(?:[ \t]+[\p{L}'’]{1,20}){0,3}?`
const JOIN = raw`\s{0,3}(?:is|lautet|est|es|[:：=为為是])\s{0,3}`
const QUOTE = `["'“‘「]?`

const PASSWORD_WORD = anyOf(
  raw`password|passwd|pwd|pass\s?phrase|passcode|kennwort|passwort|mot\s+de\s+passe|contrase[ñn]a|senha`,
  raw`parola\s+d'ordine|wachtwoord|пароль|密码|密碼|口令|パスワード|암호|비밀번호`
)

/** The value is printable ASCII without quotes and angle brackets, and doesn't end in a sentence's punctuation. */
export const PASSWORD = new RegExp(
  raw`${PASSWORD_WORD}${FILLER}${JOIN}${QUOTE}${UNMARKED}(?<value>[!#-&(-;=?-~]{4,128}(?<![(),.:;?[\]{}]))`,
  'giu'
)

/** `\b` would end a word at any accent; and Chinese puts no blank around "PIN". */
const LATIN = raw`[\p{Script=Latin}\d_]`

const CODE_WORD = anyOf(
  raw`${anyOf(
    'verification|confirmation|security|authentication|auth|log-?in|sign-?in|access',
    'one[- ]time|activation|reset|2fa|two[- ]factor'
  )}\s*(?:code|pin|number)`,
  `(?<!${LATIN})(?:otp|passcode|pin|tan)(?!${LATIN})`,
  '(?:bestätigungs|sicherheits|verifizierungs|anmelde|einmal)(?:code|pin)',
  raw`code\s+de\s+(?:v[ée]rification|confirmation|s[ée]curit[ée])`,
  raw`c[óo]digo\s+de\s+(?:verificaci[óo]n|seguridad|acceso)`,
  '验证码|驗證碼|校验码|校驗碼|动态码|動態碼|动态密码|動態密碼|确认码|確認碼|认证码|認證碼|安全码|安全碼|提取码|提取碼|取件码|取件碼',
  raw`認証コード|確認コード|인증\s*(?:번호|코드)`
)

/** These scripts need no blank between a word and its number. */
const AFTER_CJK = raw`(?<=[\u3040-\ud7af])`

export const CODE_AFTER_WORD = new RegExp(
  raw`${CODE_WORD}${FILLER}(?:${JOIN}|\s{1,3}|${AFTER_CJK})${QUOTE}(?=[a-z-]{0,11}\d)(?<value>[a-z\d][a-z\d-]{2,10}[a-z\d])(?![a-z\d])`,
  'giu'
)

const CODE_PHRASE = raw`\s{0,3}(?:is\s+your|是您的|是你的|为您的|為您的|は)\s{0,3}(?:[\p{L}-]+\s){0,3}?(?:${CODE_WORD}|code|コード)`

export const CODE_BEFORE_PHRASE = new RegExp(raw`(?<![a-z\d])(?=[a-z]{0,9}\d)[a-z\d]{4,10}(?=${CODE_PHRASE})`, 'giu')

export const IDENTITY_NUMBER =
  /(?<!\d)[1-9]\d{5}(?:19|20)\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])\d{3}[\dXx](?![\dA-Za-z])/g

export const IBAN = /\b[A-Z]{2}\d\d(?: ?[A-Z\d]{4}){2,7}(?: ?[A-Z\d]{1,4})?\b/g

/** From the start of any group of digits, as many whole groups as a card number can span. */
export const CARD_NUMBER = /(?<!\d)[2-6](?:[ -]?\d){12,18}(?!\d)/g
