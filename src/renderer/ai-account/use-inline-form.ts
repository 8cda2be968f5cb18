import { useState } from 'react'

/** A form that takes the place of the button which opens it. When it closes, the keyboard goes back there. */
export function useInlineForm() {
  const [state, setState] = useState<'untouched' | 'open' | 'closed'>('untouched')
  return {
    isOpen: state === 'open',
    /** The attributes of the button. */
    opener: { autoFocus: state === 'closed', onClick: () => setState('open') },
    close: () => setState('closed')
  }
}
