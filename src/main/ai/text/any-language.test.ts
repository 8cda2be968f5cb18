/*
 * Runs the same expectations over sample mails in many languages: summaries leave out greeting and
 * quoted history, sign-in codes and passwords stay hidden from the model, and booking references
 * stay readable. The samples are plain data, and `describe.each` turns each language into its own
 * group of tests. A last test goes over all languages at once and checks which of them a prompt
 * may name.
 */
import { describe, expect, test } from 'vitest'
import { isVerificationMail } from '../../../shared/categorize.ts'
import { extractVerificationCode } from '../../../shared/secrets/verification-code.ts'
import { languageWords } from '../prompt-formats.ts'
import { promptBody } from '../prompt-text.ts'
import { heuristicDigest } from '../tasks/offline-digest.ts'
import { rawBody } from './mail-body.ts'

/**
 * Spanish and Finnish don't use this constant, because their attribution lines put the address in
 * parentheses.
 */
const ANN = 'Ann Lee <ann@mail.test>'

/** What a mail's text is made of; "§" stands for a secret or a reference. */
interface Samples {
  /**
   * Stands in a paragraph of its own above the sentence and must not turn up in the summary. The
   * Japanese one has several lines, with company, name and a stock phrase, all of which have to be
   * skipped.
   */
  readonly greeting: string
  /**
   * Has to be a single sentence, since the summary is compared with a list of just this one entry.
   * It also has to show the language's own letters, because the last test tells the language by
   * it.
   */
  readonly sentence: string
  /**
   * The line that a mail program puts above the quoted mail. Some hold a line break, as in
   * English, where "wrote:" has slipped to the next line, so a check of single lines isn't enough
   * for them.
   */
  readonly attribution: string
  /**
   * Each entry is tried by itself, so each wording must give the code away without help from the
   * others. The sign stands in front of the words in some and behind them in others, since both
   * orders need their own pattern.
   */
  readonly codes: readonly string[]
  /**
   * The English list also has a web address with the password between the user name and the host,
   * where no word announces it.
   */
  readonly passwords: readonly string[]
  /**
   * The counterpart to the codes, often with the same noun: Spanish has "Tu código de reserva es
   * §" here and "Tu código de verificación es §" among the codes. Only the words around the noun
   * tell them apart.
   */
  readonly booking: string
}

/**
 * The keys serve as the titles of the test groups. The last test also takes Chinese, Japanese and
 * Korean out by these names and expects every other entry to stay unnamed, so a new language with
 * a script of its own may need a change there.
 */
