import type { CSSProperties } from 'react'
import type { CalendarColor } from '../../shared/calendar/subscriptions.ts'
import { LABEL_TONES } from '../kit/label-colors.ts'

export type Tint = CalendarColor | 'cyan'

const CYAN = '#25b3d9'

/** Gives an element the colours `tint`, `tint-soft` and `tint-ink`, which suit either theme. */
export function tintStyle(tint: Tint): CSSProperties {
  return { '--tint': tint === 'cyan' ? CYAN : LABEL_TONES[tint].stroke } as CSSProperties
}
