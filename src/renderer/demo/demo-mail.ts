/*
 * Serves the mail bridge from seeds that are built once, when the bridge is created, and so keep
 * their dates. Sync is the one path that hands out messages, filtered by account and folder, and a
 * shared set remembers which folders were asked for. Fetching older mail reports the end, opening
 * an attachment fails, and calls such as flagging or moving resolve without changing anything
 * here.
 */
import type { Bridge } from '../../bridge/bridge.ts'
import { DEMO_FOLDERS, DEMO_HOST } from './people.ts'
import { buildSeedMessages } from './seed-mail.ts'

const INLINE_IMAGE = new TextEncoder().encode(
  '<svg xmlns="http://www.w3.org/2000/svg" width="120" height="40"><rect width="120" height="40" rx="8" fill="#1f8bf0"/></svg>'
)

/**
 * The demo's mail server. A folder's mail arrives once, with a first sync that has no checkpoint: after a
 * reload the page still holds it, and nothing may come twice.
 */
export function createDemoMail(seedTime: number): Bridge['mail'] {
  const seeds = buildSeedMessages(seedTime)
  const delivered = new Set<string>()

  return {
    listFolders: async () => [...DEMO_FOLDERS],
    async sync({ accountId, folder, sinceUid = 0 }) {
      const key = `${accountId}:${folder}`
      // A UID above 0 means the page already has mail of this folder, so nothing is sent, and the
      // folder still counts as delivered for later calls.
      const first = !delivered.has(key) && sinceUid === 0
      delivered.add(key)
      const messages = first ? seeds.filter((seed) => seed.accountId === accountId && seed.folder === folder) : []
      // With no messages the highest UID stays at sinceUid, so the checkpoint doesn't move back; a
      // first inbox sync of demo-gmail gives 107.
      return {
        accountId,
        folder,
        uidValidity: 1,
        highestUid: Math.max(sinceUid, ...messages.map(({ uid }) => uid)),
        reset: false,
        messages,
        flagUpdates: [],
        vanishedUids: []
      }
    },
    fetchOlder: async ({ accountId, folder, beforeUid }) => ({
      accountId,
      folder,
      uidValidity: 1,
      messages: [],
      oldestUid: beforeUid,
      exhausted: true,
      reset: false
    }),
    async openAttachment() {
      throw new Error('Attachments open in the Pelliwick desktop app. This browser preview uses demo mail.')
    },
    fetchInlineContent: async ({ cids }) => ({
      images: cids.map((cid) => ({ cid, contentType: 'image/svg+xml', data: INLINE_IMAGE }))
    }),
    cancelInlineContent: async () => {},
    setFlags: async () => {},
    markAnswered: async () => {},
    move: async () => {},
    send: async ({ to }) => ({
      messageId: `<demo-${Date.now()}@${DEMO_HOST}>`,
      accepted: to.map(({ email }) => email),
      rejected: []
    }),
    noteSending: async () => {},
    respondToInvite: async () => {},
    onSentCopyRefused: () => () => {}
  }
}
