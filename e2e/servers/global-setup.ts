import type { TestProject } from 'vitest/node'
import { needsOf } from '../needs.ts'
import { createCertificates } from './certificates.ts'
import { type Dovecot, startDovecot } from './dovecot.ts'
import { type PageBackEnd, startPageBackEnd } from './page-back-end.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    dovecot: Dovecot
    /** For page tests alone. */
    pageBackEnd: PageBackEnd
  }
}

/** One Dovecot for all tests, if any of this run asks for it; each signs in with a user name of its own. */
export default async function setup(project: TestProject) {
  const { config, state } = project.vitest
  const needs = needsOf(state.getPaths())
  if (needs.has('openssl')) createCertificates()
  // A watching run can't know what it will be asked to run later.
  if (!needs.has('dovecot') && !config.watch) return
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
