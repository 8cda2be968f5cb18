/**
 * As the `ref` of a `textarea` with a `value`: Ctrl+Z takes back what was typed in one go, not letter by letter. For
 * that, React's copy of each letter in `defaultValue` must not reach the element.
 */
export function undoAtOnce(field: HTMLTextAreaElement | null): void {
  if (field)
    Object.defineProperty(field, 'defaultValue', { value: field.defaultValue, writable: true, configurable: true })
}
