import { isIP } from 'node:net'
import { isPublicAddress } from './public-address.ts'

export interface AllowedPorts {
  readonly 'http:': readonly number[]
  readonly 'https:': readonly number[]
}

const DEFAULT_PORTS: AllowedPorts = { 'http:': [80, 8080], 'https:': [443, 8443] }

const LOCAL_NAME = /^[^.]*$|\.(?:local|localhost|localdomain|lan|home|internal|intranet|corp|home\.arpa)$/i

/**
 * Public names that stand for any address one likes: the first three answer with the address in the name,
 * the next three always with this computer, the last with whatever the name asks for, differently each time.
 */
const ANY_ADDRESS_NAME = /(?:^|\.)(?:nip\.io|sslip\.io|xip\.io|localtest\.me|lvh\.me|vcap\.me|1u\.ms)$/i

/** The host as a resolver takes it: no brackets, no trailing dots. */
export function mediaHostName(target: URL): string {
  return target.hostname
    .toLowerCase()
    .replace(/^\[|\]$/g, '')
    .replace(/(?<!\.)\.+$/, '')
}

/** Refuses by port and name, before anything is looked up. */
export function checkLink(target: URL, ports: AllowedPorts = DEFAULT_PORTS): void {
  const secure = target.protocol === 'https:'
  const port = Number(target.port || (secure ? 443 : 80))
  if (!ports[secure ? 'https:' : 'http:'].includes(port)) {
    throw new Error(`The image link uses port ${port}, which the proxy does not open`)
  }
  const host = mediaHostName(target)
  const local = isIP(host) === 0 ? LOCAL_NAME.test(host) || ANY_ADDRESS_NAME.test(host) : !isPublicAddress(host)
  if (local) throw new Error('The image host is on the local network')
}
