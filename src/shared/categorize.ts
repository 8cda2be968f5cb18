import type { MailAddress } from './email-address.ts'
import { FORWARD_PREFIX, REPLY_PREFIX, wholeWord } from './mail-words.ts'
import { GENERIC, NON_AUTH_CONTEXT, STRONG } from './secrets/code-words.ts'
import { secretNames } from './secrets/secret-names.ts'

/** The categories in the order of tabs, counts and filters. */
export const MAIL_CATEGORIES = ['important', 'verification', 'updates', 'promotions', 'social', 'forums'] as const
export type MailCategory = (typeof MAIL_CATEGORIES)[number]

/** What the headers tell about mail that was sent to many. */
export interface BulkMarks {
  readonly listId?: string
  readonly listPost?: true
  readonly automated?: true
}

/** The few facts about a mail that decide its category. */
export interface CategorizeInput {
  readonly from: MailAddress
  readonly subject: string
  /** Absent when unknown; empty when the mail went to a hidden list. */
  readonly to?: readonly MailAddress[]
  readonly cc?: readonly MailAddress[]
  readonly text?: string
  readonly hasListUnsubscribe: boolean
  readonly hasCalendarInvite: boolean
  readonly bulk?: BulkMarks
  readonly gmailLabelIds?: readonly string[]
}

const MAX_SUBJECT_CHARS = 300
const MAX_VERIFICATION_TEXT_CHARS = 1500
/** No domain is longer, but a hostile header may hold a million dots. */
const MAX_DOMAIN_CHARS = 253

const GMAIL_CATEGORIES: ReadonlyMap<string, MailCategory> = new Map([
  ['CATEGORY_PERSONAL', 'important'],
  ['CATEGORY_UPDATES', 'updates'],
  ['CATEGORY_PROMOTIONS', 'promotions'],
  ['CATEGORY_SOCIAL', 'social'],
  ['CATEGORY_FORUMS', 'forums']
])

const SOCIAL_DOMAINS: ReadonlySet<string> = new Set([
  'linkedin.com',
  'twitter.com',
  'x.com',
  'facebook.com',
  'facebookmail.com',
  'instagram.com',
  'threads.net',
  'tiktok.com',
  'pinterest.com',
  'reddit.com',
  'redditmail.com',
  'quora.com',
  'tumblr.com',
  'myspace.com',
  'goodreads.com',
  'meetup.com',
  'youtube.com',
  'discord.com',
  'snapchat.com',
  'nextdoor.com',
  'vk.com',
  'mastodon.social',
  'bsky.app',
  'weibo.com',
  'weibo.cn',
  'douban.com',
  'zhihu.com',
  'xiaohongshu.com',
  'bilibili.com'
])

// The rules below ignore letter case. They leave out the "u" flag on purpose: with it, word boundaries
// would count a few letters outside ASCII. `any` joins alternatives that are easier to read one by one.
const any = (...alternatives: readonly RegExp[]): RegExp =>
  new RegExp(alternatives.map(({ source }) => `(?:${source})`).join('|'), 'i')

const MACHINE_LOCAL_PART = any(
  /(?:^|[._+-])(?:no[-_]?reply|do[-_]?not[-_]?reply|ne[-_]?pas[-_]?repondre|notifications?|notify|alerts?|mailer|postmaster|bounces?|daemon|mailrobot|automated|digest|newsletters?|support)(?=[._+\d-]|$)/,
  /benachrichtigung|bestätigung|bestaetigung|aktualisierung/
)

const ROLE_LOCAL_PART =
  /^(?:notice|robot|bot|push|system|updates?|news|info|services?|billing|payments?|receipts?|renewals?|accounts?|konto|team|hello|marketing|promo|offers?|deals?|jobs?|careers?|contact|feedback|survey|events?|webinars?|security|verify|orders?|shipping|delivery|invoices?|help|express|postfach|kunden\w*|mailings?|announce|announcements?|reminders?)(?=[._+\d-]|$)/i

