export const STRIPE_PAGE_HOSTS = { checkout: 'checkout.stripe.com', portal: 'billing.stripe.com' } as const
export type StripeHost = (typeof STRIPE_PAGE_HOSTS)[keyof typeof STRIPE_PAGE_HOSTS]

const MAX_PAGE_URL_CHARS = 4096

/** The user will type a card's number into this page: the service's word for it is not enough. */
export function isStripePage(value: string, host: StripeHost): boolean {
  const url = value.length <= MAX_PAGE_URL_CHARS ? URL.parse(value) : null
  return url?.protocol === 'https:' && url.host === host && url.username === '' && url.password === ''
}
