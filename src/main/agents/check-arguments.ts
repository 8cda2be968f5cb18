import { z } from 'zod'
import type { AgentTool } from '../../bridge/agents.ts'
import { MAX_AGENT_SEARCH_LIMIT } from '../../shared/agents.ts'
import {
  flagArgument,
  invalidArguments,
  MAX_DAY_CHARS,
  MAX_SEARCH_TEXT_CHARS,
  textArgument
} from '../../shared/tool-arguments.ts'
import type { Schema } from '../../shared/validation.ts'
import type { JsonObject } from './json-rpc.ts'

const MAX_ACCOUNT_CHARS = 320
const MAX_ID_CHARS = 1000

/** The page knows the user's time zone, and reads the day. */
const day = z.string().max(MAX_DAY_CHARS)

const ARGUMENTS: Readonly<Record<AgentTool, Schema<JsonObject>>> = {
  list_accounts: z.object({}),
  search_mail: z
    .object({
      query: textArgument(MAX_SEARCH_TEXT_CHARS),
      from: textArgument(MAX_SEARCH_TEXT_CHARS),
      account: textArgument(MAX_ACCOUNT_CHARS),
      after: day,
      before: day,
      unread: flagArgument,
      starred: flagArgument,
      has_attachment: flagArgument,
      limit: z.coerce.number().int().min(1).max(MAX_AGENT_SEARCH_LIMIT)
    })
    .partial(),
  read_mail: z.object({ id: z.string().trim().min(1).max(MAX_ID_CHARS) }),
  list_todos: z.object({ include_done: flagArgument.optional() })
}

type Checked = { readonly ok: true; readonly args: JsonObject } | { readonly ok: false; readonly error: string }

/** Models write null for what they mean to leave out. */
export function checkAgentArguments(tool: AgentTool, args: JsonObject): Checked {
  const given = Object.entries(args).filter(([, value]) => value !== null && value !== undefined)
  const result = ARGUMENTS[tool].safeParse(Object.fromEntries(given))
  return result.success ? { ok: true, args: result.data } : { ok: false, error: invalidArguments(tool, result.error) }
}