const BULK_SUBDOMAIN =
  /^(?:em\d*|info|news|newsletters?|notify|notifications?|alerts?|updates?|marketing|promo|send|sender|mailer|mailings?|engage|discover|explore|inspire|hello|comms|communications?|mg|t|accounts?|service|today)$/i

const PROMO_LOCAL_PART =
  /(?:^|[._+-])(?:marketing|newsletters?|promo|promotions?|offers?|deals?|sales?|shop|store|hello|hi|learn|events?|webinars?)(?=[._+\d-]|$)/i

const TRANSACTIONAL_SUBJECT = any(
  /receipt|invoice|payment|\border(?!\s+now\b)|shipped|delivery|statement|verification|verify|security|password|confirm/,
  /\bsign[ -]?in\b|\blog[ -]?in\b|one-time (?:code|password|passcode|pin)|\botp\b/,
  /rechnung|zahlung|bestellung|versand|lieferung|bestätig|passwort|sicherheit/,
  /收据|发票|订单|验证码|登录|登入|账单|付款|发货/,
  /領収|請求|注文|支払|発送|お届け|ログイン|認証/,
  /s[iİ]par[iİ]ş|fatura|ödeme|kargo|tesl[iİ]mat|dekont/,
  /заказ|сч[её]т(?:а| на|\s*№)|оплат|(?<!бесплатная |безкоштовна )доставк|накладн|квитанц|замовленн|рахун(?:ок|ку)/,
  /παραγγελ|τιμολ[οό]γι|πληρωμ|αποστολ/,
  /주문|(?<!무료 ?)배송|결제|영수증|계산서|청구|인증/,
  /收據|發票|訂單|驗證碼|帳單|發貨|出貨/,
  /คำสั่งซื้อ|ใบแจ้งหนี้|ใบเสร็จ|ใบกำกับภาษี|ชำระเงิน/,
  /đơn hàng|h(?:óa|oá) đơn|thanh toán|biên lai/,
  /zamówieni|faktur|płatnoś|przesyłk|paragon/
)

const PROMO_SUBJECT = any(
  /(?<![\d.,])\d+(?:[.,]\d+)?\s*%\s*(?:off\b|rabatt|discount|sale\b|reduziert|p\.\s?a\.)/,
  /(?:up to|bis zu|save|spare|sparen|extra|^-|(?<=\s)-)\s*(?<![\d.,])\d+(?:[.,]\d+)?\s*%/,
  /\bsale\b|\bdeals?\b|\boffers?\b|promo\b|aktion\b/,
  /coupon|discount|limited[ -]time|free shipping|black friday|cyber monday|last chance|flash sale|early bird/,
  /rabatt|gutschein|angebot|sparen|nur bis|nur noch bis/,
  /限时|优惠|折扣|特价|促销|立减|满减|低至|折起|福利|秒杀|大促|周年庆|抢购|领券/,
  /(?<![\d.])\d+(?:\.\d+)?折/,
  /セール|クーポン|キャンペーン|割引|半額|送料無料|ポイント\d+倍/,
  /[iİ]nd[iİ]r[iİ]m|kampanya|f[ıi]rsat/,
  /скидк|распродаж|промокод|бесплатная доставка|знижк|розпродаж/,
  /[έε]κπτ[ωώ]σ|προσφορ[έε]ς|κουπ[όο]νι/,
  /할인|쿠폰|특가|세일|무료 ?배송/,
  /限時|優惠|特價|促銷|免運/,
  /ลดราคา|ส่วนลด|โปรโมชั่น|โปรโมชัน|ส่งฟรี/,
  /giảm giá|khuyến mãi|ưu đãi/,
  /wyprzedaż|promocj|zniżk/
)

/** A subject that talks about codes or links instead of bringing one. */
const VERIFICATION_DISCUSSION = any(REPLY_PREFIX, FORWARD_PREFIX, /\b(?:how|why|guide|tutorial|newsletter)\b/)

