// Takes the place of servers on the internet in a process under test: whoever looks one of the given names up or
// connects to it reaches a stand-in on this machine. The program itself stays as it is.
const dns = require('node:dns')
const { syncBuiltinESMExports } = require('node:module')
const { Socket } = require('node:net')

/** Where each "name:port" leads, and under which address. */
const routes = new Map()
const addresses = new Map()

function route(table) {
  for (const [target, localPort] of Object.entries(table)) {
    const [name, port] = target.split(':')
    // Mail settings of schools are asked for at public addresses only; this range belongs to nobody.
    const network = name.startsWith('autoconfig.') ? '192.88.99' : '127.88.0'
    if (!addresses.has(name)) addresses.set(name, `${network}.${addresses.size + 1}`)
    routes.set(target, localPort)
    routes.set(`${addresses.get(name)}:${port}`, localPort)
  }
}

const { lookup, resolve4, resolve6 } = dns
const { lookup: lookupPromise } = dns.promises

const answer = (address, options) => (options?.all ? [{ address, family: 4 }] : address)

dns.lookup = (name, options, callback = options) => {
  const address = addresses.get(name)
  if (!address) return lookup(name, options, callback)
  process.nextTick(callback, null, answer(address, options), 4)
}
dns.promises.lookup = async (name, options) => {
  const address = addresses.get(name)
  if (!address) return lookupPromise(name, options)
  return options?.all ? answer(address, options) : { address, family: 4 }
}
dns.resolve4 = (name, ...rest) => {
  const address = addresses.get(name)
  if (!address) return resolve4(name, ...rest)
  process.nextTick(rest.at(-1), null, [address])
}
dns.resolve6 = (name, ...rest) => {
  if (!addresses.has(name)) return resolve6(name, ...rest)
  process.nextTick(rest.at(-1), null, [])
}

const { connect } = Socket.prototype
Socket.prototype.connect = function (...args) {
  // Node's own callers hand over a list that begins with the options.
  const options = Array.isArray(args[0]) ? args[0][0] : args[0]
  const localPort = routes.get(`${options?.host}:${options?.port}`)
  if (localPort) Object.assign(options, { host: '127.0.0.1', port: localPort })
  return connect.apply(this, args)
}

// Modules that took these functions by name get the new ones, too.
syncBuiltinESMExports()

route(JSON.parse(process.env.PELLIWICK_TEST_NAMES ?? '{}'))
module.exports = { route }
