export interface FlightOptions {
  /** Ask for one more run when one is under way; however many ask, it is one more. */
  readonly rerunIfBusy?: boolean
}

/**
 * Lets a task run once at a time. Who calls while it runs shares its promise, which settles after the
 * last run that was asked for.
 */
export function singleFlight<Result>(task: () => Promise<Result>): (options?: FlightOptions) => Promise<Result> {
  let running: Promise<Result> | null = null
  let again = false

  const run = async (): Promise<Result> => {
    try {
      for (;;) {
        again = false
        try {
          const result = await task()
          if (!again) return result
        } catch (error) {
          if (!again) throw error
        }
      }
    } finally {
      running = null
    }
  }

  return (options) => {
    if (running) {
      if (options?.rerunIfBusy) again = true
      return running
    }
    // The task starts in a later turn, so that `running` is set before it can call back.
    running = Promise.resolve().then(run)
    return running
  }
}

/** The same for each key on its own. Keys that are objects need a name by which they are told apart. */
export function singleFlightByKey<Key, Result>(
  task: (key: Key) => Promise<Result>,
  nameOf: (key: Key) => unknown = (key) => key
): (key: Key, options?: FlightOptions) => Promise<Result> {
  const flights = new Map<unknown, (options?: FlightOptions) => Promise<Result>>()
  return (key, options) => {
    const name = nameOf(key)
    let flight = flights.get(name)
    if (!flight) {
      flight = singleFlight(() => task(key))
      flights.set(name, flight)
    }
    return flight(options)
  }
}
