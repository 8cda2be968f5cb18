/*
 * Reads a mail autoconfig document and picks one IMAP and SMTP pair from it for a school's domain.
 * Providers that don't list the domain and servers with unusable entries drop out, the remaining
 * servers are paired each with each, and every pair is rated by how one could sign in. The best
 * kind of sign-in wins, and document order decides among equals. A document that is too big,
 * malformed or without a match gives `undefined`, not an error.
 */
import { XMLParser, XMLValidator } from 'fast-xml-parser'
import type { Endpoint } from '../../../shared/providers.ts'
import type { SchoolMailConfig } from '../../../shared/school-mail-config.ts'
import { MAX_AUTOCONFIG_BYTES, validDomain } from './public-config.ts'

const MAX_PROVIDERS = 16
/**
 * Counted for each direction of each provider, so a document yields at most 16 × 16 × 16 = 4096
 * pairs.
 */
const MAX_SERVERS = 16
const MAX_USERNAME_CHARS = 256
const MAX_PORT = 65_535

/** The names under which the two big providers serve schools: incoming, then outgoing. */
const BIG_PROVIDERS = [
  {
    oauthProvider: 'gmail',
    imap: ['imap.gmail.com', 'imap.googlemail.com'],
    smtp: ['smtp.gmail.com', 'smtp.googlemail.com']
  },
  {
    oauthProvider: 'outlook',
    imap: ['outlook.office365.com', 'imap-mail.outlook.com'],
    smtp: ['smtp.office365.com', 'smtp-mail.outlook.com']
  }
] as const

const NOTES = {
  unsupported:
    'This configuration requires authentication or separate server usernames that Pelliwick cannot automatically ' +
    'use. Check your school’s IT instructions.',
  oauth2: 'Use browser sign-in. Your school may require administrator approval and IMAP/SMTP access.'
}

const BEST_FIRST = ['oauth2', 'password', 'unsupported'] as const

interface Server {
  readonly endpoint: Endpoint
  readonly username: string
  readonly authentication: readonly string[]
}

const parser = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: '@',
  parseTagValue: false,
  htmlEntities: true
})

/** The best settings that a mail autoconfig document has for the domain. */
export function parseSchoolAutoconfig(
  xml: string,
  domain: string,
  sourceUrl: string,
  verifiedAt: string = new Date().toISOString().slice(0, 10)
): SchoolMailConfig | undefined {
  // Only the comparison and the host names use lower case; the fallback label keeps the domain as
  // it was given.
  const lookupDomain = domain.toLowerCase()
  const candidates = readProviders(xml).flatMap((provider) => {
    const domains = texts(provider, 'domain')
      .map((each) => each.toLowerCase())
      .filter(validDomain)
    if (!domains.includes(lookupDomain)) return []
    const smtpServers = readServers(provider, 'outgoingServer', 'smtp', lookupDomain)
    return readServers(provider, 'incomingServer', 'imap', lookupDomain).flatMap((imap) =>
      smtpServers.map(
        (smtp): SchoolMailConfig => ({
          id: `autoconfig:${lookupDomain}`,
          label: text(provider, 'displayName') || domain,
          domains,
          imap: imap.endpoint,
          smtp: smtp.endpoint,
          username: imap.username,
          ...signIn(imap, smtp),
          sourceUrl,
          verifiedAt
        })
      )
    )
  })
  // Goes by kind first, not by place: a password pair further down beats an unsupported one at the
  // top.
  const best = BEST_FIRST.find((kind) => candidates.some(({ authentication }) => authentication === kind))
  return candidates.find(({ authentication }) => authentication === best)
}

