import { expect, test } from 'vitest'
import type { AiAccount } from '../../bridge/ai-account.ts'
import { aiIdentity, canUseAi, hasAiAccess, shouldShowOnboarding } from './ai-access.ts'

const ownKey = { provider: 'openai', baseUrl: 'https://api.example', model: 'small', keyHint: 'wxyz' } as const
const signedIn = { signedIn: true, email: 'me@example.org', plan: 'free' } as const
const usedUp = { used: 50_000, limit: 50_000, resetsAt: 0, allowance: 50_000, credits: 0 }

test.each<[string, AiAccount | null, { has: boolean; can: boolean; identity: string | null }]>([
  ['nothing loaded', null, { has: false, can: false, identity: null }],
  ['signed out', { signedIn: false }, { has: false, can: false, identity: null }],
  [
    'an own key alone',
    { signedIn: false, ownKey },
    { has: true, can: true, identity: '["key","openai","https://api.example","small","wxyz"]' }
  ],
  [
    'a service that reports no quota',
    { ...signedIn, quota: null },
    { has: true, can: true, identity: '["account","me@example.org"]' }
  ],
  [
    'a quota used up',
    { ...signedIn, quota: usedUp },
    { has: true, can: false, identity: '["account","me@example.org"]' }
  ],
  [
    'an own key beside a used-up quota',
    { ...signedIn, quota: usedUp, ownKey },
    { has: true, can: true, identity: '["key","openai","https://api.example","small","wxyz"]' }
  ]
])('AI access with %s', (_, account, { has, can, identity }) => {
  expect(hasAiAccess(account)).toBe(has)
  expect(canUseAi(account)).toBe(can)
  expect(aiIdentity(account)).toBe(identity)
})

test('the welcome screen waits for the account and greets only who has no AI', () => {
  const shows = (ai: AiAccount | null, dismissed = false) => shouldShowOnboarding({ ready: true, ai, dismissed })
  expect([shows(null), shows({ signedIn: false }), shows({ signedIn: false }, true)]).toEqual([false, true, false])
  expect(shows({ signedIn: false, ownKey })).toBe(false)
})
