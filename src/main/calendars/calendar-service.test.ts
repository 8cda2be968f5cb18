import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { type AiServiceServer, startAiService } from '../../../e2e/servers/ai-service.ts'
import { type CalendarHost, fetchFeed, startCalendarHost } from '../../../e2e/servers/calendar-host.ts'
import { reversing } from '../../../e2e/servers/mailbox.ts'
import { refusal } from '../../../e2e/servers/model.ts'
import type { CalendarSyncEvent } from '../../bridge/calendars.ts'
import { AiService } from '../ai/ai-service.ts'
import { JsonStore } from '../storage/json-store.ts'
import { SecretStore } from '../storage/secret-store.ts'
import { CalendarService } from './calendar-service.ts'
import type { CalendarSettings } from './calendar-store.ts'

const EMAIL = 'mara@example.com'
const HOUR_MS = 3_600_000

let host: CalendarHost
let service: AiServiceServer
beforeEach(async () => {
  host = await startCalendarHost()
  service = await startAiService()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => Promise.all([host.stop(), service.stop()]))

const feed = (name: string) => host.publish(`/${name}.ics`, `BEGIN:VCALENDAR\nX-WR-CALNAME:${name}\nEND:VCALENDAR`)
const onAccount = (email = EMAIL) => service.sync.items(email, 'calendars').filter(({ deleted }) => !deleted)

/** An installation that syncs only when the test says so. */
function device(stored: readonly unknown[] = []) {
  const folder = mkdtempSync(join(tmpdir(), 'pelliwick-calendars-'))
  const secrets = new SecretStore(join(folder, 'secrets.json'), reversing)
  const store = new JsonStore<CalendarSettings>(join(folder, 'calendars.json'), { calendars: stored as never })
  const ai = new AiService({ secrets, serviceUrl: service.url, language: () => 'en', announce() {} })
  const events: CalendarSyncEvent[] = []
  const clock = { now: 1000 }
  const calendars = new CalendarService({
    store,
    secrets,
    fetch: fetchFeed,
    now: () => clock.now++,
    sync: { access: ai, onEvent: (event) => events.push(event), delayMs: HOUR_MS }
  })
  onTestFinished(() => {
    calendars.sync.dispose()
    rmSync(folder, { recursive: true })
  })
  return {
    ai,
    calendars,
    clock,
    events,
    secrets,
    store,
    file: (name: string) => readFileSync(join(folder, name), 'utf8'),
    names: () => calendars.list().map(({ name }) => name),
    add: async (name: string) => (await calendars.subscribe({ url: feed(name) })).calendar.id,
    sync: () => calendars.sync.run(),
    async signIn(email = EMAIL) {
      const { token } = service.openSession(service.users.get(email) ?? service.addUser(email))
      const opening = ai.open({ token, email, plan: 'free' })
      calendars.sync.dispose()
      await opening
    }
  }
}

/** Happens after the service has done the work of the next such request, and before its answer is there. */
function duringNext(method: 'GET' | 'POST', act: () => unknown): void {
  service.sync.intercept = async (answer, { route }) => {
    if (!route.startsWith(method)) return answer
    service.sync.intercept = (later) => later
    const instead = await act()
    return instead instanceof Response ? instead : answer
  }
}

describe('subscriptions', () => {
  test('a calendar is named, coloured and kept, and its address only among the secrets', async () => {
    const { calendars, add, file } = device()
    await add('Choir')
    await calendars.subscribe({ url: feed('secret-4711'), name: ' My\u0007\tclub ' })
    expect(calendars.list()).toMatchObject([
      { name: 'Choir', color: 'pink', host: '127.0.0.1' },
      { name: 'My club', color: 'teal' }
    ])
    expect(file('calendars.json') + file('secrets.json') + JSON.stringify(calendars.list())).not.toContain(
      'secret-4711'
    )
  })

  test('duplicates and the limit hold also for downloads that run side by side', async () => {
    const { calendars, add } = device(Array.from({ length: 48 }, (_, n) => ({ id: `${n}`, name: '', host: 'a.test' })))
    const refusals = async (...adding: Promise<unknown>[]) =>
      (await Promise.allSettled(adding)).flatMap((one) => (one.status === 'rejected' ? one.reason.message : []))
    expect(await refusals(add('A'), calendars.subscribe({ url: `${feed('A')}#x` }))).toEqual([
      'You’ve already added this calendar.'
    ])
    expect(await refusals(add('B'), add('C'))).toEqual(['You can add up to 50 calendars.'])
  })

  test('a list that cannot be written leaves the addresses as they were', async () => {
    const { calendars, add, store, file } = device()
    const id = await add('A')
    const before = file('secrets.json')
    vi.spyOn(store, 'assign').mockImplementation(() => {
      throw new Error('The disk is full')
    })
    await expect(add('B')).rejects.toThrow('full')
    await expect(calendars.update({ id, url: feed('C') })).rejects.toThrow('full')
    expect(file('secrets.json')).toBe(before)
  })

  test('a calendar that is removed while its new address is downloaded stays removed', async () => {
    const { calendars, add, file } = device()
    const id = await add('A')
    const moving = calendars.update({ id, url: feed('B') })
    calendars.unsubscribe(id)
    await expect(moving).rejects.toThrow('This calendar was removed.')
    expect([calendars.list(), JSON.parse(file('secrets.json'))]).toEqual([[], {}])
  })

  test('while the keyring is away, nobody is told to remove a calendar', async () => {
    const { calendars, add, secrets } = device()
    const id = await add('A')
    vi.spyOn(secrets, 'get').mockReturnValue(null)
    vi.spyOn(secrets, 'isEncryptionAvailable').mockReturnValue(false)
    await expect(calendars.fetch(id)).rejects.toThrow(/keyring|Secure storage/)
  })

  test('an address that was lost is reported, and giving it again mends the calendar', async () => {
    const { calendars, add, secrets } = device()
    const id = await add('A')
    secrets.delete(`calendar-url:${id}`)
    await expect(calendars.fetch(id)).rejects.toThrow('can’t read this calendar’s saved address')
    await calendars.update({ id, url: feed('A') })
    const downloads = host.requests.length
    expect(await Promise.all([calendars.fetch(id), calendars.fetch(id)])).toMatchObject([{ name: 'A' }, { name: 'A' }])
    expect(host.requests).toHaveLength(downloads + 1)
  })

  test('of an edited file, what can be read is kept', () => {
    const entry = { id: 'a', name: '\n', host: 'a.test', color: 'mauve', createdAt: 5, hidden: 'yes', version: -1 }
    expect(device([null, { ...entry, id: 'x'.repeat(101) }, entry]).calendars.list()).toEqual([
      { id: 'a', name: 'a.test', host: 'a.test', color: 'blue', createdAt: 5, addressChangedAt: 5, hidden: false }
    ])
  })
})

describe('with the account', () => {
  async function signedIn() {
    const made = device()
    await made.signIn()
    return made
  }

  test('additions, changes and removals reach the other device, page by page; a change made here wins', async () => {
    service.sync.pageSize = 1
    const [desk, laptop] = [await signedIn(), await signedIn()]
    const [a, b] = [await desk.add('A'), await desk.add('B')]
    await desk.sync()
    expect(await laptop.sync()).toMatchObject({ state: 'synced' })
    expect([laptop.names(), laptop.events.at(-1)?.calendarsChanged]).toEqual([['A', 'B'], true])

    await desk.calendars.update({ id: a, name: 'From the desk' })
    await laptop.calendars.update({ id: a, url: feed('Moved'), hidden: true })
    desk.calendars.unsubscribe(b)
    for (const each of [desk, laptop, desk]) await each.sync()
    for (const each of [desk, laptop]) {
      expect(each.calendars.list()).toMatchObject([{ name: 'Moved', hidden: true }])
      expect([await each.calendars.fetch(a), each.secrets.get(`calendar-url:${b}`)]).toMatchObject([
        { name: 'Moved' },
        null
      ])
    }
    const asked = service.requests.length
    await desk.sync()
    expect(service.requests.slice(asked).map(({ route }) => route)).toEqual(['GET /v1/sync/calendars'])
  })

  test.each(['heard', 'lost'])(
    'two devices that push one address at the same moment share one calendar, the first answer %s',
    async (answer) => {
      const devices = [await signedIn(), await signedIn()]
      const added = await Promise.all(devices.map(async (each) => ({ ...each, id: await each.add('A') })))
      const [lower, higher] = added.sort((a, b) => (a.id < b.id ? -1 : 1)) as [(typeof added)[0], (typeof added)[0]]
      duringNext('GET', () => {
        if (answer === 'lost') duringNext('POST', () => refusal(504))
        return lower.sync()
      })
      for (const each of [higher, lower, higher, lower]) await each.sync()
      expect([lower.calendars.list(), higher.calendars.list(), onAccount()]).toMatchObject([
        [{ id: lower.id }],
        [{ id: lower.id }],
        [{ key: lower.id }]
      ])
    }
  )

  test('what the user does during a push goes out with the next', async () => {
    const { calendars, add, sync } = await signedIn()
    const [a, b] = [await add('A'), await add('B')]
    duringNext('POST', () => {
      calendars.unsubscribe(a)
      return calendars.update({ id: b, name: 'Later' })
    })
    await sync()
    await sync()
    expect(onAccount()).toMatchObject([{ data: { name: 'Later' } }])
  })

  test('a calendar removed after a push whose answer got lost does not come back', async () => {
    const { calendars, add, sync, names } = await signedIn()
    const id = await add('A')
    duringNext('POST', () => refusal(504))
    expect(await sync()).toEqual({ state: 'error', error: 'failed' })
    calendars.unsubscribe(id)
    await sync()
    expect([names(), onAccount()]).toEqual([[], []])
  })

  test('signing out during a pull ends the run without writing', async () => {
    service.sync.write(EMAIL, 'calendars', { key: 'a', data: { url: feed('A') } })
    const { ai, sync, names, events } = await signedIn()
    duringNext('GET', () => ai.forget())
    expect([await sync(), names()]).toEqual([{ state: 'signed-out' }, []])
    expect(events.map(({ status }) => status.state)).not.toContain('error')
  })

  test('another account, and one that has started over, get all calendars', async () => {
    const { add, sync, signIn } = await signedIn()
    await add('A')
    await sync()
    await sync()
    service.sync.reset()
    await sync()
    await signIn('other@example.com')
    await sync()
    expect([onAccount(), onAccount('other@example.com')]).toMatchObject([[{ version: 1 }], [{ version: 1 }]])
  })

  test('an item is held to the rule for addresses', async () => {
    service.sync.write(EMAIL, 'calendars', { key: 'a', data: { url: 'file:///etc/passwd' } })
    service.sync.write(EMAIL, 'calendars', { key: 'b', data: { url: 'webcal://B.test/x', color: 'mauve', name: 7 } })
    const { calendars, sync } = await signedIn()
    await sync()
    expect(calendars.list()).toMatchObject([{ id: 'b', name: 'b.test', color: 'blue' }])
  })

  test.each([
    [404, { state: 'unavailable' }, HOUR_MS],
    [429, { state: 'error', error: 'rate', syncedAt: expect.any(Number) }, 60_000],
    [409, { state: 'error', error: 'limit', syncedAt: expect.any(Number) }, 0]
  ])('a %i gives %j and a pause of %i ms', async (status, expected, pause) => {
    const { sync, clock } = await signedIn()
    await sync()
    duringNext('GET', () => refusal(status))
    expect(await sync()).toEqual(expected)
    if (pause > 0) {
      clock.now += pause - 100
      expect(await sync()).toEqual(expected)
      clock.now += 100
    }
    expect(await sync()).toMatchObject({ state: 'synced' })
  })

  test('a window that gets the focus starts a sync at most once a minute', async () => {
    const { calendars, clock } = await signedIn()
    const run = vi.spyOn(calendars.sync, 'run').mockResolvedValue({ state: 'synced', syncedAt: 0 })
    calendars.sync.start()
    const runsAfter = (ms: number) => {
      clock.now += ms
      calendars.sync.windowFocused()
      return run.mock.calls.length
    }
    expect([30_000, 31_000, 30_000, 31_000].map(runsAfter)).toEqual([1, 2, 2, 3])
  })

  test('a session that the service refuses is ended', async () => {
    const { ai, sync } = await signedIn()
    service.sessions.clear()
    expect([await sync(), ai.currentSession()]).toEqual([{ state: 'signed-out' }, null])
  })
})
