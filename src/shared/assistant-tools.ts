// The lookups of the assistant: its prompt teaches them, and the page answers them.

export const ASSISTANT_TOOLS: readonly string[] = ['search_mail', 'read_mail', 'list_todos']

/** How many mails a search gives where the model names no number, and at most. */
export const DEFAULT_SEARCH_LIMIT = 8
export const MAX_SEARCH_LIMIT = 20
