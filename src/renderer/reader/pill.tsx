import type { CSSProperties } from 'react'
import type { LabelColor } from '../../shared/insight.ts'
import { LABEL_TONES } from '../kit/label-colors.ts'

interface PillProps {
  /** Without one it has the accent's colours. */
  readonly color?: LabelColor
  readonly children: string
}

/** A few words that say what kind of mail this is. */
export function Pill({ color, children }: PillProps) {
  return (
    <span
      style={color ? tint(color) : {}}
      className="flex h-6 min-w-0 items-center rounded-full bg-accent-soft px-2.5 font-medium text-accent-ink text-xs"
    >
      <span className="truncate">{children}</span>
    </span>
  )
}

function tint(color: LabelColor): CSSProperties {
  const { stroke, soft, ink } = LABEL_TONES[color]
  return {
    background: `light-dark(${soft}, color-mix(in srgb, ${stroke} 20%, transparent))`,
    color: `light-dark(${ink}, color-mix(in srgb, ${stroke} 55%, white))`
  }
}
