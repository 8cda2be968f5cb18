import type { TestProject } from 'vitest/node'
import { type Dovecot, startDovecot } from './dovecot.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    dovecot: Dovecot
  }
}

/** One Dovecot for all tests; each signs in with a user name of its own. */
export default async function setup(project: TestProject) {
  const { stop, ...dovecot } = await startDovecot()
  project.provide('dovecot', dovecot)
  return stop
}
