import { parseApiUrl } from '../../shared/api-url.ts'
import { logAiError } from './errors.ts'

// A setting of the build, and none by default: whoever owns the address gets the users' sessions.
declare const __SERVICE_URL__: string | undefined
const BUILT_IN_URL = typeof __SERVICE_URL__ === 'string' ? __SERVICE_URL__ : ''

const DEV_SERVICE_URL = 'http://127.0.0.1:8000'

/** The base address of the maker's service. Null turns it off; own keys work all the same. */
export function resolveServiceUrl(
  env: NodeJS.ProcessEnv,
  { packaged, builtIn = BUILT_IN_URL }: { readonly packaged: boolean; readonly builtIn?: string }
): string | null {
  const configured = env.PELLIWICK_API_URL?.trim() || builtIn.trim()
  // Also when run from its sources: new users would be greeted with a sign-in that can only fail.
  if (configured === '') return null
  const fallback = packaged ? null : DEV_SERVICE_URL
  const url = parseApiUrl(configured)
  if (url !== null) return url
  const outcome = fallback === null ? 'AI is off' : `using ${fallback}`
  logAiError('service url', `PELLIWICK_API_URL must be an https URL (or http on localhost); ${outcome}`)
  return fallback
}
