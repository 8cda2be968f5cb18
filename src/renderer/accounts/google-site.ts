/** Where people change how they sign in to their Google Account. */
export const GOOGLE_ACCOUNT_SITE = 'myaccount.google.com'
