import type { LabelColor } from '../../shared/insight.ts'

interface LabelTones {
  /** Outlines, dots and swatches. */
  readonly stroke: string
  /** The tint behind text. */
  readonly soft: string
  /** Text on the tint. */
  readonly ink: string
}

const tones = (stroke: string, ink: string): LabelTones => ({
  stroke,
  soft: `color-mix(in srgb, ${stroke} 14%, transparent)`,
  ink
})

/** In the order in which they are offered. */
export const LABEL_TONES: Readonly<Record<LabelColor, LabelTones>> = {
  green: tones('#57b52d', '#3f8a1f'),
  orange: tones('#f09a2c', '#b8680f'),
  teal: tones('#1ea9a4', '#137e7a'),
  purple: tones('#8a5cf2', '#6a3fd0'),
  blue: tones('#3a8ee8', '#2a86d2'),
  pink: tones('#e2558d', '#b93a6d'),
  red: tones('#e5484d', '#b8363b')
}

export function isLabelColor(value: string): value is LabelColor {
  return Object.hasOwn(LABEL_TONES, value)
}
