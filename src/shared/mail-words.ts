// What mail programs and writers put around a mail's own words, by language: to teach the program another one, add
// a row. All are parts of regular expressions that ignore letter case and read a text with single blanks.

interface MailWords {
  /** Before the subject of a reply, and of a mail that is passed on. */
  readonly reply?: string
  readonly forward?: string
  /** Above a quote, at the end of a line such as "On Monday, Ann wrote:". */
  readonly wrote: string
  /** Labels in the header that some programs put above a quote. */
  readonly from?: string
  readonly sent?: string
  /** Between two rows of hyphens above a quote. */
  readonly original?: string
  readonly forwarded?: string
  /** How a letter begins. */
  readonly greeting?: string
  /** In the line that leads to the same newsletter on the web. */
  readonly inBrowser?: string
}

/** Where the writer's name stands behind the verb: "schrieb Ann:". */
const AND_NAME = '(?: [^:：]*)?'
/** Where the reader's name stands before the greeting: "Deniz Hanım, merhaba". */
const NAME_AND = '(?:[^\\s,，.!?]{1,20}[,，]? ){0,3}'

/**
 * For words that many write without their accents: Greek capitals have none. An "İ" and an "ı" are no "i" to an
 * expression, whatever letter case it ignores.
 */
export function inAnySpelling<Row extends Readonly<Record<string, string>>>(row: Row): Row {
  const spellings = (letter: string) =>
    /[iı]/.test(letter) ? '[iıİ]' : `[${letter}${letter.normalize('NFD').charAt(0)}]`
  const words = Object.entries(row).map(([kind, each]) => [kind, each.replace(/[iıçğöşüάέήίόύώϊϋ]/g, spellings)])
  return Object.fromEntries(words)
}

