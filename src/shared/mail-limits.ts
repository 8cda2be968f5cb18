// The sizes of a mail that both processes count on.

/** The longest HTML and the longest text that are kept of a message. */
export const MAX_BODY_CHARS = 2 * 1024 * 1024

/** The inline images of one message that are asked for at once. */
export const MAX_INLINE_CIDS = 500

/** The longest line that a header may have. */
export const MAX_MESSAGE_ID_CHARS = 998

/** The earlier messages that an outgoing mail names. */
export const MAX_REFERENCES = 20
