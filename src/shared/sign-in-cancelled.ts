/** How a sign-in that the user has cancelled fails. The page knows it by these words. */
export const SIGN_IN_CANCELLED = 'Sign-in was cancelled.'
