const PROMPT_OFF_KEY = 'pelliwick-mailbox-sign-in-prompt'

/** Whether the user wants no offer to sign in with a mailbox that was just added. */
export function mailboxPromptOff(): boolean {
  try {
    return localStorage.getItem(PROMPT_OFF_KEY) === 'off'
  } catch {
    return false
  }
}

export function setMailboxPromptOff(off: boolean): void {
  try {
    if (off) localStorage.setItem(PROMPT_OFF_KEY, 'off')
    else localStorage.removeItem(PROMPT_OFF_KEY)
  } catch {
    // The offer comes once more, which does no harm.
  }
}