const LANGUAGES: Readonly<Record<string, Samples>> = {
  English: {
    greeting: 'Dear Mr and Mrs Lind,',
    sentence: 'The lamps have arrived at our shop.',
    attribution: `On Wed, Jun 3, 2026 at 10:00 AM ${ANN}\nwrote:`,
    codes: ['Your Acme verification code is §.', '§ is your sign-in code', 'Login code: §'],
    passwords: ['Your password is §', 'pw: §', 'https://mara:§@files.test/a'],
    booking: 'Your confirmation number is §'
  },
  German: {
    greeting: 'Sehr geehrte Damen und Herren,',
    sentence: 'die Lampen sind bei uns im Laden angekommen.',
    attribution: `Am 3. Juni 2026 um 10:00 schrieb ${ANN}:`,
    codes: ['Ihr Sicherheitscode lautet §', '§ ist Ihr Bestätigungscode', 'Zum Anmelden: Ihr Code ist §'],
    passwords: ['Das Passwort ist §', 'Kennwort: §'],
    booking: 'Ihre Buchungsnummer lautet §'
  },
  French: {
    greeting: 'Madame, Monsieur,',
    sentence: 'Les lampes sont arrivées dans notre boutique.',
    attribution: `Le mer. 3 juin 2026 à 10:00, ${ANN} a écrit :`,
    codes: ['Votre code de vérification est §', '§ est votre code de connexion', "Voici le code d'accès : §"],
    passwords: ['Votre mot de passe est §', 'Mot de passe : §'],
    booking: 'Votre numéro de réservation est §'
  },
  Spanish: {
    greeting: 'Estimada señora Lind:',
    sentence: 'Las lámparas han llegado a nuestra tienda.',
    attribution: `El mié, 3 jun 2026 a las 10:00, Ann Lee (<ann@mail.test>)\nescribió:`,
    codes: ['Tu código de verificación es §', '§ es tu código de Acme', 'Código de seguridad: §'],
    passwords: ['Tu contraseña es §', 'Contraseña temporal: §'],
    booking: 'Tu código de reserva es §'
  },
  Portuguese: {
    greeting: 'Prezada senhora Lind,',
    sentence: 'As lâmpadas chegaram à nossa loja.',
    attribution: `Em qua., 3 de jun. de 2026 às 10:00, ${ANN} escreveu:`,
    codes: ['Seu código de verificação é §', '§ é o seu código de acesso', 'Código de segurança: §'],
    passwords: ['A sua senha é §', 'Palavra-passe: §'],
    booking: 'O código da sua reserva é §'
  },
  Italian: {
    greeting: 'Gentile signora Lind,',
    sentence: 'Le lampade sono arrivate nel nostro negozio.',
    attribution: `Il giorno mer 3 giu 2026 alle ore 10:00 ${ANN}\nha scritto:`,
    codes: ['Il tuo codice di verifica è §', '§ è il tuo codice Acme', 'Accedi ad Acme. Il tuo codice è §'],
    passwords: ['La tua password è §', 'Password provvisoria: §'],
    booking: 'Il codice della tua prenotazione è §'
  },
  Dutch: {
    greeting: 'Geachte mevrouw Lind,',
    sentence: 'De lampen zijn in onze winkel aangekomen.',
    attribution: `Op wo 3 jun 2026 om 10:00 schreef ${ANN}:`,
    codes: ['Je verificatiecode is §', '§ is je code voor Acme', 'Uw inlogcode: §'],
    passwords: ['Je wachtwoord is §', 'Wachtwoord: §'],
    booking: 'Uw boekingsnummer is §'
  },
  Swedish: {
    greeting: 'Hej Mara!',
    sentence: 'Lamporna har kommit till vår butik.',
    attribution: `Den ons 3 juni 2026 kl 10:00 skrev ${ANN}:`,
    codes: ['Din verifieringskod är §', '§ är din kod för Acme', 'Engångskod: §'],
    passwords: ['Ditt lösenord är §', 'Lösenord: §'],
    booking: 'Ditt bokningsnummer är §'
  },
  Danish: {
    greeting: 'Kære Mara',
    sentence: 'Lamperne er kommet til vores butik.',
    attribution: `Den ons. 3. jun. 2026 kl. 10.00 skrev ${ANN}:`,
    codes: ['Din bekræftelseskode er §', '§ er din kode til Acme', 'Engangskode: §'],
    passwords: ['Din adgangskode er §', 'Adgangskode: §'],
    booking: 'Dit bookingnummer er §'
  },
  Norwegian: {
    greeting: 'Hei Mara,',
    sentence: 'Lampene har kommet til butikken vår.',
    attribution: `ons. 3. juni 2026 kl. 10:00 skrev ${ANN}:`,
    codes: ['Innloggingskoden din er §', '§ er din engangskode', 'Sikkerhetskode: §'],
    passwords: ['Passordet ditt er §', 'Passord: §'],
    booking: 'Bestillingsnummeret ditt er §'
  },
  Finnish: {
    greeting: 'Hyvä Mara,',
    sentence: 'Lamput ovat saapuneet meidän kauppaamme.',
    attribution: 'ke 3. kesäk. 2026 klo 10.00 Ann Lee (ann@mail.test) kirjoitti:',
    codes: ['Vahvistuskoodisi on §', '§ on Acme-koodisi', 'Kertakäyttökoodi: §'],
    passwords: ['Salasanasi on §', 'Salasana: §'],
    booking: 'Varausnumerosi on §'
  },
  Polish: {
    greeting: 'Szanowna Pani,',
    sentence: 'Lampy dotarły już do naszego sklepu.',
    attribution: `śr., 3 cze 2026 o 10:00 ${ANN} napisał(a):`,
    codes: ['Twój kod weryfikacyjny to §', '§ to Twój kod do Acme', 'Kod do logowania: §'],
    passwords: ['Twoje hasło to §', 'Hasło: §'],
    booking: 'Numer Twojej rezerwacji to §'
  },
  Czech: {
    greeting: 'Dobrý den, paní Lindová,',
    sentence: 'Lampy už dorazily do našeho obchodu.',
    attribution: `st 3. 6. 2026 v 10:00 odesílatel ${ANN} napsal:`,
    codes: ['Váš ověřovací kód je §', '§ je váš kód pro Acme', 'Jednorázový kód: §'],
    passwords: ['Vaše heslo je §', 'Heslo: §'],
    booking: 'Číslo vaší rezervace je §'
  },
  Russian: {
    greeting: 'Уважаемая Мара!',
    sentence: 'Лампы уже прибыли в наш магазин.',
    attribution: `ср, 3 июн. 2026 г. в 10:00, ${ANN}:`,
    codes: ['Ваш код подтверждения: §', '§ — ваш код для входа', 'Код для входа в Acme — §'],
    passwords: ['Ваш пароль — §', 'Пароль: §'],
    booking: 'Номер вашего бронирования: §'
  },
  Ukrainian: {
    greeting: 'Шановна Маро,',
    sentence: 'Лампи вже прибули до нашої крамниці.',
    attribution: `ср, 3 черв. 2026 р. о 10:00 ${ANN} пише:`,
    codes: ['Ваш код підтвердження: §', '§ — ваш код для входу', 'Одноразовий код: §'],
    passwords: ['Ваш пароль — §', 'Пароль: §'],
    booking: 'Номер вашого бронювання: §'
  },
  Greek: {
    greeting: 'Αγαπητή κυρία Λιντ',
    sentence: 'Οι λάμπες έφτασαν σήμερα στο κατάστημά μας.',
    attribution: `Στις Τετ 3 Ιουν 2026 στις 10:00 π.μ., ο/η ${ANN} έγραψε:`,
    codes: ['Ο κωδικός επαλήθευσης είναι §', '§ είναι ο κωδικός ασφαλείας σας', 'ΚΩΔΙΚΟΣ ΕΠΑΛΗΘΕΥΣΗΣ: §'],
    passwords: ['Ο κωδικός πρόσβασης είναι §', 'Συνθηματικό: §'],
    booking: 'Ο αριθμός κράτησής σας είναι §'
  },
  Turkish: {
    greeting: 'Sayın Mara Lind,',
    sentence: 'Lambalar bugün mağazamıza ulaştı.',
    attribution: `${ANN}, 3 Haz 2026 Çar, 10:00 tarihinde şunu\nyazdı:`,
    codes: ['Doğrulama kodunuz: §', 'Acme giriş kodunuz §', 'TEK KULLANIMLIK ŞİFRENİZ: §'],
    passwords: ['Geçici şifreniz: §', 'Sifreniz: §'],
    booking: 'Rezervasyon numaranız: §'
  },
  Vietnamese: {
    greeting: 'Kính gửi bà Mara Lind',
    sentence: 'Những chiếc đèn đã đến cửa hàng chúng tôi.',
    attribution: `Vào Th 4, 3 thg 6, 2026 vào lúc 10:00 ${ANN} đã viết:`,
    codes: ['Mã xác minh của bạn là §', '§ là mã xác minh của bạn', 'Mã đăng nhập: §'],
    passwords: ['Mật khẩu của bạn là §', 'Mật khẩu: §'],
    booking: 'Số đặt chỗ của bạn là §'
  },
  Thai: {
    greeting: 'เรียน คุณมารา',
    sentence: 'โคมไฟที่คุณสั่งมาถึงร้านของเราแล้ววันนี้',
    attribution: `ในวันที่ พ. 3 มิ.ย. 2026 เวลา 10:00 ${ANN} เขียนว่า:`,
    codes: ['รหัสยืนยันของคุณคือ §', '§ คือรหัสยืนยันของคุณ', 'รหัส OTP: §'],
    passwords: ['รหัสผ่านของคุณคือ §', 'รหัสผ่าน: §'],
    booking: 'หมายเลขการจองของคุณคือ §'
  },
  Arabic: {
    greeting: 'عزيزتي مارا،',
    sentence: 'وصلت المصابيح إلى متجرنا اليوم.',
    attribution: `في الأربعاء، ٣ يونيو ٢٠٢٦ في ١٠:٠٠ ص تمت كتابة ما يلي بواسطة ${ANN}:`,
    codes: ['رمز التحقق الخاص بك هو §', '§ هو رمز التحقق الخاص بك', 'رمز الدخول: §'],
    passwords: ['كلمة المرور هي §', 'كلمة السر: §'],
    booking: 'رقم الحجز الخاص بك هو §'
  },
  Chinese: {
    greeting: '尊敬的林女士：',
    sentence: '您订的灯今天已经到店了。',
    attribution: `${ANN} 于2026年6月3日周三 10:00写道：`,
    codes: ['您的验证码是§', '§是您的登录验证码', '【Acme】验证码：§，5分钟内有效'],
    passwords: ['您的密码是§。', '密码：§'],
    booking: '您的预订号是§'
  },
  Japanese: {
    greeting: '株式会社リンド\nリンド 真良 様\n\nいつもお世話になっております。',
    sentence: 'ご希望のランプが本日店に届きました。',
    attribution: `2026年6月3日(水) 10:00 ${ANN}:`,
    codes: ['認証コードは§です', '§があなたの認証コードです', 'ログインコード：§', '認証番号：§'],
    passwords: ['パスワードは § です', 'パスワード：§'],
    booking: '予約番号は§です'
  },
  Korean: {
    greeting: '안녕하세요, 마라님.',
    sentence: '주문하신 램프가 오늘 매장에 도착했습니다.',
    attribution: '2026년 6월 3일 (수) 오전 10:00, Ann Lee <ann@mail.test>님이 작성:',
    codes: ['인증번호는 §입니다', '§은(는) 회원님의 Acme 코드입니다', '보안 코드: §', '인증번호[§]를 입력하세요'],
    passwords: ['비밀번호는 §입니다', '비밀번호: §'],
    booking: '예약 번호는 §입니다'
  }
}

