export const REPLY_TONES = ['auto', 'friendly', 'professional', 'formal', 'casual'] as const
export const REPLY_LENGTHS = ['short', 'medium', 'detailed'] as const

/** Both processes may be the first to notice. */
export const REPLY_SIGN_IN_MESSAGE = 'Sign in to Pelliwick AI in Settings → Account to have replies drafted.'

/** What the main process calls a request for a reply when it refuses its form. */
export const REPLY_REQUEST_NAME = 'reply draft request'
