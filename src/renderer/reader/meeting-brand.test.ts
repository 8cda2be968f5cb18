import { expect, test } from 'vitest'
import { meetingBrand } from './meeting-brand.ts'

test.each([
  ['https://meet.google.com/abc', 'Join with Google Meet'],
  ['https://us02web.zoom.us/j/1', 'Join Zoom meeting'],
  ['https://ZOOM.us/j/1', 'Join Zoom meeting'],
  ['https://evilzoom.us/j/1', 'Join meeting'],
  ['https://teams.microsoft.com/l/1', 'Join Teams meeting'],
  ['https://x.teams.microsoft.com/l/1', 'Join meeting'],
  ['no address', 'Join meeting'],
  [undefined, 'Join meeting']
])('%s', (address, join) => {
  expect(meetingBrand(address).join).toBe(join)
})
