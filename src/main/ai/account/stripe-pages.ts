export const STRIPE_PAGE_HOSTS = { checkout: 'checkout.stripe.com', portal: 'billing.stripe.com' } as const
export type StripeHost = (typeof STRIPE_PAGE_HOSTS)[keyof typeof STRIPE_PAGE_HOSTS]

const MAX_PAGE_URL_CHARS = 4096

/**
 * The page's address, or null for any but the host's own. The user will type a card's number there: the service's word
 * for it is not enough.
 */
export function stripePage(value: string, host: StripeHost): string | null {
  const url = value.length <= MAX_PAGE_URL_CHARS ? URL.parse(value) : null
  const isOwn = url?.protocol === 'https:' && url.host === host && url.username === '' && url.password === ''
  return isOwn ? url.href : null
}
