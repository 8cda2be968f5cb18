// Only an error's words cross to the page, which knows these two by them.

/** A request's account was removed while it ran. */
export const ACCOUNT_REMOVED = 'This account was removed.'

/** A request names an account that isn't there. */
export const ACCOUNT_UNKNOWN = 'This account no longer exists. It may have been removed.'
