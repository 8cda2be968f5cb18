/** The most that AI requests carry, in characters where nothing else is said. Both processes keep to it. */

/** The fields of a mail in any request. Mail knows no such limits, so the page cuts it to these. */
export const AI_MAIL_LIMITS = {
  id: 2000,
  /** A subject, and whatever else is one line. */
  line: 5000,
  /** Each of an address's name and mailbox. */
  address: 500,
  recipients: 1000,
  body: 10_000_000,
  inviteDescription: 1_000_000,
  inviteMethod: 50,
  userName: 200
} as const

/** The smart labels that a digest chooses from. */
export const AI_LABEL_LIMITS = { count: 200, id: 200, name: 200, description: 2000 } as const

/** The smart labels that the AI puts on one mail. */
export const MAX_LABELS_PER_MAIL = 2

/** What signs in to the AI account. */
export const AI_EMAIL_CHARS = { min: 3, max: 320 } as const
export const MAX_AI_PASSWORD_CHARS = 128

/** Mails in one label discovery, and the text of each. */
export const MAX_LABEL_SAMPLE_MAILS = 120
export const MAX_LABEL_SAMPLE_TEXT = 800

export const MAX_TRANSLATE_CHUNK_CHARS = 6000
export const MAX_TEXT_EDIT_CHARS = 6000
export const MAX_TEXT_EDIT_INSTRUCTION_CHARS = 2000
/** What the user tells the AI to write. */
export const MAX_DRAFT_INSTRUCTION_CHARS = 20_000

export const MAX_EXPLAIN_CHARS = 3000
export const MAX_EXPLAIN_CONTEXT_CHARS = 2000

/** Changes in one push of the account sync. */
export const MAX_ACCOUNT_SYNC_CHANGES = 100
/** The data of one of them, as JSON. */
export const MAX_ACCOUNT_SYNC_ITEM_CHARS = 64 * 1024

/** Mails attached to one question, and the text of each. */
export const MAX_ASSISTANT_MAILS = 5
export const MAX_ASSISTANT_MAIL_CHARS = 12_000
export const MAX_ASSISTANT_MESSAGE_CHARS = 4000
export const MAX_ASSISTANT_TOOL_RESULT_CHARS = 16_000
export const MAX_ASSISTANT_TOOL_NAME_CHARS = 64
export const MAX_ASSISTANT_TOOL_ARGUMENTS_CHARS = 2000
/** Turns of a chat that are sent with a question. */
export const MAX_ASSISTANT_TURNS = 200

/** What the user tells the AI about themselves, a reply that it drafts, and its reason for it. */
export const MAX_REPLY_INSTRUCTIONS_CHARS = 1000
export const MAX_REPLY_DRAFT_CHARS = 12_000
export const MAX_REPLY_REASON_CHARS = 200
