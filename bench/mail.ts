/** One mail of each kind that the reader's bars name; the newest of the mailbox. */
export const SPECIAL_SUBJECTS = {
  usual: 'Your weekly reading list',
  images: 'Photographs from the coast',
  long: 'The whole report in one mail',
  short: 'A few words among five',
  endless: 'A hundred answers later'
} as const

const MINUTE = 60_000
const PEOPLE = ['Ann Lee', 'Jörg Weiß', 'Chloé Dubois', '田中 花子', 'Юрий Орлов', 'ليلى حداد', 'Tom Baker', 'Ida Holm']
const TEXTS = [
  ['Minutes of the budget meeting', 'Here are the minutes. Please send me your corrections by Friday. '],
  ['Rückfrage zur Rechnung', 'Könnten Sie die Rechnung bitte noch einmal prüfen? Der Betrag stimmt nicht. '],
  ['Projet de traduction', 'Voici la deuxième version du texte, avec les remarques de l’équipe. '],
  ['会議のご案内', '来週の会議についてご連絡いたします。資料は添付のとおりです。'],
  ['Встреча во вторник', 'Предлагаю встретиться во вторник после обеда и обсудить план. '],
  ['موعد الاجتماع', 'نود تأكيد موعد الاجتماع القادم وإرسال جدول الأعمال. '],
  ['Tickets for the concert', 'I could get four seats in the second row. Shall I keep them? ']
] as const

/** After so many, `makeMail` makes the same mails again, with other numbers. */
export const MAIL_KINDS = 280

/**
 * The mail with this number, always the same: talk and newsletters in several languages, every
 * fourth an answer, every tenth with a file.
 */
export function makeMail(number: number, date: number): string {
  const [topic, sentence] = TEXTS[number % TEXTS.length] ?? TEXTS[0]
  const isAnswer = number % 4 === 3
  const subject = isAnswer ? `Re: ${topic} ${number - 1}` : `${topic} ${number}`
  const text = sentence.repeat(3 + (number % 20))
  const newsletter = number % 5 === 0
  return message({
    id: String(number),
    from: PEOPLE[(number * 7) % PEOPLE.length] ?? 'Ann Lee',
    subject,
    date,
    ...(isAnswer && { answers: [String(number - 1)] }),
    parts: [
      newsletter ? ['text/html', newsletterHtml(sentence, 10)] : ['text/plain', text],
      ...(number % 10 === 4 ? [['application/pdf', 'x'.repeat(20_000)] as const] : [])
    ],
    ...(newsletter && { headers: 'List-Unsubscribe: <https://news.example/stop>\r\n' })
  })
}

/** The mails of `SPECIAL_SUBJECTS`, to be delivered in this order. */
export function makeSpecialMails(): readonly string[] {
  const now = Date.now()
  const single = (subject: string, html: string) =>
    message({ id: subject.replaceAll(' ', '.'), from: 'Ann Lee', subject, date: now, parts: [['text/html', html]] })
  return [
    ...conversation(SPECIAL_SUBJECTS.endless, 100, now - 200 * MINUTE),
    ...conversation(SPECIAL_SUBJECTS.short, 5, now - 20 * MINUTE),
    single(SPECIAL_SUBJECTS.long, longHtml()),
    single(SPECIAL_SUBJECTS.images, imagesHtml()),
    single(SPECIAL_SUBJECTS.usual, usualHtml())
  ]
}

/** 25 MB of empty lines, over which the parser takes many seconds. */
export function hostileMail(): string {
  return `From: someone@bench.example\r\nSubject: Nothing\r\n\r\n${'\r\n'.repeat(12_500_000)}`
}

function conversation(subject: string, length: number, start: number): string[] {
  const id = (index: number) => `${length}.${index}`
  return Array.from({ length }, (_, index) =>
    message({
      id: id(index),
      from: PEOPLE[index % 2] ?? 'Ann Lee',
      subject: index === 0 ? subject : `Re: ${subject}`,
      date: start + index * MINUTE,
      ...(index > 0 && { answers: [id(0), id(index - 1)] }),
      parts: [['text/html', newsletterHtml('I see it just as you do. ', 2)]]
    })
  )
}

