// What mail says around a one-time code. Latin words count only whole where "\b" stands; it knows no others.

const list = (...patterns: readonly string[]) => `(?:${patterns.join('|')})`

/** Phrases that name a one-time code and nothing else. */
const STRONG_CODE_WORDS = list(
  '(?:verification|confirmation|security|authentication|auth|log-?in|sign-?in|sign-?up|access|one[- ]time|single[- ]use|temporary|temp|activation|password[- ]reset|reset|recovery|2fa|two[- ]factor|two[- ]step|mfa|multi[- ]factor|device|email|account)\\s*(?:code|passcode|pin|otp)',
  '\\b(?:otp|one[- ]time\\s+password|passcode|verification\\s+number|security\\s+number)\\b',
  '(?:bestätigungs|sicherheits|verifizierungs|anmelde|einmal|zugangs|freischalt)[ -]?(?:code|pin|tan)',
  '\\b(?:tan|einmalpasswort)\\b',
  'code\\s+(?:de\\s+(?:vérification|verification|confirmation|s[ée]curit[ée]|connexion)|[àa]\\s+usage\\s+unique)',
  'c[óo]digo\\s+de\\s+(?:verificaci[óo]n|confirmaci[óo]n|seguridad|acceso|inicio\\s+de\\s+sesi[óo]n|un\\s+solo\\s+uso)',
  '验证码|驗證碼|校验码|校驗碼|动态码|動態碼|动态密码|動態密碼|确认码|確認碼|认证码|認證碼|安全码|安全碼|登录码|登錄碼|登入碼|一次性密码|一次性密碼|一次性代码|一次性代碼',
  '認証コード|確認コード|セキュリティコード|ワンタイムパスワード|ワンタイムコード|ログインコード',
  '인증\\s*(?:번호|코드)|(?:확인|보안)\\s*코드|일회용\\s*(?:비밀번호|코드)'
)

/** Words that mean a one-time code only in mail about signing in. */
const GENERIC_CODE_WORDS = list('\\b(?:code|pin)\\b', 'コード', '번호')

/** Numbers around these belong to orders, coupons and parcels. */
export const NON_AUTH_CONTEXT = new RegExp(
  list(
    '\\b(?:discount|coupon|promo|promotional|voucher|gift|gift\\s+card|referral|invite|rebate|cashback|order|booking|reservation|itinerary|flight|hotel|pnr|tracking|shipment|shipping|parcel|package|delivery|invoice|receipt|billing|postal|zip|zip\\s+code|area\\s+code|swift|bic|iban|routing|sort\\s+code|branch\\s+code|product\\s+code|item\\s+code|sku|ticket|bestellnummer|buchungscode|sendungsnummer|postleitzahl|gutschein|rabatt)\\b',
    '优惠|優惠|折扣|促销|促銷|兑换|兌換|邀请码|邀請碼|订单|訂單|物流|快递|快遞|运单|運單|预订|預訂|航班|酒店|发票|發票|邮编|郵編'
  ),
  'i'
)

export const AUTH_CONTEXT = new RegExp(
  list(
    '\\b(?:verif\\w*|confirm|confirming|confirmation|sign[- ]?in|log[- ]?in|sign[- ]?up|authenticat\\w*|two[- ]factor|two[- ]step|2fa|mfa|single[- ]use|one[- ]time|passcode|password\\s+reset|reset\\s+(?:your\\s+)?password|new\\s+device|unrecognized\\s+device|suspicious|account)\\b',
    '登录|登入|注册|註冊|验证|驗證|身份|安全|重置密码|重置密碼|anmeld|bestätig|sicherheit|connexion|vérifi|認証|確認|인증'
  ),
  'i'
)

/** Mail that talks about codes, or quotes one. */
export const DISCUSSION_SUBJECT =
  /^(?:re|fwd?|aw|wg|sv|答复|回复|轉寄|转发)\s*(?:\[\d+\]\s*)?[:：]|\b(?:how|why|guide|tutorial|newsletter|digest|weekly|blog)\b/i

export const YEAR = /^(?:19|20)\d\d$/

/** What follows a number that is an amount. Longer words that begin so count as well. */
export const FOLLOWED_BY_UNIT =
  /^\s*(?:sec|min|hour|hrs?|day|week|month|year|ms|px|em|rem|pt|kb|mb|gb|am|pm|usd|eur|gbp|cny|rmb|jpy|[%€$£¥秒天元块]|分钟|分鐘|小时|小時)/i

// The patterns below keep each repeat short: a mail can't make them slow.

/** Not a part of an address or a name. */
const GUARD = '(?<![?&#/_-])'
const FILLER = "(?:[ \\t]+(?!(?:valid|expiring|lasts?|good|within|after|before)\\b|expire)[\\p{L}'’]{1,20}){0,3}?"
const MARK = '[:：=—–]'
const JOIN = list(
  `\\s{0,3}(?:is|lautet|est?|es|为|為|是)(?:\\s{0,2}${MARK})?\\s{0,3}`,
  `\\s{0,3}${MARK}\\s{0,3}`,
  '\\s{1,3}'
)
const OPEN_WRAP = '["\'“‘「[(*]?'
const TOKEN = '(\\d{3} \\d{3}|\\d{4} \\d{4}|\\d{2} \\d{2} \\d{2}|(?=[a-z-]{0,11}\\d)[a-z\\d][a-z\\d-]{2,10}[a-z\\d])'
const BOUNDARY_BEFORE = '(?<![\\p{L}\\p{N}@./:#$€£¥-])'
const BOUNDARY_AFTER = '(?![\\p{L}\\p{N}@%]|[./:][\\p{L}\\p{N}])'
const MODIFIER = list(
  '(?:[\\p{L}\\p{N}-]{1,40}\\s){0,3}?',
  '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}ー]{0,6}?'
)

const after = (words: string) =>
  new RegExp(`${GUARD}${words}${FILLER}${JOIN}${OPEN_WRAP}${TOKEN}${BOUNDARY_AFTER}`, 'giu')
const before = (words: string, links: string) =>
  new RegExp(
    `${BOUNDARY_BEFORE}${TOKEN}\\s{0,3}(?:${links}|是您的|是你的|为您的|為您的|は)\\s{0,3}${MODIFIER}${words}`,
    'giu'
  )

/** Where a text names a code with these words, and where it gives it; the code is the first group. */
export interface CodePhrases {
  readonly mention: RegExp
  readonly after: RegExp
  readonly before: RegExp
}

export const STRONG: CodePhrases = {
  mention: new RegExp(`${GUARD}${STRONG_CODE_WORDS}`, 'iu'),
  after: after(STRONG_CODE_WORDS),
  before: before(STRONG_CODE_WORDS, 'is\\s+(?:your|the)')
}

export const GENERIC: CodePhrases = {
  mention: new RegExp(`${GUARD}${GENERIC_CODE_WORDS}`, 'iu'),
  after: after(GENERIC_CODE_WORDS),
  before: before(GENERIC_CODE_WORDS, 'is\\s+your')
}

/** "Confirm your address: 123456" */
export const SUBJECT_VERIFY_TRAILING = new RegExp(
  `(?:verify|confirm|sign[- ]?in|log[- ]?in|authentication|two[- ]factor|2fa|验证|驗證|确认|確認|登录|登入)[^:：—–|]{0,80}[:：—–|]\\s*${OPEN_WRAP}${TOKEN}${BOUNDARY_AFTER}`,
  'giu'
)
