/** Runs a task and tells for how long at a time it kept the page's thread from doing anything else. */
export async function longestPause(
  task: () => Promise<unknown>
): Promise<{ readonly pause: number; readonly total: number }> {
  const { port1, port2 } = new MessageChannel()
  const started = performance.now()
  let last = started
  let pause = 0
  port1.onmessage = () => {
    const now = performance.now()
    pause = Math.max(pause, now - last)
    last = now
    port2.postMessage(null)
  }
  port2.postMessage(null)
  await task()
  const now = performance.now()
  port1.close()
  return { pause: Math.max(pause, now - last), total: now - started }
}