/**
 * Takes the same two steps as a real mail: `rawBody` reads the words and finds the codes in them,
 * then `promptBody` makes the text for the model. The subject says nothing of codes, so the text
 * has to give them away by itself.
 */
const shown = (text: string, subject = 'Acme') => promptBody(rawBody({ subject, text }), []).text

// Each entry is a pair of name and samples, and `%s` takes the name. English, with three codes and
// three passwords, gets eight tests: one for the reply, three, three, and one for the booking.
describe.each(Object.entries(LANGUAGES))('%s', (_language, samples) => {
  const { greeting, sentence, attribution, codes, passwords, booking } = samples

  test('a reply is summed up by what its writer says', () => {
    // The older text has no ">" in front, so the attribution line alone tells where the writer's
    // words end. If it isn't recognized, "What was written before." counts as part of the reply.
    const text = `${greeting}\n\n${sentence}\n\n${attribution}\n\nWhat was written before.`
    const mail = { id: '', subject: 'Acme', from: { email: 'ann@mail.test' }, to: [], date: 0, text }
    // Without `as const`, 'auto' would widen to `string` and no longer fit a type that lists the
    // allowed languages.
    const request = { labels: [], language: 'auto', now: 0, userName: '', userEmail: '' } as const
    // Comparing the whole list also catches a greeting or an attribution line that comes along as
    // a further sentence.
    expect(heuristicDigest({ ...request, mail: { ...mail, hasListUnsubscribe: false } }).insight.summary).toEqual([
      sentence
    ])
  })

  test.each(codes)('the model doesn’t see the code in %j', (words) => {
    // `replace` with a string fills in the first "§" only, so a sample may hold just one. "Login
    // code: §" becomes "Login code: 482913".
    const text = words.replace('§', '482913')
    // The code is tried twice: as the mail itself, and quoted below a reply that says nothing of
    // codes. The second mail fails if only the newest message is searched.
    for (const mail of [text, `${sentence}\n\n${attribution}\n\n> ${text}`]) {
      expect(shown(mail)).not.toContain('482913')
    }
    // Now the words are the subject and no text is given, so the subject alone has to be enough
    // for both checks.
    const facts = { subject: text, hasListUnsubscribe: false, hasCalendarInvite: false }
    // Asks for the exact digits, so a wrong number nearby doesn't pass. One Chinese sample also
    // holds a 5, for the minutes that its code is valid.
    expect(extractVerificationCode({ ...facts, category: 'important' })).toBe('482913')
    expect(isVerificationMail({ ...facts, from: { email: 'no-reply@acme.test' } })).toBe(true)
  })

  test.each(passwords)('nor the password in %j', (words) => {
    // Looks for "Sunny" and not for the whole "Sunny777", so the test also fails when just the
    // digits are hidden and the letters stay.
    expect(shown(words.replace('§', 'Sunny777'))).not.toContain('Sunny')
  })

  test('but a booking’s reference', () => {
    // Letters mixed with digits look much like a code. This holds the balance to the tests above,
    // which a rule that hides every such word would pass.
    expect(shown(booking.replace('§', 'QX7T2P'))).toContain('QX7T2P')
  })
})

test('a prompt names no language that the letters don’t tell', () => {
  // The straight apostrophe is what the prompt's words contain, and the strings are compared
  // exactly.
  const itsOwn = 'the language of the email’s newest message'.replace('’', "'")
  // The English question stands below the attribution line, as part of the older mail, and must
  // not sway the answer for any language.
  const spoken = Object.entries(LANGUAGES).map(([language, { sentence, attribution }]) => [
    language,
    languageWords('auto', `${sentence}\n${attribution}\nWhat have you written to me about the lamps?`)
  ])
  // Turns the pairs back into a record, so that the three languages with telling scripts can be
  // taken out by name and the rest checked together.
  const { Chinese, Japanese, Korean, ...others } = Object.fromEntries(spoken)
  expect([Chinese, Japanese, Korean]).toEqual([
    `Simplified Chinese, ${itsOwn}`,
    `Japanese, ${itsOwn}`,
    `Korean, ${itsOwn}`
  ])
  // A set folds equal answers into one. A single language name among them would add a second entry
  // and fail, and that goes for Russian, Greek or Thai as well as for the Latin alphabet.
  expect(new Set(Object.values(others))).toEqual(new Set([itsOwn]))
})
