/*
 * Downloads a school's mail settings over HTTPS from hosts on the public internet, within limits
 * on time and size. The name is resolved once, the address is checked against a block list filled
 * at load, and the connection goes to that address. `null` means that a source has no document,
 * while a rejection means that it couldn't be used; callers rely on the difference.
 */
import { lookup } from 'node:dns/promises'
import type { IncomingMessage } from 'node:http'
import { get } from 'node:https'
import { BlockList, isIP, isIPv4 } from 'node:net'
import { buffer } from 'node:stream/consumers'

export const MAX_AUTOCONFIG_BYTES = 128 * 1024

const LOOKUP_TIMEOUT_MS = 3000
/**
 * Starts after the look-up, so one fetch can take about nine seconds in all.
 */
const REQUEST_TIMEOUT_MS = 6000

const HEADERS = { Accept: 'application/xml,text/xml', 'User-Agent': 'Pelliwick-school-config/1.0' }

/** Names that never stand for a server on the internet. */
const LOCAL_NAME = /\.(?:localhost|local|internal|invalid|test|example|onion)$/i
/**
 * One to 63 characters (1 + 61 + 1) with a letter or digit at both ends: "a-b" passes, "-a"
 * doesn't.
 */
const HOST_LABEL = /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/i

/** Addresses that lead nowhere on the public internet. */
const notPublic = new BlockList()
for (const network of [
  ...['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12'],
  ...['192.0.0.0/24', '192.0.2.0/24', '192.168.0.0/16', '198.18.0.0/15', '198.51.100.0/24', '203.0.113.0/24'],
  // Multicast and reserved.
  '224.0.0.0/3'
]) {
  const [address = '', prefix] = network.split('/')
  notPublic.addSubnet(address, Number(prefix))
}

export function validDomain(domain: string): boolean {
  // Addresses are refused as well as local names. A trailing dot fails below, as it leaves an
  // empty last label.
  if (domain.length > 253 || isIP(domain) !== 0 || LOCAL_NAME.test(domain)) return false
  const labels = domain.split('.')
  return labels.length >= 2 && labels.every((label) => HOST_LABEL.test(label))
}

export function isPublicIpv4(address: string): boolean {
  return isIPv4(address) && !notPublic.check(address)
}

/**
 * The document at the address, null where there is none. A school's domain may name any host, so the
 * connection goes to the very address that was checked: a second look-up could answer another one.
 */
export async function fetchPublicSchoolConfig(address: string): Promise<string | null> {
  const url = new URL(address)
  // `URL` drops the default port, so an explicit 443 passes and any other is refused.
  if (url.protocol !== 'https:' || url.port || url.username || url.password) {
    throw new Error('Invalid public configuration URL')
  }
  const host = await resolveHost(url.hostname)
  if (!isPublicIpv4(host)) throw new Error('Configuration host is not public')

  return new Promise((resolve, reject) => {
    // `host` is an address here, so the name has to be given separately for the certificate and
    // the `Host` header. Without an agent, no pooled connection is reused.
    const request = get(
      {
        host,
        port: 443,
        path: url.pathname,
        // The certificate must still be the name's own.
        servername: url.hostname,
        headers: { Host: url.hostname, ...HEADERS },
        agent: false,
        signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS)
      },
      (response) => readDocument(response).then(resolve, reject)
    )
    request.on('error', reject)
  })
}

async function resolveHost(name: string): Promise<string> {
  const { promise: timeout, reject } = Promise.withResolvers<never>()
  // The look-up can't be cancelled; when the timer wins, its late answer is ignored.
  const timer = setTimeout(() => reject(new Error('Configuration DNS timeout')), LOOKUP_TIMEOUT_MS)
  try {
    // IPv4 only, as `isPublicIpv4` refuses everything else.
    const { address } = await Promise.race([lookup(name, { family: 4 }), timeout])
    return address
  } finally {
    clearTimeout(timer)
  }
}

async function readDocument(response: IncomingMessage): Promise<string | null> {
  const { statusCode: status = 0 } = response
  // Redirects aren't followed, since their target would not have been checked; they count as no
  // document.
  if ((status >= 300 && status < 400) || [403, 404, 410].includes(status)) {
    response.destroy()
    return null
  }
  if (status !== 200) {
    response.destroy()
    throw new Error('Public configuration source unavailable')
  }
  return (await buffer(capped(response))).toString('utf8')
}

async function* capped(response: IncomingMessage): AsyncGenerator<Buffer> {
  let received = 0
  for await (const chunk of response as AsyncIterable<Buffer>) {
    received += chunk.length
    // Thrown before the chunk is passed on, so no more than the limit is ever buffered. Leaving
    // the loop also destroys the response.
    if (received > MAX_AUTOCONFIG_BYTES) throw new Error('Configuration response too large')
    yield chunk
  }
}
