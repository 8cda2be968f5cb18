import { COMPOSER_MIN_HEIGHT } from '../state/preferences.ts'

const FIELD_ROW_HEIGHT = 44
const ATTACHMENTS_HEIGHT = 126

/** What stays visible of the mail above the card. */
export const EMAIL_MIN_HEIGHT = 120
const COMPOSER_MARGIN = 16
const KEY_STEP = 24

/** The most that the card may take of the reader's area, for its style. */
export const FIXED_MAX_HEIGHT = `calc(100% - ${EMAIL_MIN_HEIGHT + COMPOSER_MARGIN}px)`
/** The same while the card is as high as its text. */
export const FIT_MAX_HEIGHT = `min(62%, ${FIXED_MAX_HEIGHT})`

export interface CardRows {
  readonly cc: boolean
  readonly bcc: boolean
  readonly attachments: boolean
}

/** The least height of the card with the rows that it shows. */
export function composerMinHeight({ cc, bcc, attachments }: CardRows): number {
  return COMPOSER_MIN_HEIGHT + (Number(cc) + Number(bcc)) * FIELD_ROW_HEIGHT + (attachments ? ATTACHMENTS_HEIGHT : 0)
}

/** `room` is the height of the reader's area. */
function maxComposerHeight(room: number): number {
  return room - EMAIL_MIN_HEIGHT - COMPOSER_MARGIN
}

/** Where the room is too small for both bounds, the mail stays in view and the card gives way. */
export function clampComposerHeight(height: number, room: number, minimum = COMPOSER_MIN_HEIGHT): number {
  return Math.round(Math.min(Math.max(0, maxComposerHeight(room)), Math.max(minimum, height)))
}

/** The height that a key on the handle gives, or null for a key that is none of its business. */
export function composerHeightForKey(
  key: string,
  height: number,
  room: number,
  minimum = COMPOSER_MIN_HEIGHT
): number | null {
  const wanted = new Map([
    ['ArrowUp', height + KEY_STEP],
    ['ArrowDown', height - KEY_STEP],
    ['Home', minimum],
    ['End', maxComposerHeight(room)]
  ]).get(key)
  return wanted === undefined ? null : clampComposerHeight(wanted, room, minimum)
}
