import { emailKey } from '../../shared/email-address.ts'
import { useApp } from '../state/app.ts'

export function ownAddresses(): ReadonlySet<string> {
  return new Set(useApp.getState().accounts.map(({ email }) => emailKey(email)))
}
