import { currentOs } from './platform.ts'

const MAC_LABELS: Readonly<Record<string, string>> = {
  Meta: '⌘',
  Shift: '⇧',
  Alt: '⌥',
  Control: '⌃',
  ArrowDown: '↓',
  ArrowUp: '↑',
  Enter: '↵',
  Escape: 'Esc'
}

const OTHER_LABELS: Readonly<Record<string, string>> = {
  Meta: 'Ctrl',
  Control: 'Ctrl',
  ArrowDown: '↓',
  ArrowUp: '↑',
  Escape: 'Esc'
}

const MAC_ORDER = ['Control', 'Alt', 'Shift', 'Meta']
const OTHER_ORDER = ['Meta', 'Control', 'Alt', 'Shift']

/** One key as it is written on this system's keyboards. "Meta" is the command key. */
export function keycap(key: string): string {
  const labels = currentOs() === 'mac' ? MAC_LABELS : OTHER_LABELS
  return labels[key] ?? (key.length === 1 ? key.toUpperCase() : key)
}

/** The keys in the order in which this system names them. */
export function comboKeys(keys: readonly string[]): readonly string[] {
  const order = currentOs() === 'mac' ? MAC_ORDER : OTHER_ORDER
  return [...order.filter((key) => keys.includes(key)), ...keys.filter((key) => !order.includes(key))]
}

export function comboLabel(keys: readonly string[]): string {
  return comboKeys(keys)
    .map(keycap)
    .join(currentOs() === 'mac' ? '' : '+')
}
