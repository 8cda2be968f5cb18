import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { pillTinted } from './styles.ts'

const COPIED_RESET_MS = 1600

interface CopyCodeButtonProps {
  readonly code: string
  readonly label: string
  readonly onError: (error: unknown, fallback: string) => void
}

/** Copies a code, and says so for a moment. */
export function CopyCodeButton({ code, label, onError }: CopyCodeButtonProps) {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_RESET_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(code)
      setCopied(true)
    } catch (error) {
      onError(error, 'Couldn’t copy the code.')
    }
  }
  const Icon = copied ? Check : Copy
  return (
    <button
      type="button"
      aria-label={copied ? 'Code copied' : `Copy code ${code}`}
      onClick={copy}
      className={pillTinted}
    >
      <Icon aria-hidden size={16} />
      {copied ? 'Copied' : label}
    </button>
  )
}