const LANGUAGES: Readonly<Record<string, MailWords>> = {
  en: {
    reply: 're',
    forward: 'fwd?',
    wrote: 'wrote',
    from: 'from',
    sent: 'sent|date',
    original: 'original message',
    forwarded: 'forwarded message',
    greeting: 'hi|hello|hey|dear|greetings|good (?:morning|afternoon|evening|day)|to whom it may concern',
    inBrowser: 'in (?:(?:your|a|the) )?(?:web ?)?browser'
  },
  de: {
    reply: 'aw',
    forward: 'wg',
    wrote: `schrieb${AND_NAME}`,
    from: 'von',
    sent: 'gesendet|datum',
    original: 'ursprüngliche nachricht|original-?nachricht',
    forwarded: 'weitergeleitete nachricht',
    greeting: 'hallo|guten (?:tag|morgen|abend)|sehr geehrte[rs]?|liebe[rs]?|moin|servus|grüß (?:gott|dich|euch|sie)',
    inBrowser: 'im (?:web)?browser'
  },
  fr: {
    forward: 'tr',
    wrote: '(?:a )?écrit',
    from: 'de',
    sent: 'envoyé|date',
    original: "message (?:d['’]origine|original)",
    forwarded: 'message transféré',
    greeting: 'bonjour|bonsoir|salut|ch(?:er|ère)s?|madame|mesdames|monsieur|messieurs',
    inBrowser: '(?:dans|sur) (?:(?:votre|un|le) )?navigateur'
  },
  es: {
    forward: 'rv',
    wrote: `escribi[oó]${AND_NAME}`,
    from: 'de',
    sent: 'enviado(?: el)?|fecha',
    original: 'mensaje original',
    forwarded: 'mensaje reenviado',
    greeting: 'hola|buen[oa]s (?:días|tardes|noches)|buen día|estimad[oa]s?|querid[oa]s?',
    inBrowser: 'en (?:(?:tu|su|el) )?navegador'
  },
  pt: {
    reply: 'res',
    forward: 'enc',
    wrote: 'escreveu',
    from: 'de',
    sent: 'enviad[oa](?: em)?|data',
    original: 'mensagem original',
    forwarded: 'mensagem encaminhada',
    greeting: 'olá|oi|bom dia|boa (?:tarde|noite)|prezad[oa]s?|car[oa]s?|exm[oa]s?',
    inBrowser: 'no (?:seu )?navegador'
  },
  it: {
    reply: 'r|rif',
    forward: 'i',
    wrote: 'ha scritto',
    from: 'da',
    sent: 'inviato|data',
    original: 'messaggio originale',
    forwarded: 'messaggio inoltrato',
    greeting:
      'ciao|buon(?: ?giorno|a ?sera| pomeriggio|dì)|salve|gentil(?:e|i|issim[oaie])|gent\\.(?:le|m[oaie])|egregi[oa]?|egr|cari|spett(?:abile)?',
    inBrowser:
      '(?:nel|dal) (?:(?:tuo|suo) )?browser|problemi di visualizzazione|non (?:riesc[ie] a )?visualizz(?:i|a|are) (?:correttamente|bene|(?:questa|la) (?:e-?mail|newsletter))'
  },
  nl: {
    reply: 'antw',
    forward: 'doorst',
    wrote: `schreef${AND_NAME}`,
    from: 'van',
    sent: 'verzonden|datum',
    original: 'oorspronkelijk bericht',
    forwarded: 'doorgestuurd bericht',
    greeting: 'beste|geachte|goede(?:morgen|middag|navond|ndag)|hoi',
    inBrowser: 'in (?:(?:je|uw|de) )?(?:web)?browser'
  },
  sv: {
    reply: 'sv',
    forward: 'vb',
    wrote: `skrev${AND_NAME}`,
    from: 'från',
    sent: 'skickat|datum',
    original: 'ursprungligt meddelande|originalmeddelande',
    forwarded: 'vidarebefordrat meddelande',
    greeting: 'hej|hejsan|kära|god (?:morgon|kväll|dag)',
    inBrowser: 'i (?:din )?webbläsaren?'
  },
  // Danes also forward with the "VS:" of a Finnish reply. An open quote in each reply would be the worse mistake.
  da: {
    reply: 'sv',
    wrote: `skrev${AND_NAME}`,
    from: 'fra',
    sent: 'sendt|dato',
    original: 'oprindelig (?:meddelelse|besked)',
    forwarded: 'videresendt (?:meddelelse|besked)',
    greeting: 'kære|goddag|god (?:morgen|aften)',
    inBrowser: 'i (?:din )?browseren?'
  },
  no: {
    wrote: `skrev${AND_NAME}`,
    original: 'opprinnelig melding',
    forwarded: 'videresendt melding',
    greeting: 'hei|kjære|god kveld',
    inBrowser: 'i (?:din )?nettleser(?:en)?'
  },
  fi: {
    reply: 'vs',
    forward: 'vl',
    wrote: 'kirjoitti',
    from: 'lähettäjä',
    sent: 'lähetetty|päivämäärä',
    original: 'alkuperäinen viesti',
    forwarded: '(?:edelleen)?(?:välitetty|lähetetty) viesti',
    greeting: 'moi|terve|hyvää (?:päivää|huomenta|iltaa)|arvoisa',
    inBrowser: 'selaime(?:ssa|lla)si|selaime(?:ssa|lla)'
  },
  pl: {
    reply: 'odp',
    forward: 'pd',
    wrote: 'napisa[łl](?:a|\\(a\\))?|pisze|wiadomość napisana przez .{1,150} o godz\\. \\d\\d?:\\d\\d',
    from: 'od',
    sent: 'wysłan[eoy]|data',
    original: 'oryginalna wiadomość|wiadomość oryginalna',
    forwarded: '(?:przekazana|przesłana) wiadomość|wiadomość przekazana|treść przekazanej wiadomości',
    greeting: 'cześć|witam(?: serdecznie)?|witaj|dzień dobry|dobry wieczór|szanown[aeiy]|drog(?:a pani|i panie)',
    inBrowser: 'w (?:(?:swojej|twojej) )?przeglądarce'
  },
  cs: {
    wrote: 'napsal(?:[ao]|\\(a\\))?',
    from: 'od',
    sent: 'odesláno|datum',
    original: 'původní zpráva',
    forwarded: 'přeposlaná zpráva',
    greeting: 'dobr[ýé] (?:den|večer|ráno)|ahoj|vážen[ýáíé]|mil[ýáí]',
    inBrowser: 've? (?:(?:svém|vašem) )?prohlížeči'
  },
  ru: {
    reply: 'ответ|отв|на',
    forward: 'пересл|пересылка',
    wrote: 'написал(?:[аи]|\\(а\\))?|пишет',
    from: 'от(?: кого)?',
    sent: 'отправлено|дата',
    original: '(?:исходное|оригинальное) сообщение',
    forwarded: '(?:пересланное|пересылаемое|перенаправленное) сообщение',
    greeting: `${NAME_AND}(?:здравствуй(?:те)?|привет(?:ствую)?|добрый (?:день|вечер)|доброе утро|доброго (?:дня|вечера|времени суток))|уважаем(?:ый|ая|ые)|дорог(?:ой|ая|ие)`,
    inBrowser: 'в (?:вашем )?браузере'
  },
  uk: {
    reply: 'відп',
    wrote: 'написав(?:ла|\\(-?ла\\))?|написала|пише',
    from: 'від(?: кого)?',
    sent: 'надіслано|дата',
    original: '(?:вихідне|оригінальне) повідомлення',
    forwarded: 'переслане повідомлення',
    greeting: `${NAME_AND}(?:вітаю|вітаємо|привіт|добрий (?:день|вечір|ранок)|доброго (?:дня|ранку|вечора))|шановн(?:ий|а|і)|дорог(?:ий|а|і)`,
    inBrowser: '[ву] (?:вашому )?(?:браузері|переглядачі)'
  },
  el: inAnySpelling({
    reply: 'απ|σχετ|απάντηση',
    forward: 'πρθ|προώθηση',
    wrote: 'έγραψε',
    from: 'από',
    sent: 'στάλθηκε|αποστολή|ημερομηνία',
    original: 'αρχικό μήνυμα',
    forwarded: 'προωθημένο μήνυμα',
    greeting: 'καλη(?:μέρα|σπέρα)(?: σας)?|γεια (?:σας|σου)|χαίρετε|αγαπητ(?:έ|ή|οί|ές)|αξιότιμ(?:ε|η|οι)',
    inBrowser: 'στο (?:πρόγραμμα περιήγησης|browser)'
  }),
  tr: inAnySpelling({
    reply: 'ynt|yan|yanıt|cevap',
    forward: 'ilt|ilet',
    wrote: 'yazdı(?: \\([^()]{1,40}\\))?',
    from: 'kimden|gönderen',
    sent: 'gönderildi|gönder(?:me|ilme) (?:tarihi|zamanı)|tarih',
    original: 'özgün ileti|orijinal (?:mesaj|ileti)',
    forwarded: '(?:iletilen|iletilmiş|yönlendirilen) (?:mesaj|ileti)',
    greeting: `${NAME_AND}(?:merhaba(?:lar)?|selam(?:lar)?|günaydın|(?:iyi|hayırlı) (?:günler|akşamlar|çalışmalar|işler)(?: dilerim)?|kolay gelsin)|sayın|değerli|sevgili`,
    inBrowser: 'tarayıcı(?:da|nızda|nda)'
  }),
  ar: {
    reply: 'رد',
    forward: 'إعادة توجيه',
    wrote: `كتبت?${AND_NAME}|بواسطة${AND_NAME}`,
    from: 'من',
    sent: 'تم الإرسال|تاريخ الإرسال|التاريخ',
    original: 'الرسالة الأصلية',
    forwarded: 'رسالة (?:معاد توجيهها|مُعاد توجيهها|محولة)',
    greeting: 'مرحب[اً]+|أهل[اً]+|السلام عليكم|عزيز(?:ي|تي)|تحية طيبة|السادة|السيدة?',
    inBrowser: 'في (?:ال)?متصفح'
  },
  zh: {
    reply: '回复|答复|回覆|答覆|回信',
    forward: '转发|轉發|轉寄',
    wrote: '写道|寫道',
    from: '发件人|發件人|寄件人|寄件者',
    sent: '发送时间|發送時間|寄件日期|已傳送|傳送|日期|发自我的|發自我的',
    original: '原始(?:邮件|郵件|消息)|回复的原邮件|(?:邮件|郵件)原件',
    forwarded: '(?:转发|轉寄|轉發).{0,2}(?:邮件|郵件|消息|信息)(?:信息|資訊)?',
    greeting: `${NAME_AND}(?:您好|你好)|大家好|嗨|亲爱的|親愛的|尊敬的|各位|敬啟者`,
    inBrowser: '浏览器|瀏覽器'
  },
  ja: {
    reply: '返信',
    forward: '転送',
    wrote: '書きました|のメール',
    from: '差出人|送信元',
    sent: '(?:送信)?日時|日付',
    original: '元のメッセージ|オリジナルメッセージ',
    forwarded: '転送(?:された)?メッセージ',
    greeting:
      'こんにちは|こんばんは|おはようございます|(?:いつも|平素より|大変)*お世話になって(?:おり|い)ます|お疲れ様です|拝啓|[^\\n。、]{1,30}(?:様|さん|御中|各位)(?=[\\s、]|$)|株式会社[^\\s。、]{1,20}$',
    inBrowser: 'ブラウザ'
  },
  ko: {
    reply: '답장|회신',
    forward: '전달',
    wrote: '작성(?:했습니다)?|썼습니다|쓴 글',
    from: '보낸 ?사람',
    sent: '보낸 ?날짜|날짜|보냄',
    original: '원본 ?(?:메[시세]지|메일)',
    forwarded: '전달된 ?(?:메[시세]지|메일)',
    greeting: `${NAME_AND}안녕하(?:세요|십니까)(?: (?:[^\\s.,]{1,10} )?[^\\s.,]{1,10}님(?=[\\s,.]|$))?|(?:[^\\s.,]{1,10} )?[^\\s.,]{1,10} ?(?:님께?|귀하)(?=[\\s,]|$)`,
    inBrowser: '브라우저'
  },
  hi: { wrote: 'ने लिखा' },
  th: {
    reply: 'ตอบ(?:กลับ)?',
    forward: 'ส่งต่อ',
    wrote: 'เขียน(?:ว่า)?',
    from: 'จาก',
    sent: 'ส่ง(?:เมื่อ|จาก)?|วันที่',
    original: 'ข้อความต้นฉบับ',
    forwarded: 'ข้อความที่ส่งต่อ',
    greeting: '(?:กราบ)?เรียน(?: (?:คุณ|ท่าน|ผู้)\\S{0,40})?|สวัสดี(?:ค่ะ|ครับ)?',
    inBrowser: 'เบราว์เซอร์'
  },
  vi: {
    reply: 'trả lời',
    forward: 'chuyển tiếp',
    wrote: 'đã viết',
    from: 'từ|người gửi',
    sent: 'đã gửi|ngày(?: gửi)?',
    original: 'thư gốc',
    forwarded: '(?:thư|tin nhắn) (?:đã )?(?:được )?chuyển tiếp',
    greeting:
      '(?:kính|thân) (?:gửi|chào|thưa)(?: (?:ông|bà|anh|chị|quý (?:khách hàng|công ty|khách|vị)))?|(?:xin |em )?chào|thưa',
    inBrowser: 'trình duyệt'
  }
}

