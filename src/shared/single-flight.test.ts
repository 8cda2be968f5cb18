import { expect, test } from 'vitest'
import { singleFlight } from './single-flight.ts'

/** A task whose runs end when the test says so. */
function controlled() {
  const runs: (() => void)[] = []
  const fly = singleFlight(() => new Promise<number>((resolve) => runs.push(() => resolve(runs.length))))
  return { runs, fly }
}
const settle = () => new Promise((resolve) => setTimeout(resolve))

test('callers share the run; whoever asks for one more, however often, gets one more', async () => {
  const { runs, fly } = controlled()
  const first = fly()
  await settle()
  const all = [first, fly({ rerunIfBusy: true }), fly({ rerunIfBusy: true }), fly()]
  runs[0]?.()
  await settle()
  expect(runs.length).toBe(2)
  runs[1]?.()
  expect(await Promise.all(all)).toEqual([2, 2, 2, 2])
  void fly()
  await settle()
  expect(runs.length).toBe(3)
})

test('a failure reaches everyone and leaves the way free', async () => {
  let fails = true
  const fly = singleFlight(async () => {
    if (fails) throw new Error('no')
    return 'yes'
  })
  await expect(fly()).rejects.toThrow('no')
  fails = false
  expect(await fly()).toBe('yes')
})
