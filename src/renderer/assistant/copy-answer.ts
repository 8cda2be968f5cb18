/*
 * Copies an answer's text, naming the answer in the failure message.
 */
import { copyText } from '../selection/copy-text.ts'

export function copyAnswer(text: string): Promise<void> {
  return copyText(text, 'Could not copy the answer.')
}
