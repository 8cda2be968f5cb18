import { cutText } from '../../shared/text.ts'
import { db } from '../store/database.ts'
import { useLiveQuery } from '../store/use-live-query.ts'

const SIGNATURES_KEY = 'signatures'
export const MAX_SIGNATURE_CHARS = 2000

/** Signature texts by account id. */
export type Signatures = Readonly<Record<string, string>>

export async function loadSignatures(): Promise<Signatures> {
  const entry = await db.prefs.get(SIGNATURES_KEY)
  return readSignatures(entry?.value)
}

/** The signatures as they are now, or nothing before they have been read. */
export function useSignatures(): Signatures | undefined {
  return useLiveQuery('signatures', loadSignatures)
}

/** A blank text removes the signature. */
export function saveSignature(accountId: string, text: string): Promise<void> {
  const signature = cutText(text, MAX_SIGNATURE_CHARS)
  if (signature.trim() === '') return removeSignature(accountId)
  return changeSignatures((signatures) => ({ ...signatures, [accountId]: signature }))
}

export function removeSignature(accountId: string): Promise<void> {
  return changeSignatures(({ [accountId]: _, ...others }) => others)
}

/** Reads and writes in one step, so that no account's signature is lost to another's. */
function changeSignatures(change: (signatures: Signatures) => Signatures): Promise<void> {
  return db.transaction('rw', db.prefs, async () => {
    await db.prefs.put({ key: SIGNATURES_KEY, value: change(await loadSignatures()) })
  })
}

function readSignatures(value: unknown): Signatures {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {}
  return Object.fromEntries(
    Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
  )
}
