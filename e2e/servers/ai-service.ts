import type { AiPlan } from '../../src/bridge/ai-account.ts'
import { type AccountSync, serveAccountSync } from './account-sync.ts'
import { type ApiHandler, type ApiRequest, type JsonApi, startJsonApi } from './json-api.ts'
import { Model, refusal } from './model.ts'

/** Tests change it as the service's operator would. */
export interface ServiceUser {
  readonly email: string
  /** Null for an account that was made without one. */
  password: string | null
  plan: AiPlan
  google: boolean
  disabled: boolean
  quota: { limit: number; used: number; resets_at: string; allowance?: number; credits?: number }
}

export interface AiServiceServer extends JsonApi {
  /** What `launch` needs for the program to use this service. */
  readonly env: { readonly PELLIWICK_API_URL: string }
  readonly model: Model
  readonly sync: AccountSync
  readonly users: Map<string, ServiceUser>
  /** By token; deleting one ends it. */
  readonly sessions: Map<string, ServiceUser>
  addUser(email: string, details?: Partial<ServiceUser>): ServiceUser
  /** Opens a session, and gives the answer of every way to sign in. */
  openSession(user: ServiceUser): { readonly token: string; readonly user: object }
  /** Makes a handler that is only reached with a good session. */
  signedIn(handler: (user: ServiceUser, request: ApiRequest) => Response | Promise<Response>): ApiHandler
}

export const SERVICE_PASSWORD = 'a service password'

/** The maker's service: sessions, the account and chat completions. Other files add their routes to it. */
export async function startAiService(): Promise<AiServiceServer> {
  const api = await startJsonApi()
  const users = new Map<string, ServiceUser>()
  const sessions = new Map<string, ServiceUser>()
  const signedIn: AiServiceServer['signedIn'] = (handler) => (request) => {
    const user = sessions.get(request.token)
    if (!user) return refusal(401, { code: 'unauthorized', message: `Unknown session ${request.token}` })
    return user.disabled ? refusal(403, { code: 'account_disabled' }) : handler(user, request)
  }
  const service: AiServiceServer = {
    ...api,
    env: { PELLIWICK_API_URL: api.url },
    model: new Model(),
    sync: serveAccountSync(api.route, signedIn),
    users,
    sessions,
    addUser(email, details) {
      const quota = { limit: 1_000_000, used: 0, resets_at: new Date(Date.now() + 30 * 86_400_000).toISOString() }
      const user: ServiceUser = {
        email,
        password: SERVICE_PASSWORD,
        plan: 'free',
        google: false,
        disabled: false,
        quota,
        ...details
      }
      users.set(email, user)
      return user
    },
    openSession(user) {
      const token = `session-${crypto.randomUUID()}`
      sessions.set(token, user)
      return { token, user: describeUser(user) }
    },
    signedIn
  }
  addRoutes(service)
  return service
}

function addRoutes({ route, signedIn, users, sessions, openSession, model }: AiServiceServer): void {
  route('POST /v1/auth/login', ({ body }) => {
    const user = users.get(String(body.email))
    if (!user || user.password !== body.password) return refusal(401, { code: 'invalid_credentials' })
    return user.disabled ? refusal(403, { code: 'account_disabled' }) : Response.json(openSession(user))
  })
  route('POST /v1/auth/logout', ({ token }) => {
    sessions.delete(token)
    return new Response(null, { status: 204 })
  })
  route(
    'GET /v1/me',
    signedIn((user) => Response.json({ user: describeUser(user), quota: user.quota }))
  )
  route(
    'POST /v1/chat/completions',
    signedIn(({ quota }, { body, signal }) =>
      quota.used < quota.limit
        ? model.serve(body, signal)
        : refusal(402, { code: 'quota_exceeded', message: 'No tokens are left.' })
    )
  )
}

function describeUser({ email, plan, password, google }: ServiceUser): object {
  return { email, plan, has_password: password !== null, google }
}
