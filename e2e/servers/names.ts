import { createRequire } from 'node:module'
import { join } from 'node:path'

/** Which port of this machine takes the place of "name:port" on the internet. */
export type Names = Readonly<Record<string, number>>

const script = join(import.meta.dirname, 'names.cjs')

/** Sends this process's own connections to stand-ins, until it ends. */
export function routeNames(names: Names): void {
  const { route } = createRequire(import.meta.url)(script) as { route(names: Names): void }
  route(names)
}

/** The environment that does the same for a program that a test starts. */
export function namesEnvironment(names: Names): Readonly<Record<string, string>> {
  return { NODE_OPTIONS: `--require=${script}`, PELLIWICK_TEST_NAMES: JSON.stringify(names) }
}
