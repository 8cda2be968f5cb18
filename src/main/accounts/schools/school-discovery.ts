/*
 * Answers how mail for a school address is reached, trying the shipped list, then a cache by
 * domain, then the public sources. The address must belong to the chosen school before any of that
 * happens. Both outcomes of a search are cached, for different times, but a search in which every
 * source failed throws and leaves no entry.
 */
import { z } from 'zod'
import type { DiscoverSchoolMailInput, SchoolDiscoveryResult } from '../../../bridge/accounts.ts'
import { isValidEmail } from '../../../shared/email-address.ts'
import { emailDomain, findSchoolMailConfig, getSchool, matchesSchoolEmail } from '../../../shared/schools.ts'
import { singleFlightByKey } from '../../../shared/single-flight.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { parseSchoolAutoconfig } from './autoconfig.ts'
import { fetchPublicSchoolConfig } from './public-config.ts'
import { publicSources } from './public-sources.ts'

/**
 * The address is trimmed before its length and form are checked; unknown keys are refused.
 */
export const discoverSchoolMailSchema = z.strictObject({
  schoolId: z.string().min(1).max(300),
  email: z.string().trim().max(320).refine(isValidEmail, 'Enter a valid school email address')
}) satisfies z.ZodType<DiscoverSchoolMailInput>

export type DiscoverSchoolMail = (input: DiscoverSchoolMailInput) => Promise<SchoolDiscoveryResult>

const FOUND_FOR_MS = 24 * 60 * 60 * 1000
const NOT_FOUND_FOR_MS = 5 * 60 * 1000
const MAX_CACHED_DOMAINS = 128

/** Finds out how a school's mail is reached: from the shipped list, else from what its domain publishes. */
export function createSchoolMailDiscoverer(
  fetchConfig: (url: string) => Promise<string | null> = fetchPublicSchoolConfig,
  now: () => number = Date.now
): DiscoverSchoolMail {
  const cache = new Map<string, { readonly result: SchoolDiscoveryResult; readonly expiresAt: number }>()

  // Calls for a domain that is already being looked up share that run and its result.
  const lookUp = singleFlightByKey(async (domain: string): Promise<SchoolDiscoveryResult> => {
    const sources = publicSources(domain)
    // The sources are asked at once, and one that fails doesn't spoil the others.
    const documents = await Promise.allSettled(sources.map(fetchConfig))
    const today = new Date(now()).toISOString().slice(0, 10)
    // Results stand in the order of the sources, not of arrival, so a slow first source still
    // beats a quick third one.
    const [config] = documents.flatMap((document, index) => {
      const xml = document.status === 'fulfilled' ? document.value : null
      return (xml !== null && parseSchoolAutoconfig(xml, domain, sources[index] ?? '', today)) || []
    })
    // A single source that answered, even with no document, is enough for "not-found".
    if (documents.every(({ status }) => status === 'rejected')) {
      throw new UserFacingError(
        'Could not reach the public mail settings sources. Check your connection and try again, or use manual IMAP ' +
          'configuration.'
      )
    }
    const result: SchoolDiscoveryResult = config ? { status: 'found', config } : { status: 'not-found' }
    // A `Map` lists its keys in the order they were first set, so the first key is the
    // longest-standing entry.
    const [oldest] = cache.keys()
    if (oldest !== undefined && cache.size >= MAX_CACHED_DOMAINS) cache.delete(oldest)
    cache.set(domain, { result, expiresAt: now() + (config ? FOUND_FOR_MS : NOT_FOUND_FOR_MS) })
    return result
  })

  return async ({ schoolId, email }) => {
    const school = getSchool(schoolId)
    const domain = emailDomain(email)
    if (!school || domain === undefined || !matchesSchoolEmail(school, email)) {
      throw new UserFacingError('Enter an email address belonging to the selected school.')
    }
    const config = findSchoolMailConfig(school, email)
    if (config) return { status: 'found', config }
    const cached = cache.get(domain)
    // An entry has lapsed at the very millisecond of `expiresAt`; the new search then overwrites
    // it.
    return cached && cached.expiresAt > now() ? cached.result : lookUp(domain)
  }
}

export const discoverSchoolMail = createSchoolMailDiscoverer()
