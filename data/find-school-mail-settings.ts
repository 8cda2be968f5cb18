// Adds to school-mail-settings.json what schools publish about their mail servers, and refreshes what is there.
// `node data/find-school-mail-settings.ts uni.edu …` asks for those domains, without any for all of the directory.
// Needs the internet; look at what changed before you commit it.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseSchoolAutoconfig } from '../src/main/accounts/schools/autoconfig.ts'
import { fetchPublicSchoolConfig } from '../src/main/accounts/schools/public-config.ts'
import { publicSources } from '../src/main/accounts/schools/public-sources.ts'
import type { SchoolMailConfig } from '../src/shared/school-mail-config.ts'
import { SCHOOL_DIRECTORY, SCHOOL_MAIL_CONFIGS } from '../src/shared/schools.ts'

/** Few at a time: most of them are asked of one public database. */
const CONCURRENCY = 4

const asked = process.argv.slice(2)
const domains = asked.length > 0 ? asked : SCHOOL_DIRECTORY.flatMap((school) => school.domains)
const found: SchoolMailConfig[] = []

const waiting = domains.values()
await Promise.all(
  Array.from({ length: CONCURRENCY }, async () => {
    for (const domain of waiting) {
      const config = await findConfig(domain)
      if (config) found.push(config)
    }
  })
)

// One record for each domain: of two that name it, the one found now holds.
const byDomain = new Map<string, SchoolMailConfig>()
for (const config of [...found, ...SCHOOL_MAIL_CONFIGS]) {
  const domainsLeft = config.domains.filter((domain) => !byDomain.has(domain))
  const record = { ...config, domains: domainsLeft }
  for (const domain of domainsLeft) byDomain.set(domain, record)
}
const records = [...new Set(byDomain.values())].sort((a, b) => (a.id < b.id ? -1 : 1))
const lines = records.map((record) => JSON.stringify(record))
writeFileSync(join(import.meta.dirname, 'school-mail-settings.json'), `[\n${lines.join(',\n')}\n]\n`)
console.log(`${found.length} of ${domains.length} domains publish settings; the list has ${records.length} now.`)

async function findConfig(domain: string): Promise<SchoolMailConfig | undefined> {
  for (const source of publicSources(domain)) {
    const xml = await fetchPublicSchoolConfig(source).catch(() => null)
    const config = xml === null ? undefined : parseSchoolAutoconfig(xml, domain, source)
    if (config) return { ...config, id: `autoconfig-${domain}` }
  }
  return undefined
}
