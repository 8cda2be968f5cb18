import { cutText, withoutDirectionOverrides } from '../../../shared/text.ts'

const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g

/** A subject or name for one line. Encoded words bring in what a header itself can't hold. */
export function headerText(text: string, maxLength: number): string {
  const line = withoutDirectionOverrides(text).replace(CONTROL_CHARACTERS, ' ').trim()
  return cutText(line, maxLength)
}
