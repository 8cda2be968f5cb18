/*
 * Checks the shipped school directory together with the search, the matching of addresses and the
 * login templates built on it. The cases run against the real data, so a change to a school named
 * here can break them.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  emailDomain,
  findSchoolMailConfig,
  getSchool,
  matchesSchoolEmail,
  SCHOOL_DIRECTORY
} from '../../shared/schools.ts'
import { searchSchools } from './school-search.ts'
import { resolveSchoolUsername } from './school-username.ts'

const names = (query: string, limit?: number) => searchSchools(query, limit).map(({ name }) => name)

test('the directory has its form', () => {
  // The search loads the directory whole, so its size is kept under two million bytes.
  expect(statSync(join(import.meta.dirname, '../../../data/schools.json')).size).toBeLessThan(2_000_000)
  expect(new Set(SCHOOL_DIRECTORY.map(({ id }) => id)).size).toBe(SCHOOL_DIRECTORY.length)
  // Gathers the offenders instead of stopping at the first, so a failure names every one of them.
  const odd = SCHOOL_DIRECTORY.filter(
    ({ id, domains }) =>
      !/^[a-z]{2}-[a-z\d]+(?:-[a-z\d]+)*-[\da-f]{8}$/.test(id) ||
      !domains.every((domain) => emailDomain(`ann@${domain}`) === domain)
  )
  expect(odd).toEqual([])
})

// The last case rests on the stop words: "de" is left out but "do" is not, which makes u-f-d-r-j.
test.each([
  ['Massachusetts Institute of Technology', 'massachusetts INSTITUTE of technology'],
  ['Massachusetts Institute of Technology', 'ann@mit.edu'],
  ['Universidad Politécnica de Madrid', 'ana@alumnos.upm.es'],
  ['Realgymnasium Rämibühl Zürich', 'ramibuhl zurich'],
  ['Hochschule für Wirtschaft Zürich', 'zürich  wirtschaft'],
  ['Universidade Federal do Rio de Janeiro', 'ufdrj']
])('%s is found by "%s"', (name, query) => {
  expect(names(query)).toContain(name)
})

test('exact matches come first, and the limit holds', () => {
  expect(names('mit.edu')[0]).toBe('Massachusetts Institute of Technology')
  // In turn: the default, the cap, a fraction cut off, and two limits that leave nothing.
  expect([undefined, 500, 2.7, 0, -1].map((limit) => names('university', limit).length)).toEqual([30, 100, 2, 0, 0])
  expect(names('  ')).toEqual([])
})

test('an address belongs to the school of its domain or of one above it', () => {
  const [school] = searchSchools('mit.edu')
  if (!school) throw new Error('There is no such school.')
  expect(getSchool(school.id)).toBe(school)
  expect(matchesSchoolEmail(school, ' Ann@Alum.MIT.edu ')).toBe(true)
  // Ends in "mit.edu", but without a dot before it.
  expect(matchesSchoolEmail(school, 'ann@summit.edu')).toBe(false)
  expect(matchesSchoolEmail({ domains: [] }, 'ann@mit.edu')).toBe(false)
  expect(findSchoolMailConfig(school, 'ann@summit.edu')).toBeUndefined()
})

// The address is given with spaces around it. The domain comes out in lower case, while the part
// before the "@" keeps its capitals. A percent sign left over, an unknown placeholder or a text
// without any gives undefined.
test.each([
  ['%EMAILADDRESS%', '', 'Ann@Uni.edu'],
  ['%EMAILLOCALPART%@mail.%EMAILDOMAIN%', '', 'Ann@mail.uni.edu'],
  ['uni\\%LOGIN%', ' $&x ', 'uni\\$&x'],
  ['%LOGIN%', ' ', undefined],
  ['%USER%', 'x', undefined],
  ['%EMAILADDRESS%%', '', undefined],
  ['your student number', 'x', undefined]
])('the template %s with the login "%s" gives %s', (template, login, username) => {
  expect(resolveSchoolUsername(template, ' Ann@Uni.edu ', login)).toBe(username)
})
