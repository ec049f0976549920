import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client';
import type { SupabaseClient } from '@supabase/supabase-js';

export type TestAssistant = Awaited<ReturnType<typeof connect_assistant>>;

/** The official MCP client as an external assistant. `negotiates` lets it take the newest version of the protocol. */
export async function connect_assistant(address: string, authorization: string, { negotiates = false } = {}) {
  const client = new Client(
    { name: 'essai', version: '1.0.0' },
    negotiates ? { versionNegotiation: { mode: 'auto' } } : {},
  );
  await client.connect(
    new StreamableHTTPClientTransport(new URL(address), { requestInit: { headers: { authorization } } }),
  );

  /** The tool's response as JSON; a refusal is `{ error }`. */
  async function attempt(name: string, request: object = {}) {
    const { content, isError } = await client.callTool({ name, arguments: { ...request } });
    const [first] = content;
    const value = JSON.parse(first?.type === 'text' ? first.text : '');
    if (Boolean(isError) !== Boolean(value?.error)) throw new Error(`${name}: isError contradicts the content`);
    return value;
  }
  /** Throws on a refusal. */
  async function call(name: string, request: object = {}) {
    const value = await attempt(name, request);
    if (value?.error) throw new Error(`${name}: ${JSON.stringify(value.error)}`);
    return value;
  }
  const tool_names = async () => (await client.listTools()).tools.map(({ name }) => name);
  return { client, attempt, call, tool_names };
}

/** A new credential of the signed-in member, with the value of its `Authorization` header. */
export async function issue_credential(member: SupabaseClient, label = '') {
  const { data, error } = await member.rpc('issue_mcp_user_credential', { p_label: label, p_eu_declared: false });
  if (error) throw error;
  const { identifiant, secret }: { identifiant: string; secret: string } = data[0];
  return { identifiant, secret, authorization: `Bearer ${identifiant}.${secret}` };
}
