import { PROVIDER_PRESETS } from '../../shared/providers.ts'

/** Microsoft's outgoing server for work and school accounts. */
export const OFFICE_365_SMTP_HOST = 'smtp.office365.com'

const HOSTS: readonly string[] = [
  PROVIDER_PRESETS.outlook.imap.host,
  PROVIDER_PRESETS.outlook.smtp.host,
  OFFICE_365_SMTP_HOST
]

const EXACTLY_TLS_1_2 = { minVersion: 'TLSv1.2', maxVersion: 'TLSv1.2', rejectUnauthorized: true } as const

/** Microsoft's mail hosts are held to one version of TLS; everyone else gets the platform's defaults. */
export function outlookMailTlsOptions(host: string): typeof EXACTLY_TLS_1_2 | undefined {
  return HOSTS.includes(host.toLowerCase()) ? EXACTLY_TLS_1_2 : undefined
}
