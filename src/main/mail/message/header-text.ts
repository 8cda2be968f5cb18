import { cutText } from '../../../shared/text.ts'

/** They turn round what stands behind them, such as the address behind a name. */
const DIRECTION_OVERRIDES = /[\u202a-\u202e\u2066-\u2069]/g
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g

/** A subject or name for one line. Encoded words bring in what a header itself can't hold. */
export function headerText(text: string, maxLength: number): string {
  const line = text.replace(DIRECTION_OVERRIDES, '').replace(CONTROL_CHARACTERS, ' ').trim()
  return cutText(line, maxLength)
}