function signIn(imap: Server, smtp: Server): Pick<SchoolMailConfig, 'authentication' | 'oauthProvider' | 'notes'> {
  // Each server must offer one of the methods, though not the same one: "plain" for IMAP and
  // "password-cleartext" for SMTP still count as a password sign-in.
  const both = (...methods: readonly string[]) =>
    [imap, smtp].every(({ authentication }) => methods.some((method) => authentication.includes(method)))
  // Both hosts must belong to the same provider; Gmail's IMAP with Outlook's SMTP matches neither.
  const bigProvider = BIG_PROVIDERS.find(
    (known) => isOneOf(known.imap, imap.endpoint.host) && isOneOf(known.smtp, smtp.endpoint.host)
  )
  const oauth = both('oauth2')
  const password = both('password-cleartext', 'plain')

  const authentication = (() => {
    // The result has room for one login name only, so two different ones can't be expressed. This
    // also holds for the big providers.
    if (imap.username !== smtp.username || !isUsableUsername(imap.username)) return 'unsupported'
    // A big provider is reached by browser sign-in even where its document offers only a password.
    if (bigProvider && (oauth || password)) return 'oauth2'
    // Where another provider wants its own OAuth, a password may be refused all the same.
    return password && !oauth ? 'password' : 'unsupported'
  })()
  return {
    authentication,
    ...(bigProvider && { oauthProvider: bigProvider.oauthProvider }),
    ...(authentication !== 'password' && { notes: NOTES[authentication] })
  }
}

/**
 * Takes the hosts as plain strings, because `includes` on the constant lists would accept only
 * their literal values.
 */
function isOneOf(hosts: readonly string[], host: string): boolean {
  return hosts.includes(host)
}

/** Whether the template tells the login name from the address alone. */
function isUsableUsername(template: string): boolean {
  const fixed = template.replace(/%EMAIL(?:ADDRESS|LOCALPART|DOMAIN)%/g, '')
  return template.length <= MAX_USERNAME_CHARS && fixed !== template && !/[%\r\n\0]/.test(fixed)
}

function readServers(provider: unknown, element: string, type: string, domain: string): Server[] {
  return children(provider, element)
    .filter((server) => text(server, '@type') === type)
    .slice(0, MAX_SERVERS)
    .flatMap((server) => {
      // The placeholder is filled in before lower-casing, which would make it unrecognizable.
      const host = text(server, 'hostname').replaceAll('%EMAILDOMAIN%', domain).toLowerCase()
      const port = Number(text(server, 'port'))
      const socket = text(server, 'socketType').toUpperCase()
      const validPort = Number.isInteger(port) && port >= 1 && port <= MAX_PORT
      // Only encrypted connections are kept. The host is checked after the domain was put in, so
      // the finished name is what counts.
      if (!validDomain(host) || !validPort || !['SSL', 'STARTTLS'].includes(socket)) return []
      return [
        {
          endpoint: { host, port, secure: socket === 'SSL' },
          username: text(server, 'username'),
          authentication: texts(server, 'authentication').map((method) => method.toLowerCase())
        }
      ]
    })
}

function readProviders(xml: string): readonly unknown[] {
  // Measured in bytes, as the download is. Documents that declare a type or entities are turned
  // away before the parser could expand them.
  if (Buffer.byteLength(xml) > MAX_AUTOCONFIG_BYTES || /<!(?:DOCTYPE|ENTITY)/i.test(xml)) return []
  try {
    // The parser itself tolerates broken XML, so well-formedness is checked first. `validate`
    // gives an error object on failure, which is truthy, hence the comparison with `true`.
    if (XMLValidator.validate(xml) !== true) return []
    const [config] = children(parser.parse(xml), 'clientConfig')
    return children(config, 'emailProvider').slice(0, MAX_PROVIDERS)
  } catch {
    return []
  }
}

// The parser gives one element as itself and several as a list, and text as an object where it has attributes.

function children(node: unknown, name: string): readonly unknown[] {
  // Own properties only, so that a name can't reach something inherited. Anything without the
  // element gives an empty list, which lets callers chain without checks.
  if (typeof node !== 'object' || node === null || !Object.hasOwn(node, name)) return []
  const value: unknown = Reflect.get(node, name)
  return Array.isArray(value) ? value : [value]
}

function texts(node: unknown, name: string): string[] {
  return children(node, name).map((child) => (typeof child === 'string' ? child : text(child, '#text')))
}

function text(node: unknown, name: string): string {
  const [child] = children(node, name)
  // With an attribute, `<hostname a="1">x</hostname>` arrives as an object whose `#text` is "x".
  // The test for `#text` stops the recursion after that one step.
  if (typeof child === 'object') return name === '#text' ? '' : text(child, '#text')
  return typeof child === 'string' ? child : ''
}