export function usualHtml(): string {
  return newsletterHtml(TEXTS[0][1], 10)
}

/** Laid out with tables, as newsletters are. */
function newsletterHtml(sentence: string, stories: number): string {
  const story = (_: unknown, index: number) =>
    `<tr><td style="padding:24px;font:16px/1.5 Arial,sans-serif;color:#333"><h2>Story ${index + 1}</h2>` +
    `<p>${sentence.repeat(6)}</p><a href="https://news.example/${index}" style="color:#06c">Read on</a></td></tr>`
  return (
    '<html><head><style>td{vertical-align:top}@media(max-width:600px){table{width:100%!important}}</style></head>' +
    '<body><table width="600" align="center" cellpadding="0" cellspacing="0" style="background:#fff">' +
    `${Array.from({ length: stories }, story).join('')}</table></body></html>`
  )
}

/** About 1 MB of text and tables. */
export function longHtml(): string {
  return newsletterHtml('Sales grew by three per cent in the north and fell in the south. ', 1700)
}

/** Just below 2 MiB, nearly all of it images that stand in the mail itself. */
export function imagesHtml(): string {
  const image = `<p>The beach</p><img src="data:image/bmp;base64,${bitmap(256).toString('base64')}">`
  return `<html><body>${image.repeat(7)}</body></html>`
}

function bitmap(side: number): Buffer {
  const headerLength = 54
  const pixels = side * side * 3
  const bytes = Buffer.alloc(headerLength + pixels, 'sand and sea')
  bytes.fill(0, 0, headerLength).write('BM')
  const fields = { 2: bytes.length, 10: headerLength, 14: 40, 18: side, 22: side, 26: 1 + (24 << 16) }
  for (const [offset, value] of Object.entries(fields)) bytes.writeUInt32LE(value, Number(offset))
  return bytes
}

interface MailFields {
  readonly id: string
  readonly from: string
  readonly subject: string
  readonly date: number
  readonly answers?: readonly string[]
  readonly headers?: string
  readonly parts: readonly (readonly [type: string, content: string])[]
}

function message({ id, from, subject, date, answers = [], headers = '', parts }: MailFields): string {
  const idOf = (name: string) => `<${name}@bench.example>`
  const word = (text: string) => `=?utf-8?B?${Buffer.from(text).toString('base64')}?=`
  const address = `person${from.length}${from.charCodeAt(0)}@bench.example`
  const bodies = parts.map(([type, content]) => {
    const isFile = !type.startsWith('text/')
    return (
      `Content-Type: ${type}; charset=utf-8\r\n${isFile ? 'Content-Disposition: attachment; filename="report.pdf"\r\n' : ''}` +
      `Content-Transfer-Encoding: base64\r\n\r\n${lines(Buffer.from(content).toString('base64'))}\r\n`
    )
  })
  return (
    `Message-ID: ${idOf(id)}\r\nDate: ${new Date(date).toUTCString()}\r\nFrom: ${word(from)} <${address}>\r\n` +
    `To: Robin Doe <robin@bench.example>\r\nSubject: ${word(subject)}\r\n${headers}MIME-Version: 1.0\r\n` +
    `${answers.length > 0 ? `In-Reply-To: ${idOf(answers.at(-1) ?? '')}\r\nReferences: ${answers.map(idOf).join(' ')}\r\n` : ''}` +
    (bodies.length === 1
      ? bodies[0]
      : `Content-Type: multipart/mixed; boundary=part\r\n\r\n--part\r\n${bodies.join('--part\r\n')}--part--\r\n`)
  )
}

function lines(text: string): string {
  return text.replace(/.{76}/g, '$&\r\n')
}
