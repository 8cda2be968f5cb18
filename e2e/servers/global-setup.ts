import type { TestProject } from 'vitest/node'
import { type Dovecot, startDovecot } from './dovecot.ts'
import { type PageBackEnd, startPageBackEnd } from './page-back-end.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    dovecot: Dovecot
    /** For page tests alone. */
    pageBackEnd: PageBackEnd
  }
}

/** One Dovecot for all tests; each signs in with a user name of its own. */
export default async function setup(project: TestProject) {
  const { stop, restart: _restart, ...dovecot } = await startDovecot()
  project.provide('dovecot', dovecot)
  if (!project.isBrowserEnabled()) return stop
  const { stop: stopBackEnd, ...backEnd } = await startPageBackEnd(dovecot)
  project.provide('pageBackEnd', backEnd)
  return async () => {
    await stopBackEnd()
    stop()
  }
}