const VERIFICATION_CODE = new RegExp(secretNames('code'), 'iu')
const CONFIRMATION_CODE = new RegExp(secretNames('confirmation'), 'iu')

const VERIFICATION_LINK = any(
  /\b(?:verify|confirm|validate|activate)\s+(?:(?:your|the)\s+)?(?:e[ -]?mail(?:\s+address)?|account|registration|sign[ -]?up\b)/,
  /\b(?:e[ -]?mail|account|registration)[ -]+(?:verification|confirmation)\b/,
  /\bmagic[ -]link\b|\b(?:sign[ -]?in|log[ -]?in)[ -]+link\b/,
  /\b(?:finish|complete|confirm|approve)\s+(?:your\s+)?(?:sign[ -]?in|log[ -]?in)\b/,
  /(?:验证|驗證|确认|確認|激活|啟用)(?:您的|你的)?(?:邮箱|郵箱|电子邮件|電子郵件|账户|帳戶|账号|帳號)/,
  /(?:登录|登入)(?:验证)?链接/,
  /(?:Anmeldung|E-Mail(?:-Adresse)?)\s+bestätigen/
)

const VALUE = '(?=[a-z]*\\d)[a-z\\d]{4,10}'
const CODE_VALUE = new RegExp(
  `(?:${wholeWord(secretNames('bare'))}|${secretNames('code')})\\s*(?:(?:${secretNames('is')}|[:：])\\s*)?${VALUE}(?!\\w)|\\b${VALUE}\\s+is\\s+your\\b`,
  'iu'
)

const AUTH_CONTEXT = any(
  /\b(?:log[ -]?in|sign[ -]?in|account|password|registration)\b|\b(?:verif|authenticat)/,
  /登录|登入|注册|註冊|验证|驗證/
)

const FORUM_LIST_ID =
  /moodle|discourse|mailman|sympa|listserv|gitlab|googlegroups\.com|groups\.io|github\.com|(?:^|\.)lists?\./i

/** The semester in parentheses that course forums put before a subject, as in "(WS 23/24):". */
const COURSE_FORUM_SUBJECT = any(
  /\((?:S|W|SS|WS|SoSe|WiSe)\s?\d{2}(?:\/\d{2})?\)\s*:/,
  /\((?:SS|WS|SoSe|WiSe)\s\d{4}(?:\/\d{2,4})?\)\s*:/
)

const REPO_HOST = 'github.com'
const REPO_THREAD_SUBJECT = /\[[\w.-]+\/[\w.-]+\]/

/** The category of a mail: verification first, then Gmail's own verdict, then the rules, then a guess. */
export function categorize(input: CategorizeInput): MailCategory {
  if (isVerificationMail(input)) return 'verification'
  return gmailCategory(input.gmailLabelIds) ?? ruleCategory(input) ?? guessCategory(input)
}

/** Does the mail carry a sign-in code or a confirmation link? */
export function isVerificationMail(full: CategorizeInput): boolean {
  const input = capped(full)
  const { subject } = input
  if (input.hasCalendarInvite || VERIFICATION_DISCUSSION.test(subject)) return false
  if (namesCode(subject) || VERIFICATION_LINK.test(subject)) return true
  if (input.hasListUnsubscribe || !fromMachine(input)) return false
  const isOffer = NON_AUTH_CONTEXT.test(subject) || PROMO_SUBJECT.test(subject)
  if (!isOffer && bringsCode(subject, GENERIC.before)) return true

  const text = (input.text ?? '').slice(0, MAX_VERIFICATION_TEXT_CHARS)
  if (VERIFICATION_LINK.test(text)) return true
  if (!bringsCode(text, STRONG.after, STRONG.before)) return false
  return namesCode(text) || (AUTH_CONTEXT.test(`${subject} ${text}`) && !NON_AUTH_CONTEXT.test(text))
}

