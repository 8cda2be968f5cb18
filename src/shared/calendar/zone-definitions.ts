import { type ContentLine, unescapeText } from './calendar-lines.ts'

/** What a calendar says about one of its time zones. */
export interface ZoneDefinition {
  readonly location?: string
  readonly observances: readonly Observance[]
}

/** A zone's standard or summer time, with its properties by name: its offset, and when it begins. */
export interface Observance {
  readonly standard: boolean
  readonly properties: ReadonlyMap<string, string>
}

export const MAX_ZONES = 1000
/** Some programs write a zone's whole history. */
const MAX_OBSERVANCES = 200
const OBSERVANCE_PROPERTIES: readonly string[] = ['DTSTART', 'RRULE', 'TZOFFSETFROM', 'TZOFFSETTO']

interface OpenZone {
  tzid?: string
  location?: string
  readonly observances: { readonly standard: boolean; readonly properties: Map<string, string> }[]
}

/** Gathers the VTIMEZONEs of a calendar while somebody else reads its lines. */
export class ZoneCollector {
  readonly definitions = new Map<string, ZoneDefinition>()
  private open: OpenZone | undefined

  begin(component: string): void {
    if (component === 'VTIMEZONE') this.open ??= { observances: [] }
    if (!this.open || !isObservance(component)) return
    if (this.open.observances.length === MAX_OBSERVANCES) this.open.observances.shift()
    this.open.observances.push({ standard: component === 'STANDARD', properties: new Map() })
  }

  /** `component` is the innermost one around the line. */
  add(component: string | undefined, { name, value }: ContentLine): void {
    if (!this.open) return
    if (component === 'VTIMEZONE') {
      // The name is escaped text here, but not in the parameters that refer to it.
      if (name === 'TZID') this.open.tzid = unescapeText(value).trim()
      if (name === 'X-LIC-LOCATION') this.open.location = value.trim()
    } else if (isObservance(component) && OBSERVANCE_PROPERTIES.includes(name)) {
      this.open.observances.at(-1)?.properties.set(name, value.trim())
    }
  }

  end(): void {
    if (this.open?.tzid && this.definitions.size < MAX_ZONES) this.definitions.set(this.open.tzid, this.open)
    this.open = undefined
  }
}

function isObservance(component: string | undefined): boolean {
  return component === 'STANDARD' || component === 'DAYLIGHT'
}
