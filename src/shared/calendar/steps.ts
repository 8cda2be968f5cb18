/** Long work that names, with each `yield`, a place where it may be interrupted. */
export type Steps<Result> = Generator<undefined, Result, undefined>

/** Does the work in one go. */
export function finish<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}
