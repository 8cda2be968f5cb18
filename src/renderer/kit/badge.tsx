import type { ReactNode } from 'react'

const TONES = {
  neutral: 'bg-fill text-ink-secondary',
  accent: 'bg-accent-soft text-accent-ink',
  success: 'bg-success/8 text-success'
} as const

export type BadgeTone = keyof typeof TONES

/** A word or a count beside what it describes. */
export function Badge({ tone = 'neutral', children }: { readonly tone?: BadgeTone; readonly children: ReactNode }) {
  return (
    <span
      className={`shrink-0 whitespace-nowrap rounded-full px-2 py-0.5 font-medium text-xs tabular-nums ${TONES[tone]}`}
    >
      {children}
    </span>
  )
}
