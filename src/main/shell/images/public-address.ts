import { BlockList, isIP } from 'node:net'

/** Ranges that belong to this computer, its network or nobody. */
const NOT_PUBLIC = {
  ipv4: [
    '0.0.0.0/8',
    '10.0.0.0/8',
    '100.64.0.0/10',
    '127.0.0.0/8',
    '169.254.0.0/16',
    '172.16.0.0/12',
    '192.0.0.0/24',
    '192.0.2.0/24',
    '192.88.99.0/24',
    '192.168.0.0/16',
    '198.51.100.0/24',
    '203.0.113.0/24',
    '224.0.0.0/4',
    '240.0.0.0/4'
  ],
  ipv6: [
    '::/96',
    '64:ff9b::/96',
    '64:ff9b:1::/48',
    '100::/64',
    '2001::/32',
    '2001:db8::/32',
    '2002::/16',
    'fc00::/7',
    'fe80::/10',
    'ff00::/8'
  ]
} as const

const notPublic = new BlockList()
for (const family of ['ipv4', 'ipv6'] as const) {
  for (const range of NOT_PUBLIC[family]) {
    const [network = '', prefix] = range.split('/')
    notPublic.addSubnet(network, Number(prefix), family)
  }
}

/** An IPv4 address in IPv6 notation is judged as what it is; anything that is no address is not public. */
export function isPublicAddress(address: string): boolean {
  // An address with a zone belongs to one network interface.
  if (isIP(address) === 0 || address.includes('%')) return false
  return !notPublic.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')
}
