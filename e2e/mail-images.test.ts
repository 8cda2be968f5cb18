import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ImageTrial } from './mail-images-trial.ts'

// Only a network of its own can have public addresses to try the image proxy on, so the program runs in one: a
// namespace whose loopback interface has such an address, too. Nothing leaves it.

/** From the range set aside for trying out networks, which counts as public. */
const PUBLIC_ADDRESS = '198.18.0.1'

const HOSTS = `127.0.0.1 localhost
${PUBLIC_ADDRESS} pictures.example
127.0.0.1 private.example
${PUBLIC_ADDRESS} mixed.example
127.0.0.1 mixed.example
`

const SETUP = `ip link set lo up && ip address add ${PUBLIC_ADDRESS}/32 dev lo && mount --bind "$1" /etc/hosts && exec "$2" "$3"`

const inNamespace = (...command: readonly string[]) =>
  spawnSync('unshare', ['--map-root-user', '--net', '--mount', ...command], { encoding: 'utf8' })

test.runIf(inNamespace('true').status === 0)('http images come from public servers only', () => {
  const folder = mkdtempSync(join(tmpdir(), 'pelliwick-hosts-'))
  const hosts = join(folder, 'hosts')
  writeFileSync(hosts, HOSTS)
  const script = join(import.meta.dirname, 'mail-images-trial.ts')
  const { stdout, stderr } = inNamespace('sh', '-c', SETUP, 'sh', hosts, process.execPath, script)
  rmSync(folder, { recursive: true })

  expect(stderr).toBe('')
  const { loaded, asked, proxied } = JSON.parse(stdout) as ImageTrial
  expect(loaded).toEqual({
    'http://pictures.example/dot.gif': true,
    'http://pictures.example/moved': true,
    'http://pictures.example/page': false,
    'http://private.example/dot.gif': false,
    'http://mixed.example/dot.gif': false,
    'http://pictures.example/inside': false,
    'http://127.0.0.1/dot.gif': false,
    'http://pictures.example/moved?through-the-proxy': true
  })
  expect(proxied).toEqual(['http://pictures.example/moved?through-the-proxy', 'http://pictures.example/dot.gif'])
  // Nothing on this computer's own addresses was even asked.
  expect(new Set(asked)).toEqual(new Set([PUBLIC_ADDRESS]))
})
