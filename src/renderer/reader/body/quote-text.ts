/** A one-line attribution or separator is shorter than this. */
export const MAX_LINE_LENGTH = 300
/** The block "From: … Sent: … To: …" that some clients put above a quote is shorter than this. */
const MAX_HEADER_LENGTH = 2000

const FORWARD_SCAN_LENGTH = 20_000

/** "On Monday, Ann wrote:" and what other languages say in its place. */
const LINE_PATTERNS: readonly RegExp[] = [
  /(?:wrote|写道|寫道|書きました|작성했습니다|schrieb(?:\s[^:：\n]*)?|écrit|escribi[oó]|ha scritto|escreveu|написал[аи]?|написав(?:ла)?|napsal[ao]?|napisa[łl]a?|ने लिखा|เขียนว่า)\s*[:：]\s*$/i,
  /forwarded\s+message/i,
  /(?:转发|轉寄|轉發).{0,2}(?:邮件|郵件|消息|信息)/,
  /original\s+message/i,
  /原始(?:邮件|郵件|消息)/,
  /weitergeleitete|message transféré|mensaje reenviado|messaggio inoltrato|mensagem encaminhada|пересланное сообщение|переслане повідомлення/i
]

const HEADER_PATTERN =
  /^(?:from|von|de|da|van|от|发件人|發件人|寄件人|寄件者|差出人|보낸 사람)\s*[:：].{1,600}?(?:sent|date|gesendet|datum|envoyé|enviado|inviato|отправлено|发送时间|發送時間|日期|寄件日期|送信日時|보낸 날짜)\s*[:：]/i

const SEPARATOR_PATTERN =
  /^[-_=*\s]*(?:original message|original|原始邮件|原始郵件|forwarded message|转发邮件信息|轉寄郵件資訊|ursprüngliche nachricht|message d'origine|mensaje original|messaggio originale)[-_=*\s]*$/i

/** The first words of the two patterns above, or a short word that may be part of one. */
const HEADER_START =
  /^\s*(?:from|von|de|da|van|от|[发發寄差보原转轉]|original|forwarded|ursprüngliche|message|mensaje|messaggio|[-_=*]|[fvoum]\S{0,8}\s*$)/i

const FORWARD_SUBJECT = /^\s*(?:\[[^\]]*\]\s*)?(?:fwd|fw|wg|tr|rv|i|转发|轉發|轉寄)\s*[:：]/i

const FORWARD_MARKER =
  /---\s*(?:forwarded message|转发邮件信息|轉寄郵件資訊|weitergeleitete nachricht|message transféré)|begin forwarded message:/i

/** The text on one line, as it is read. */
export function squash(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** Whether the text introduces a quoted message, in one line or with its header. */
export function isAttribution(text: string): boolean {
  const line = squash(text)
  if (line === '') return false
  return (line.length < MAX_LINE_LENGTH && LINE_PATTERNS.some((pattern) => pattern.test(line))) || isQuoteHeader(line)
}

/** Whether the text is the header of a quoted message, or a line like "----- Original Message -----". */
export function isQuoteHeader(text: string): boolean {
  const line = squash(text)
  if (line === '' || line.length >= MAX_HEADER_LENGTH) return false
  return (
    HEADER_PATTERN.test(line) ||
    (line.length < MAX_LINE_LENGTH && /[-_=*]{3}/.test(line) && SEPARATOR_PATTERN.test(line))
  )
}

/** A quick look at how a text begins: false when nothing that begins so can be a quote header. */
export function mayBeginHeader(text: string): boolean {
  return HEADER_START.test(text)
}

/** Whether the mail passes another one on, which then is what the reader wants to see. */
export function isForwardedMail(subject: string | undefined, body: string): boolean {
  return FORWARD_SUBJECT.test(subject ?? '') || FORWARD_MARKER.test(body.slice(0, FORWARD_SCAN_LENGTH))
}
