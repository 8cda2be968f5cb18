import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

/** Kept between runs: the authority has to be known to Node before a test starts. */
const folder = resolve(import.meta.dirname, '../../node_modules/.cache/test-certificates')

export const certificates = {
  authority: join(folder, 'authority.pem'),
  certificate: join(folder, 'server.pem'),
  key: join(folder, 'server.key')
}

/** Every name that the tests' servers answer to. */
const NAMES = [
  'localhost',
  'mail.test',
  '*.mail.test',
  // Providers whose place a stand-in takes (see names.ts).
  'accounts.google.com',
  '*.googleapis.com',
  '*.gmail.com',
  'login.microsoftonline.com',
  'outlook.office365.com',
  'smtp.office365.com',
  'smtp-mail.outlook.com',
  'autoconfig.thunderbird.net',
  '*.mail.yahoo.com',
  '*.stanford.edu'
]

/** Makes a certificate authority of our own and one certificate for all test servers. */
export function createCertificates(): void {
  const names = join(folder, 'names.txt')
  const alternatives = [...NAMES.map((name) => `DNS:${name}`), 'IP:127.0.0.1', 'IP:::1'].join(',')
  const extension = `subjectAltName=${alternatives}\n`
  if (existsSync(certificates.certificate) && readFileSync(names, 'utf8') === extension) return
  mkdirSync(folder, { recursive: true })
  const openssl = (...args: string[]) => execFileSync('openssl', args, { cwd: folder, stdio: 'pipe' })
  const newKey = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-days', '3650']
  openssl(
    'req',
    '-x509',
    ...newKey,
    '-subj',
    '/CN=Pelliwick tests',
    '-keyout',
    'authority.key',
    '-out',
    'authority.pem'
  )
  openssl('req', ...newKey.slice(0, -2), '-subj', '/CN=localhost', '-keyout', 'server.key', '-out', 'server.csr')
  writeFileSync(names, extension)
  openssl(
    ...['x509', '-req', '-in', 'server.csr', '-CA', 'authority.pem', '-CAkey', 'authority.key', '-CAcreateserial'],
    ...['-days', '3650', '-extfile', 'names.txt', '-out', 'server.pem']
  )
}
