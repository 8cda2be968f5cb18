import settings from '../../data/school-mail-settings.json' with { type: 'json' }
import countries from '../../data/schools.json' with { type: 'json' }
import { isValidEmail } from './email-address.ts'
import type { SchoolMailConfig } from './school-mail-config.ts'

// Large: import this module only where a school is looked for, and not before.

export interface School {
  readonly id: string
  readonly name: string
  readonly country: string
  readonly countryCode: string
  /** An address in one of them, or below one, belongs to the school. */
  readonly domains: readonly string[]
  readonly websites: readonly string[]
  readonly aliases: readonly string[]
}

/** The file keeps a school in one line: its name, its domains with blanks between them, other names. */
export const SCHOOL_DIRECTORY: readonly School[] = countries.flatMap(({ code, name: country, schools }) =>
  schools.map(([name = '', domains = '', ...aliases]) => ({
    id: schoolId(code, name, domains),
    name,
    country,
    countryCode: code,
    domains: domains.split(' '),
    websites: [],
    aliases
  }))
)

/** Mail settings that somebody has checked. */
export const SCHOOL_MAIL_CONFIGS = settings as readonly SchoolMailConfig[]

const schoolById = new Map(SCHOOL_DIRECTORY.map((school) => [school.id, school]))

const configByDomain = new Map(
  SCHOOL_MAIL_CONFIGS.flatMap((config) => config.domains.map((domain) => [domain.toLowerCase(), config]))
)

export function getSchool(id: string): School | undefined {
  return schoolById.get(id)
}

export function emailDomain(email: string): string | undefined {
  if (!isValidEmail(email)) return undefined
  return email
    .slice(email.lastIndexOf('@') + 1)
    .trim()
    .toLowerCase()
}

export function matchesSchoolEmail({ domains }: Pick<School, 'domains'>, email: string): boolean {
  const domain = emailDomain(email)
  return domain !== undefined && domains.some((each) => domain === each || domain.endsWith(`.${each}`))
}

/** The shipped settings for the address; before one is typed, those of the school's first domain that has any. */
export function findSchoolMailConfig(school: Pick<School, 'domains'>, email: string): SchoolMailConfig | undefined {
  if (email.trim() === '') {
    const domain = school.domains.find((each) => configByDomain.has(each))
    return domain === undefined ? undefined : configByDomain.get(domain)
  }
  return matchesSchoolEmail(school, email) ? configByDomain.get(emailDomain(email) ?? '') : undefined
}

function schoolId(countryCode: string, name: string, domains: string): string {
  const slug = withoutAccents(name)
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
  return `${countryCode.toLowerCase()}-${/[a-z]/.test(slug) ? slug : 'school'}-${checksum(domains)}`
}

function withoutAccents(text: string): string {
  return /[^\0-\x7f]/.test(text) ? text.normalize('NFKD').replace(/[\u0300-\u036f]/g, '') : text
}

/** Tells schools of one name apart: eight hexadecimal digits (FNV-1a). */
function checksum(text: string): string {
  let hash = 0x811c9dc5
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193)
  return (hash >>> 0).toString(16).padStart(8, '0')
}