/** One kind of words of every language in a table, as one part of a pattern. */
export function ofAllLanguages<Kind extends string>(
  table: Readonly<Record<string, { readonly [kind in Kind]?: string }>>,
  kind: Kind
): string {
  const words = Object.values(table).flatMap((language) => language[kind] ?? [])
  return `(?:${[...new Set(words)].join('|')})`
}

const LETTER = '[\\p{Script=Latin}\\p{Script=Cyrillic}\\p{Script=Greek}\\p{Script=Arabic}\\d_]'
/** `\\b` would end a word at any accent, and the scripts of East Asia put no blank around a word. */
export const WORD_EDGE = `(?!(?<=${LETTER})${LETTER})`

/** For patterns that know the letters of all scripts. */
export function wholeWord(words: string): string {
  return `${WORD_EDGE}(?:${words})${WORD_EDGE}`
}

export const inAnyLanguage = (kind: keyof MailWords) => ofAllLanguages(LANGUAGES, kind)

const REPLY = inAnyLanguage('reply')
const FORWARD = inAnyLanguage('forward')
/** "[2]" counts the replies. Nothing here can match a text in two ways, or thousands of blanks would take for ever. */
const AFTER_PREFIX = '\\s*(?:\\[\\d+\\]\\s*)?[:：]\\s*'
const PREFIXES = new RegExp(`^\\s*(?:(?:${REPLY}|${FORWARD})${AFTER_PREFIX})+`, 'i')

export const REPLY_PREFIX = new RegExp(`^\\s*${REPLY}${AFTER_PREFIX}`, 'i')
export const FORWARD_PREFIX = new RegExp(`^\\s*${FORWARD}${AFTER_PREFIX}`, 'i')

/** The subject as its first writer gave it. */
export function withoutPrefixes(subject: string): string {
  return subject.replace(PREFIXES, '')
}

/** At the start of a letter. */
export const GREETING = new RegExp(`^${inAnyLanguage('greeting')}${WORD_EDGE}`, 'iu')
