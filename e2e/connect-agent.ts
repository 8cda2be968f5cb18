import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'

/** The program's entry in the setup that it copies for an agent. */
export interface AgentSetup {
  readonly url: string
  readonly headers: Record<string, string>
}

/** Connects the protocol's own client, as "Test agent". */
export async function connectAgent({ url, headers }: AgentSetup): Promise<Client> {
  const client = new Client({ name: 'Test agent', version: '1.2' })
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } }) as never)
  return client
}
