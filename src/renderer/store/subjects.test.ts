/*
 * Pins how subjects reduce to one lower-case key for a mail and its replies, and when a prefix is
 * added.
 */
import { expect, test } from 'vitest'
import { forwardSubject, normalizeSubject, replySubject } from './subjects.ts'

test.each([
  ['RE: Fwd:  Weekly   Report', 'weekly report'],
  ['回复：季度 Report', '季度 report'],
  ['  Re [2] : AW: sv : Lunch', 'lunch'],
  ['Regarding: the lease', 'regarding: the lease'],
  ['Re', 're']
])('%j and its replies meet at %j', (subject, key) => {
  expect(normalizeSubject(subject)).toBe(key)
})

test('a hostile subject costs no more than its length', () => {
  // Read with a quadratic expression, this would run into the time limit.
  expect(normalizeSubject(`re${' '.repeat(300_000)}!`)).toBe('re !')
  // Each "re [1] " has 7 characters and lacks a colon, so nothing is cut: 50,000 × 7 + 1 =
  // 350,001.
  expect(normalizeSubject(`${'re [1] '.repeat(50_000)}!`)).toHaveLength(350_001)
})

test('a prefix is added once, and only its own kind counts', () => {
  // A prefix in lower case counts, so the first subject stays as it is.
  expect(['re: Lunch', 'Fwd: Lunch'].map(replySubject)).toEqual(['re: Lunch', 'Re: Fwd: Lunch'])
  expect(['FW: Lunch', 'Re: Lunch'].map(forwardSubject)).toEqual(['FW: Lunch', 'Fwd: Re: Lunch'])
})
