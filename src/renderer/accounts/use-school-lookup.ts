import { useEffect, useEffectEvent, useState } from 'react'
import type { SchoolDiscoveryResult } from '../../bridge/accounts.ts'
import { emailDomain, matchesSchoolEmail, type School } from '../../shared/schools.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'

export type Lookup =
  SchoolDiscoveryResult | { readonly status: 'searching' } | { readonly status: 'failed'; readonly error: string }

/** How long the user must have stopped typing the address. */
const PAUSE_MS = 500

/**
 * Asks once for the mail settings of each domain that is typed, and remembers the answers: coming back to an
 * address shows its own. Only the user asks again.
 */
export function useSchoolLookup(school: School | null, email: string, enabled: boolean) {
  const [lookups, setLookups] = useState<Readonly<Record<string, Lookup>>>({})
  const key = school && matchesSchoolEmail(school, email) ? `${school.id}:${emailDomain(email)}` : null
  const lookup = key === null ? undefined : lookups[key]

  const start = async () => {
    if (!school || key === null || lookup?.status === 'searching') return
    const keep = (answer: Lookup) => setLookups((all) => ({ ...all, [key]: answer }))
    keep({ status: 'searching' })
    try {
      keep(await getBridge().accounts.discoverSchoolMail({ schoolId: school.id, email: email.trim() }))
    } catch (failure) {
      const fallback = 'Could not look up mail settings. Try again or use manual configuration.'
      keep({ status: 'failed', error: errorMessage(failure, fallback) })
    }
  }

  const waits = enabled && key !== null && lookup === undefined
  const startAfterPause = useEffectEvent(() => void start())
  // biome-ignore lint/correctness/useExhaustiveDependencies: every further letter begins the pause anew.
  useEffect(() => {
    if (!waits) return
    const timer = setTimeout(startAfterPause, PAUSE_MS)
    return () => clearTimeout(timer)
  }, [waits, email])

  return { lookup, start }
}
