// What one-time codes and passwords are called, by language. All are parts of regular expressions that ignore letter
// case and know the letters of all scripts.

import { inAnySpelling, ofAllLanguages, wholeWord } from '../mail-words.ts'

interface SecretNames {
  /** A one-time code, and nothing else. */
  readonly code: string
  /** The same where it brings a number, but elsewhere somebody's name: "TAN: 482913" and "Alice Tan: lunch". */
  readonly codeOrName?: string
  /** The same, or the reference of a booking. */
  readonly confirmation?: string
  /** "Code" alone, and what makes it the reader's own: "your", which some languages say in the same word. */
  readonly bare?: string
  readonly your?: string
  readonly yourCode?: string
  readonly password?: string
  /** Between a secret's name and the secret, and between a code and its name. */
  readonly is?: string
  readonly isYour?: string
  /** Parts of words in mail about signing in, and their beginnings in mail about orders, bookings and parcels. */
  readonly signIn?: string
  readonly booking?: string
  /** The code for which a parcel is handed out. */
  readonly pickup?: string
}

/** Some languages let a word end in many ways. */
const END = '\\p{L}{0,4}'
/** As in "验证码482913" and "인증번호(482913)". */
const BEFORE_DIGITS = '(?<=[码碼号호드])(?=[([]?\\d)'

/** A bank's TAN, told by the word before it and its capitals: "tan" is also Spanish for "so", and "Tan" a name. */
const TAN = [
  '(?<!\\p{L})(?:sms|push|photo|chip|mobile|m)(?:-?tan| (?-i:TAN))(?!\\p{L})',
  '(?<=(?<!\\p{L})(?:d(?:ie|er)|(?:ein|dies|ihr|dein)er?|folgende|neue) (?:\\S{1,20} )?)(?-i:TAN)(?!\\p{L})'
].join('|')

