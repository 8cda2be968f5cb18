import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { connectAgent } from '../e2e/connect-agent.ts'
import { type Launched, waitFor } from '../e2e/desktop.ts'
import { compare } from './compare.ts'
import { longestTask } from './measure.ts'

/** Each is in a seventh of the mail or more. */
const QUERIES = ['concert', 'budget meeting', 'Rechnung', 'Ann']

/** As many searches as agents may ask for at once, with the protocol's own client. */
export async function benchAgents(program: Launched): Promise<void> {
  const client = await connect(program)
  const search = async (query: string) => {
    const { content, isError } = await client.callTool({ name: 'search_mail', arguments: { query } })
    const text = (content as { text: string }[])[0]?.text ?? ''
    if (isError || JSON.parse(text).total === 0) throw new Error(text)
  }
  const searchAtOnce = async () => {
    const started = performance.now()
    await Promise.all(QUERIES.map(search))
    return (performance.now() - started) / 1000
  }

  try {
    // Later searches find the secrets of each mail already known.
    const time = { unit: 's', bar: 5, program: searchAtOnce } as const
    await compare({ ...time, what: 'Four agent searches at once, the first time', rounds: 1 })
    await compare({ ...time, what: 'Four agent searches at once', rounds: 3 })
    await compare({
      what: 'Longest task while four agents search',
      unit: 'ms',
      bar: 50,
      rounds: 3,
      program: () => longestTask(program.page, searchAtOnce)
    })
  } finally {
    await client.close()
  }
}

async function connect({ page, desktop }: Launched): Promise<Client> {
  await page.evaluate(async () => {
    await pelliwick?.agents.setEnabled(true)
    await pelliwick?.agents.copyConnection('cursor')
  })
  return connectAgent(JSON.parse(await waitFor('the setup', () => desktop.copied.at(-1))).mcpServers.pelliwick)
}