/** A booking has a "confirmation code", too. */
function namesCode(text: string): boolean {
  return VERIFICATION_CODE.test(text) || (CONFIRMATION_CODE.test(text) && !NON_AUTH_CONTEXT.test(text))
}

/** A code right beside its name, or as one of the patterns has it. */
function bringsCode(text: string, ...patterns: readonly RegExp[]): boolean {
  return /\d/.test(text) && (CODE_VALUE.test(text) || patterns.some((pattern) => text.search(pattern) !== -1))
}

/** The category that a firm rule gives, if any. */
export function ruleCategory(full: CategorizeInput): 'verification' | 'social' | 'forums' | undefined {
  const input = capped(full)
  if (isVerificationMail(input)) return 'verification'
  if (isSocial(input)) return 'social'
  if (isDiscussion(input)) return 'forums'
  return undefined
}

/** What the mail most likely is when no rule knows it. */
function guessCategory(full: CategorizeInput): 'important' | 'updates' | 'promotions' {
  const input = capped(full)
  if (input.hasCalendarInvite) return 'important'
  const bulk = isBulk(input)
  if (!bulk && !fromMachine(input)) return 'important'
  if (TRANSACTIONAL_SUBJECT.test(input.subject)) return 'updates'
  if (PROMO_SUBJECT.test(input.subject)) return 'promotions'
  return bulk && PROMO_LOCAL_PART.test(localPart(input)) ? 'promotions' : 'updates'
}

/** Gmail's own verdict, from the first label that is one. */
export function gmailCategory(labelIds: readonly string[] | undefined): MailCategory | undefined {
  const label = labelIds?.find((id) => GMAIL_CATEGORIES.has(id))
  return label === undefined ? undefined : GMAIL_CATEGORIES.get(label)
}

function capped(input: CategorizeInput): CategorizeInput {
  if (input.subject.length <= MAX_SUBJECT_CHARS) return input
  return { ...input, subject: input.subject.slice(0, MAX_SUBJECT_CHARS) }
}

function senderDomain({ from }: CategorizeInput): string {
  return from.email
    .slice(from.email.lastIndexOf('@') + 1)
    .trim()
    .slice(-MAX_DOMAIN_CHARS)
    .toLowerCase()
}

function localPart({ from }: CategorizeInput): string {
  return from.email.split('@', 1)[0] ?? ''
}

function fromMachine(input: CategorizeInput): boolean {
  const local = localPart(input)
  return MACHINE_LOCAL_PART.test(local) || ROLE_LOCAL_PART.test(local) || fromBulkSubdomain(input)
}

function fromBulkSubdomain(input: CategorizeInput): boolean {
  const labels = senderDomain(input).split('.')
  return labels.length >= 3 && BULK_SUBDOMAIN.test(labels[0] ?? '')
}

function isBulk(input: CategorizeInput): boolean {
  const sentToHiddenList = input.to?.length === 0 && !input.cc?.length
  return input.hasListUnsubscribe || Boolean(input.bulk?.automated || input.bulk?.listId) || sentToHiddenList
}

function isSocial(input: CategorizeInput): boolean {
  const domain = senderDomain(input)
  const known = domain.split('.').some((_, index, labels) => SOCIAL_DOMAINS.has(labels.slice(index).join('.')))
  if (!known || TRANSACTIONAL_SUBJECT.test(input.subject) || /digest/i.test(input.from.email)) return false
  return isBulk(input) || fromMachine(input)
}

function isDiscussion(input: CategorizeInput): boolean {
  if (input.bulk?.listPost || FORUM_LIST_ID.test(input.bulk?.listId ?? '')) return true
  if (input.hasListUnsubscribe && COURSE_FORUM_SUBJECT.test(input.subject)) return true
  return senderDomain(input) === REPO_HOST && REPO_THREAD_SUBJECT.test(input.subject)
}
