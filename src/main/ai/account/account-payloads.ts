/*
 * Declares the zod schemas for the arguments of the account requests. Small schemas for an
 * address, a password, a code and a plan are written once and combined, so sign-in, confirmation
 * and reset keep to the same limits. An entry of the exported table holds one pair of label and
 * schema for each positional argument, and account-requests.ts hands that entry to register
 * together with its channel and handler.
 */
import { z } from 'zod'
import { AI_PAID_PLANS } from '../../../bridge/ai-account.ts'
import { AI_EMAIL_CHARS, MAX_AI_PASSWORD_CHARS } from '../../../shared/ai-limits.ts'
import {
  AI_KEY_PROVIDERS,
  MAX_AI_BASE_URL_CHARS,
  MAX_AI_KEY_CHARS,
  MAX_AI_MODEL_CHARS
} from '../../../shared/own-key.ts'
import { payload } from '../register-request.ts'
import { creditPackId } from './account-answers.ts'

/**
 * Trimming runs before the length checks, so spaces around a pasted address don't count and are
 * gone from the parsed value.
 */
const email = z.string().trim().min(AI_EMAIL_CHARS.min).max(AI_EMAIL_CHARS.max)
/**
 * Not trimmed, because spaces can belong to a password.
 */
const password = z.string().min(1).max(MAX_AI_PASSWORD_CHARS)
/**
 * A code of nothing but spaces is trimmed to zero characters and fails the minimum of 1.
 */
const code = z.string().trim().min(1).max(20)
const credentials = z.object({ email, password })
const codeAndPassword = z.object({ email, code, password })
const plan = z.enum(AI_PAID_PLANS)
const promoCode = z.string().trim().min(1).max(64)

const ownKeyInput = z.object({
  provider: z.enum(AI_KEY_PROVIDERS),
  baseUrl: z.string().max(MAX_AI_BASE_URL_CHARS).exactOptional(),
  model: z.string().max(MAX_AI_MODEL_CHARS),
  apiKey: z.string().max(MAX_AI_KEY_CHARS).exactOptional()
})

/** The arguments of the requests about the account, by the name of the bridge's method. */
export const ACCOUNT_PAYLOADS = {
  signIn: payload(['sign-in details', credentials]),
  signUp: payload(['sign-up details', credentials]),
  confirmSignUp: payload(['sign-up code', codeAndPassword]),
  requestPasswordReset: payload(['email address', email]),
  resetPassword: payload(['password reset', codeAndPassword]),
  changePassword: payload(['password change', z.object({ currentPassword: password, newPassword: password })]),
  signInWithGoogle: payload(['Google sign-in', z.object({ browser: z.boolean().exactOptional() })]),
  linkGoogle: payload(['password', password]),
  setPasswordWithGoogle: payload(['new password', password]),
  signInWithMailbox: payload(['mailbox', z.string().min(1).max(200)]),
  confirmMailboxCode: payload(['sign-in code', code]),
  setOwnKey: payload(['API key settings', ownKeyInput]),
  checkPromo: payload(['code', promoCode]),
  subscribe: payload(['plan', plan], ['code', promoCode.optional()]),
  buyCredits: payload(['credit pack', creditPackId], ['code', promoCode.optional()]),
  manageSubscription: payload(['plan', plan.optional()])
}
