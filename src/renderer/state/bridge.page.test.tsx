import { expect, test } from 'vitest'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { getBridge, provideDemoBridge } from './bridge.ts'

test('a plain browser gets the demo back end, the same one each time', () => {
  provideDemoBridge(createDemoBridge)
  const bridge = getBridge()
  expect(bridge.platform).toBe('web-demo')
  expect(bridge.system.desktop).toBeUndefined()
  expect(getBridge()).toBe(bridge)
})
