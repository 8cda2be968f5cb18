import type { MenuItemConstructorOptions } from 'electron'
import { expect, test, vi } from 'vitest'
import { appMenuTemplate } from './app-menu.ts'

function menuOf(platform: NodeJS.Platform, packaged = true) {
  const send = vi.fn()
  const template = appMenuTemplate({
    platform,
    packaged,
    appName: 'Pelliwick',
    send,
    openWebsite: () => {}
  })
  const menus = template.map(({ submenu }) => (Array.isArray(submenu) ? submenu : []))
  return { template, menus, items: menus.flat(), send }
}

const byId = (items: readonly MenuItemConstructorOptions[], id: string) => items.find((item) => item.id === id)

test.each(['darwin', 'win32', 'linux'] as const)('on %s no key does two things', (platform) => {
  const { items } = menuOf(platform, false)
  const keys = items.flatMap(({ accelerator }) => accelerator || [])
  expect(keys).toHaveLength(new Set(keys).size)
  // These would bring Ctrl+R along, which is Reply.
  for (const role of ['reload', 'forceReload']) {
    expect(items.find((item) => item.role === role)?.accelerator).toBe('')
  }
})

test('the plus key makes everything larger without Shift', () => {
  const larger = menuOf('win32').items.filter(({ role }) => role === 'zoomIn')
  expect(larger.map(({ accelerator }) => accelerator)).toContain('CommandOrControl+=')
  expect(larger.filter(({ visible }) => visible !== false)).toHaveLength(1)
})

test('the page answers the keys of the View toggles, except on a Mac', () => {
  for (const id of ['toggle-sidebar', 'toggle-assistant']) {
    expect(byId(menuOf('linux').items, id)?.registerAccelerator).toBe(false)
    expect(byId(menuOf('darwin').items, id)?.registerAccelerator).not.toBe(false)
  }
})

test('each system finds Quit where it looks for it', () => {
  expect(menuOf('win32').menus[0]?.at(-1)).toEqual({ role: 'quit', label: 'E&xit' })
  expect(menuOf('linux').menus[0]?.at(-1)).toEqual({ role: 'quit', label: '&Quit' })
  expect(menuOf('darwin').menus[0]?.at(-1)).toEqual({ role: 'quit' })
  expect(menuOf('darwin').menus[1]?.at(-1)).toEqual({ role: 'close' })
})

test('an installed program has no developer items', () => {
  expect(menuOf('linux', true).items.some(({ role }) => role === 'toggleDevTools')).toBe(false)
})
