/** What one message may carry. The page says so early; the main process checks it for certain. */
export const MAX_COMPOSE_ATTACHMENTS = 20
export const MAX_COMPOSE_ATTACHMENT_BYTES = 25 * 1024 * 1024

export const TOO_MANY_FILES_MESSAGE = 'You can attach up to 20 files to one message.'
export const TOO_LARGE_TOTAL_MESSAGE = 'Attachments can add up to 25 MB per message. Remove some and try again.'
