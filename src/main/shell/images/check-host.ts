import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { mediaHostName } from './image-link.ts'
import { isPublicAddress } from './public-address.ts'

/** Where a connection must go, whatever the name resolves to by then. */
export interface PinnedAddress {
  readonly address: string
  readonly family: 4 | 6
}

export interface HostCheckOptions {
  readonly resolve?: (host: string) => Promise<readonly string[]>
  readonly isAllowedAddress?: (address: string) => boolean
}

/** One private address among several is enough to refuse the host. */
export async function checkResolvedAddresses(
  target: URL,
  { resolve = resolveWithSystem, isAllowedAddress = isPublicAddress }: HostCheckOptions = {}
): Promise<PinnedAddress> {
  const addresses = await resolve(mediaHostName(target))
  const [first] = addresses
  if (first === undefined || !addresses.every(isAllowedAddress)) {
    throw new Error('The image host is not a public address')
  }
  return { address: first, family: isIP(first) === 6 ? 6 : 4 }
}

async function resolveWithSystem(host: string): Promise<readonly string[]> {
  const entries = await lookup(host, { all: true, order: 'verbatim' })
  return entries.map(({ address }) => address)
}