const LANGUAGES: Readonly<Record<string, SecretNames>> = {
  en: {
    code: `(?:verification|security|authentication|auth|log-?in|sign-?in|access|one[\\s-]time|activation|reset|2fa|two[\\s-]factor)[\\s-]{0,3}(?:code|pin|passcode|otp)|one[\\s-]time password|${wholeWord('otp(?!\\sbank)|passcode')}`,
    confirmation: 'confirmation[\\s-]{0,3}(?:code|pin)',
    bare: 'code|pin',
    your: 'your',
    password: `password|passwd|pwd|pass\\s?phrase|passcode|${wholeWord('pw')}`,
    is: 'is',
    isYour: 'is your',
    pickup: '(?:pick-?up|collection|delivery|locker)[\\s-]{0,3}(?:code|pin)'
  },
  de: {
    code: `(?:sicherheits|verifizierungs|anmelde|login|einmal|zugangs|freischalt|freigabe|registrierungs|aktivierungs)[\\s-]?(?:code|pin|tan)|einmal(?:pass|kenn)wort|${TAN}`,
    codeOrName:
      '(?<!\\p{L}|(?<!\\p{L})mr?s?\\.? )tan(?=[\\s-]{0,3}(?:[):=]|\\d{3}\\s?\\d|(?:code|nummer|is|ist|lautet|für|zu[rm]|ein)(?!\\p{L})))',
    confirmation: 'bestätigungs[\\s-]?(?:code|pin)',
    your: 'ihr|dein',
    password: 'kennwort|passwort',
    is: 'ist|lautet',
    isYour: 'ist (?:ihr|dein)',
    signIn: 'anmeld|einlogg|bestätig|sicherheit',
    booking: 'buchung|reise|flug|passagier|termin(?!a)|bestell|sendung|postleitzahl|gutschein|rabatt',
    pickup: '(?:abhol|paket|zustell)[\\s-]?(?:code|pin)'
  },
  fr: {
    code: "code (?:de (?:v[ée]rification|s[ée]curit[ée]|connexion|validation)|d['’](?:acc[èe]s|authentification|activation)|[àa] usage unique)",
    confirmation: 'code de confirmation',
    your: 'votre|ton',
    password: 'mot de passe',
    is: 'est(?: le)?',
    isYour: 'est (?:votre|ton)',
    signIn: 'connexion|connecter|vérifi',
    booking: 'réservation|voyage|passager|rendez-vous|commande|billet|colis|réduction|code client',
    pickup: 'code de (?:retrait|livraison)'
  },
  es: {
    code: 'c[óo]digo de (?:verificaci[óo]n|seguridad|acceso|inicio de sesi[óo]n|activaci[óo]n|autenticaci[óo]n|un solo uso)|clave (?:din[áa]mica|temporal|de (?:seguridad|un solo uso))|token de (?:acceso|seguridad)',
    confirmation: 'c[óo]digo de confirmaci[óo]n',
    bare: 'c[óo]digo',
    your: 'tu|su|(?:este|siguiente)(?= c[óo]digo)',
    password: 'contrase[ñn]a',
    is: 'es',
    isYour: 'es (?:tu|su)',
    signIn: 'inici(?:o|ar|a) (?:de )?sesión|verific|acceso|acceder',
    booking: 'reservas?(?!\\p{L})|vuelo|viaje|pasajer|(?:su|tu|seu) pedido|billete|descuento|cupón|promocional',
    pickup: 'c[óo]digo de (?:recogida|entrega)'
  },
  pt: {
    code: 'c[óo]digo de (?:verifica[çc][ãa]o|seguran[çc]a|acesso|login|ativa[çc][ãa]o|autentica[çc][ãa]o|uso [úu]nico)',
    confirmation: 'c[óo]digo de confirma[çc][ãa]o',
    your: 'seu|teu',
    password: 'senha|palavra-passe',
    is: 'é',
    isYour: 'é (?:o )?(?:seu|teu)',
    signIn: 'iniciar sessão|acess|entrar',
    booking: 'voos?(?!\\p{L})|viagem|passageir|encomenda|desconto|cupom',
    pickup: 'c[óo]digo de (?:levantamento|retirada|recolha)'
  },
  it: {
    code: "codice (?:di (?:verifica|sicurezza|accesso|attivazione|autenticazione)|per (?:l['’]accesso|accedere|verificare)|monouso|temporaneo|usa e getta|otp)|password (?:monouso|usa e getta)",
    confirmation: 'codice di conferma',
    bare: 'codice',
    your: 'tuo|suo|vostro',
    password: "parola d['’]ordine",
    is: 'è',
    isYour: 'è il (?:tuo|suo|vostro)',
    signIn: 'acced|accesso|verific',
    booking:
      'prenotazion|volo|viaggio|passegger|appuntamento|ordine|biglietto|spedizion|sconto|promozional|postale|codice (?:cliente|fiscale)',
    pickup: 'codice di (?:ritiro|consegna)'
  },
  nl: {
    code: '(?:verificatie|beveiligings|inlog|toegangs|activerings|activatie)[\\s-]?code|eenmalige (?:toegangs)?code',
    confirmation: 'bevestigingscode',
    your: 'je(?= \\S{0,20}code)|jouw|uw',
    password: 'wachtwoord',
    is: 'luidt',
    isYour: 'is (?:je|jouw|uw)',
    signIn: 'inlog|aanmeld|verifi|bevestig',
    booking: 'boeking|reservering|vlucht|passagier|afspraak|bestelling|korting',
    pickup: 'afhaalcode|pincode'
  },
  sv: {
    code: '(?:verifierings|säkerhets|inloggnings|engångs|aktiverings)kod(?:en)?',
    confirmation: 'bekräftelsekod(?:en)?',
    bare: 'kod(?:en)?',
    your: 'din',
    password: 'lösenord(?:et)?',
    is: 'är',
    isYour: 'är din',
    signIn: 'logga in|inlogg|verifier|bekräft',
    booking: 'bokning|flyg|passagerare|beställning',
    pickup: '(?:upp)?hämt(?:nings)?kod(?:en)?'
  },
  da: {
    code: '(?:verifikations|verificerings|sikkerheds|login|engangs|aktiverings)[\\s-]?koden?',
    confirmation: 'bekræftelseskoden?',
    bare: 'koden?',
    password: 'adgangskoden?|kodeord(?:et)?',
    is: 'er',
    isYour: 'er din',
    signIn: 'log(?:ge)? ind|bekræft',
    booking: 'flyrejse|rejse|passager|bestilling|rabat',
    pickup: 'afhentningskoden?'
  },
  no: {
    code: '(?:verifiserings|verifikasjons|sikkerhets|innloggings|påloggings)koden?',
    confirmation: 'bekreftelseskoden?',
    yourCode: 'koden? din',
    password: 'passord(?:et)?',
    signIn: 'logg(?:e)? inn|innlogg|pålogg|bekreft',
    booking: 'flyreise|passasjer',
    pickup: 'hentekoden?'
  },
  fi: {
    code: '(?:todennus|varmennus|turva|kirjautumis|kertakäyttö|aktivointi)koodi(?:si)?',
    confirmation: 'vahvistuskoodi(?:si)?',
    bare: 'koodi(?:si)?',
    yourCode: 'koodisi',
    password: `salasana${END}`,
    is: `(?<=salasana${END} )on`,
    isYour: 'on(?= (?:\\S{1,20} ){0,2}\\S{0,20}koodi)(?: \\S{1,20}-)?',
    signIn: 'kirjaud|kirjautu|vahvist',
    booking: 'varau[sk]|matkustaj|tilau[sk]|alennus',
    pickup: 'noutokoodi(?:si)?'
  },
  pl: {
    code: `kod${END} (?:weryfikacyjn|bezpieczeństwa|dostępu|(?:do )?logowania|aktywacyjn|jednorazow|autoryzacyjn|sms)${END}|jednorazow${END} (?:kod|hasł)${END}`,
    confirmation: `kod${END} potwierdz\\p{L}{1,6}`,
    bare: 'kodu?',
    your: 'twój|twojego',
    password: 'hasł[oa]',
    is: '(?<=hasło )to|brzmi',
    isYour: 'to twój',
    signIn: 'logowa|zaloguj|weryfik|potwierd',
    booking:
      'rezerwacj|(?:twój|państwa|na) lot(?!\\p{L})|lotu(?!\\p{L})|podróż|pasażer|wizyt|zamówieni|zniżk|kupon|pocztow|kod (?:produktu|towaru|klienta|cn|ean)(?!\\p{L})',
    pickup: `kod${END} odbioru`
  },
  cs: {
    code: '(?:ověřovací|bezpečnostní|přihlašovací|aktivační|autorizační|jednorázový) kód|jednorázové heslo',
    confirmation: 'potvrzovací kód',
    bare: 'kód',
    your: 'váš|tvůj',
    password: 'hesl[oa]',
    is: 'je|zní',
    isYour: 'je (?:váš|tvůj)',
    signIn: 'přihlá|přihlaš|ověř',
    booking: 'rezervac|letenk|cestujíc|objednáv|schůzk|slev|poštovní',
    pickup: 'kód (?:pro|k) vyzvednutí'
  },
  ru: {
    code: `код${END} (?:проверки|безопасности|доступа|авторизации|активации|верификации|(?:для )?входа)|сообщайте (?:этот )?код|(?:проверочн|одноразов|защитн)${END} (?:код|парол)${END}`,
    confirmation: `код${END} подтверждения`,
    bare: 'код',
    your: 'ваш|твой',
    password: 'парол[ья]',
    is: '(?<=парол[ья] )[-–—]',
    isYour: '[-–—](?: ваш|(?= код подтверждения))',
    signIn: 'вход|войти|войдите|подтверд|авториз',
    booking:
      'бронировани|брон[ьи]|рейс|поездк|пассажир|заказ|скидк|купон|почтов|трек|накладн|артикул|код (?:товара|тн)',
    pickup: `код${END} (?:получения|выдачи)|${wholeWord(`пин(?:-?код${END})?`)}`
  },
  uk: {
    code: `код${END} (?:перевірки|безпеки|доступу|авторизації|активації|(?:для )?входу)|повідомляйте (?:цей )?код|одноразов${END} (?:код|парол)${END}`,
    confirmation: `код${END} підтвердження`,
    signIn: 'вхід|входу|увійти|увійдіть|підтверд',
    booking: 'бронюванн|поїздк|пасажир|замовленн|знижк|поштов|накладн|артикул|код (?:товару|укт)'
  },
  el: inAnySpelling({
    code: 'κωδικ(?:ός|ό) (?:επαλήθευσ(?:ης|ής)|ασφαλείας|σύνδεσης|ταυτοποίησης|ενεργοποίησης|(?:μίας|μιας) χρήσης)',
    confirmation: 'κωδικ(?:ός|ό) επιβεβαίωσ(?:ης|ής)',
    bare: 'κωδικός',
    yourCode: 'κωδικός σας',
    password: 'κωδικ(?:ός|ό) πρόσβασης|συνθηματικό',
    is: 'είναι',
    isYour: 'είναι ο',
    signIn: 'σύνδεση|συνδεθ|ταυτοποί',
    booking:
      'κράτησ|πτήσ|ταξίδ|επιβάτ|παραγγελί|αποστολ|έκπτωσ|κουπόνι|ταχυδρομικ|κωδικ(?:ός|ό) (?:προϊόντος|είδους|πελάτη)'
  }),
  tr: inAnySpelling({
    code: `(?:doğrulama|güvenlik|giriş|erişim|aktivasyon|tek kullanımlık|sms|3d secure) (?:kod|şifre|parola)${END}`,
    confirmation: `onay kod${END}`,
    bare: 'kod(?:u|unuz)',
    yourCode: 'kodunuz',
    password: `(?:şifre|parola)${END}`,
    // No word stands between a code and its name.
    isYour: '(?=(?:doğrulama|onay|güvenlik|giriş) kodunuz)',
    signIn: 'giriş|oturum|doğrula',
    booking:
      'rezervasyon|uçuş|seyahat|yolcu|randevu|sipariş|indirim|kargo|gtip|(?:posta|takip|ürün|stok|renk|müşteri) kod',
    pickup: `teslim(?:at)? kod${END}`
  }),
  ar: {
    code: '(?:رمز|كود) (?:التحقق|الأمان|(?:تسجيل )?الدخول|التفعيل|الوصول)',
    confirmation: '(?:رمز|كود) التأكيد',
    bare: '(?:ال)?(?:رمز|كود)ك?',
    yourCode: 'رمزك|الرمز الخاص بك',
    password: 'كلمة (?:ال)?(?:مرور|سر)',
    is: 'هو|هي',
    isYour: 'هو',
    signIn: 'الدخول|التحقق',
    booking: 'حجز|رحلة|مسافر|خصم'
  },
  zh: {
    code: '验证码|驗證碼|校验码|校驗碼|动态码|動態碼|动态密码|動態密碼|认证码|認證碼|安全码|安全碼|登录码|登錄碼|登入碼|一次性(?:密码|密碼|代码|代碼)',
    confirmation: '确认码|確認碼',
    password: '密码|密碼|口令',
    is: `为|為|是|${BEFORE_DIGITS}`,
    isYour: '(?:是|为|為)(?:您|你)的',
    signIn: '登录|登入|注册|註冊|验证|驗證|身份|安全|重置密码|重置密碼',
    booking:
      '优惠|優惠|折扣|促销|促銷|兑换|兌換|邀请码|邀請碼|订单|訂單|物流|快递|快遞|运单|運單|预订|預訂|行程|航班|旅客|乘客|酒店|预约|預約|发票|發票|邮编|郵編',
    pickup: '提取码|提取碼|取件码|取件碼'
  },
  ja: {
    code: '(?:認証|セキュリティ|ログイン)コード|認証番号|ワンタイム(?:パスワード|コード)',
    confirmation: '確認コード',
    bare: 'コード',
    password: 'パスワード|暗証番号',
    is: 'は',
    isYour: '[はが]',
    // "ご確認ください" only asks the reader to have a look.
    signIn: 'ログイン|認証|(?<!ご)確認',
    booking: '予約|搭乗|旅行|注文|宿泊|クーポン|割引|商品|品番|カラー|郵便'
  },
  ko: {
    code: '인증\\s?(?:번호|코드)|보안\\s?코드|일회용\\s?(?:비밀번호|코드)',
    confirmation: '확인\\s?코드',
    bare: '(?<!\\p{L})번호|코드',
    password: '비밀번호|비번|암호',
    is: `[는은]|${BEFORE_DIGITS}`,
    isYour: '은\\(는\\)|[은는이가]',
    // The same word begins that of a certificate.
    signIn: '로그인|인증(?!서)',
    booking: '예약|항공|여행|탑승|주문|쿠폰|할인|상품|제품|품목|송장|운송장|우편|사업자|hs\\s?코드'
  },
  th: {
    code: 'รหัส\\s?(?:ยืนยัน(?:ตัวตน)?|ความปลอดภัย|เข้าสู่ระบบ|(?:ผ่าน)?(?:แบบ)?(?:ใช้)?ครั้งเดียว|otp)(?:\\s?ของ(?:คุณ|ท่าน))?',
    password: 'รหัสผ่าน(?:ของ(?:คุณ|ท่าน))?',
    is: 'คือ',
    isYour: 'คือ',
    signIn: 'เข้าสู่ระบบ|ยืนยันตัวตน',
    booking: 'การจอง|คำสั่งซื้อ|พัสดุ|ส่วนลด|รหัส(?:สินค้า|ไปรษณีย์|ลูกค้า)'
  },
  vi: {
    code: 'mã (?:xác (?:minh|thực)|bảo mật|đăng nhập|kích hoạt|otp)',
    confirmation: 'mã xác nhận',
    password: 'mật khẩu',
    is: 'là',
    isYour: 'là',
    signIn: 'đăng nhập|xác minh|xác thực',
    booking: 'đặt (?:chỗ|phòng|vé)|chuyến bay|đơn hàng|vận đơn|giảm giá|khuyến mãi|mã (?:sản phẩm|hàng|khách)'
  },
  id: {
    code: 'kode (?:verifikasi|otp|keamanan|masuk|aktivasi)|kod (?:pengesahan|keselamatan)',
    password: 'kata (?:sandi|laluan)',
    yourCode: 'kode? anda',
    is: 'adalah|ialah',
    isYour: 'adalah(?= (?:kode|otp))',
    signIn: 'masuk ke akun|log masuk',
    booking: 'nomor (?:pesanan|resi)|penerbangan|penumpang|kode (?:diskon|pos)'
  },
  hu: {
    code: '(?:ellenőrző|megerősítő|hitelesítő|biztonsági|belépési|egyszer használatos|aktiváló) kód\\p{L}{0,4}',
    bare: 'kód(?:ot|ja)?',
    password: `jelsz(?:ó|av)${END}`,
    isYour: 'az ön',
    signIn: 'belép|bejelentkez',
    booking: 'foglalás|rendelés|járat|kupon|irányítószám|(?:ügyfél|termék)kód'
  },
  ro: {
    code: 'cod(?:ul)?(?: \\S{2,12})? de (?:verificare|securitate|autentificare|acces|activare)',
    bare: 'codul',
    password: 'parol[aă]',
    // Alone it is Spanish for "this".
    is: '(?<=(?:parol[aă]|codul)(?: \\S{1,20}){0,3} )este',
    isYour: 'este(?= codul)',
    signIn: 'autentific',
    booking: 'rezervare|comand[aă](?!\\p{L})|zborul|pasager|cod(?:ul)? (?:client|poștal)'
  },
  he: {
    code: 'קוד (?:ה)?(?:אימות|אבטחה|כניסה|גישה|חד[ -]פעמי)',
    password: 'סיסמ[הת]\\p{L}{0,2}',
    is: 'הוא|היא',
    isYour: 'הוא'
  },
  hi: { code: '(?:सत्यापन|सुरक्षा|लॉगिन) कोड', password: 'पासवर्ड' },
  hr: {
    code: '(?:kod|код) (?:za|за) (?:potvrdu|prijavu|потврду|пријаву)',
    password: 'lozink[ae]|лозинк[ае]',
    is: 'је'
  },
  bg: { code: 'код(?:ът)? за (?:потвърждение|вход|сигурност|достъп)', password: 'парола(?:та)?', is: 'е' }
}

/** These names in all languages, also where a line breaks within one. */
export function secretNames(kind: keyof SecretNames): string {
  return ofAllLanguages(LANGUAGES, kind).replaceAll(' ', '\\s{1,3}')
}
