/** A mail server: `secure` means TLS from the first byte, otherwise STARTTLS before signing in. */
export interface Endpoint {
  readonly host: string
  readonly port: number
  readonly secure: boolean
}

export type PresetProvider = 'gmail' | 'outlook' | 'icloud' | 'yahoo' | 'qq' | '163' | 'aliyun'
export type RealProvider = PresetProvider | 'imap'
export type ProviderKind = RealProvider | 'demo'
export type OAuthProvider = 'gmail' | 'outlook'

export interface ProviderPreset {
  readonly kind: PresetProvider
  readonly label: string
  readonly imap: Endpoint
  readonly smtp: Endpoint
  readonly passwordHint: string
  readonly passwordHelpUrl: string
  readonly domains: readonly string[]
}

const tls = (host: string, port: number): Endpoint => ({ host, port, secure: true })
const startTls = (host: string, port: number): Endpoint => ({ host, port, secure: false })

export const PROVIDER_PRESETS: Readonly<Record<PresetProvider, ProviderPreset>> = {
  gmail: {
    kind: 'gmail',
    label: 'Gmail',
    imap: tls('imap.gmail.com', 993),
    smtp: tls('smtp.gmail.com', 465),
    passwordHint: 'Use a Google app password (Google Account → Security → App passwords).',
    passwordHelpUrl: 'https://myaccount.google.com/apppasswords',
    domains: ['gmail.com', 'googlemail.com']
  },
  outlook: {
    kind: 'outlook',
    label: 'Outlook',
    imap: tls('outlook.office365.com', 993),
    smtp: startTls('smtp-mail.outlook.com', 587),
    passwordHint: 'Sign in with Microsoft and allow mail access; IMAP and SMTP AUTH must be enabled for the mailbox.',
    passwordHelpUrl: 'https://account.microsoft.com/security',
    domains: ['outlook.com', 'hotmail.com', 'live.com', 'msn.com']
  },
  icloud: {
    kind: 'icloud',
    label: 'iCloud',
    imap: tls('imap.mail.me.com', 993),
    smtp: startTls('smtp.mail.me.com', 587),
    passwordHint: 'Generate an app-specific password at account.apple.com.',
    passwordHelpUrl: 'https://account.apple.com/account/manage',
    domains: ['icloud.com', 'me.com', 'mac.com']
  },
  yahoo: {
    kind: 'yahoo',
    label: 'Yahoo',
    imap: tls('imap.mail.yahoo.com', 993),
    smtp: startTls('smtp.mail.yahoo.com', 587),
    passwordHint: 'Generate an app password in Yahoo Account Security.',
    passwordHelpUrl: 'https://login.yahoo.com/account/security',
    domains: ['yahoo.com', 'ymail.com']
  },
  qq: {
    kind: 'qq',
    label: 'QQ Mail',
    imap: tls('imap.qq.com', 993),
    smtp: tls('smtp.qq.com', 465),
    passwordHint: '在 QQ 邮箱设置中开启 IMAP/SMTP 服务并使用授权码。',
    passwordHelpUrl: 'https://mail.qq.com',
    domains: ['qq.com', 'foxmail.com']
  },
  '163': {
    kind: '163',
    label: '163 Mail',
    imap: tls('imap.163.com', 993),
    smtp: tls('smtp.163.com', 465),
    passwordHint: '在网易邮箱设置中开启 IMAP/SMTP 服务并使用授权码。',
    passwordHelpUrl: 'https://mail.163.com',
    domains: ['163.com', '126.com']
  },
  aliyun: {
    kind: 'aliyun',
    label: 'Aliyun Mail',
    imap: tls('imap.aliyun.com', 993),
    smtp: tls('smtp.aliyun.com', 465),
    passwordHint:
      '在阿里云邮箱中开启 IMAP/SMTP；如已开启三方客户端安全密码，请使用该密码。企业邮箱可在高级设置中修改服务器。',
    passwordHelpUrl: 'https://help.aliyun.com/document_detail/36576.html',
    domains: ['aliyun.com']
  }
}

/** The providers an account can be added with. */
export const REAL_PROVIDERS = [
  'gmail',
  'outlook',
  'icloud',
  'yahoo',
  'qq',
  '163',
  'aliyun',
  'imap'
] as const satisfies readonly RealProvider[]

/** The same, in the order in which a new account offers them. */
export const ADD_ACCOUNT_PROVIDERS: readonly RealProvider[] = [
  'gmail',
  'outlook',
  'yahoo',
  'icloud',
  '163',
  'qq',
  'aliyun',
  'imap'
]

/** Those that sign in with a password over IMAP and SMTP, in the order of the provider picker. */
export const IMAP_PROVIDERS: readonly RealProvider[] = ['yahoo', 'icloud', 'qq', '163', 'aliyun', 'imap']

export const MAX_ACCOUNT_LABEL_LENGTH = 60
export const MAX_SENDER_NAME_LENGTH = 200

export function isOAuthProvider(provider: ProviderKind): provider is OAuthProvider {
  return provider === 'gmail' || provider === 'outlook'
}

/** Whether the account's login name and servers may be changed. */
export function isImapProvider(provider: ProviderKind): boolean {
  return provider !== 'demo' && !isOAuthProvider(provider)
}

export function providerLabel(kind: ProviderKind): string {
  if (kind === 'imap') return 'IMAP'
  if (kind === 'demo') return 'Demo'
  return PROVIDER_PRESETS[kind].label
}

export function sameEndpoint(a: Endpoint, b: Endpoint): boolean {
  return a.host === b.host && a.port === b.port && a.secure === b.secure
}
