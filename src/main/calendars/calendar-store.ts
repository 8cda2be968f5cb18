import type { AccountSyncState } from '../../shared/account-sync.ts'
import type { JsonStore } from '../storage/json-store.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { readCalendars, readSyncState, type StoredCalendar } from './stored-calendars.ts'

export interface CalendarSettings {
  readonly calendars: readonly StoredCalendar[]
  readonly calendarSync: AccountSyncState
}

export type Secrets = Pick<SecretStore, 'get' | 'set' | 'delete' | 'assertEncryptionAvailable'>

/**
 * The calendars in their file, and their addresses among the secrets. An address is stored before its
 * calendar and deleted after it, so that no calendar is ever without one.
 */
export class CalendarStore {
  private readonly file: JsonStore<CalendarSettings>
  private readonly secrets: Secrets

  constructor(file: JsonStore<CalendarSettings>, secrets: Secrets) {
    this.file = file
    this.secrets = secrets
  }

  calendars(): StoredCalendar[] {
    return readCalendars(this.file.get('calendars'))
  }

  /** Nothing before the first sync. */
  syncState(): AccountSyncState | undefined {
    return readSyncState(this.file.get('calendarSync'))
  }

  /** In one write. */
  save(calendars: readonly StoredCalendar[], calendarSync?: AccountSyncState): void {
    this.file.assign({ calendars, ...(calendarSync && { calendarSync }) })
  }

  address(id: string): string | null {
    return this.secrets.get(addressKey(id))
  }

  /** Refuses while the keyring is away: the addresses are then out of reach, not lost. */
  assertAddressesReadable(): void {
    this.secrets.assertEncryptionAvailable()
  }

  /** Null deletes it. */
  setAddress(id: string, url: string | null): void {
    if (url === null) this.secrets.delete(addressKey(id))
    else this.secrets.set(addressKey(id), url)
  }
}

function addressKey(id: string): string {
  return `calendar-url:${id}`
}
