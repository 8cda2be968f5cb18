// Safari and older browsers lack functions by which the page shares the thread with its user. To be imported before
// all that uses them as it loads.

globalThis.scheduler ??= {} as Scheduler
scheduler.yield ??= nextTurn

globalThis.requestIdleCallback ??= (callback) =>
  Number(setTimeout(() => callback({ didTimeout: true, timeRemaining: () => 0 })))
globalThis.cancelIdleCallback ??= (handle) => clearTimeout(handle)

/** By a message, since a hidden window's timers are held back. */
function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}
