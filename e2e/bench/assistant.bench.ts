/*
 * Compares the time of the same operation called as a tool through `/mcp` and called directly as a
 * function. Both sides use one back end and one member, so the difference comes from the route and
 * its way of signing in: the tool takes an issued credential, the function the member's session.
 * `post` sends both and throws on a failure, which ends the measurement.
 */
import { open_firm } from '../firms.ts';
import { issue_credential } from '../peers/assistant.ts';
import type { Bench } from './bench.ts';
import { type Comparison, median_time, type Subject } from './measure.ts';

const CALLS = 40;
const CASES = [
  ['alerts/list', 'jur_zelu_alerts_list', {}],
  ['entites/natures', 'ent_zelu_natures', {}],
  ['notebook/create-value-list', 'notebook_zelu_create_value_list', { label: 'Juridictions', preview: true }],
] as const;

/** What `/mcp` adds to an operation: the same HTTP client sends both requests. */
export async function subjects(bench: Bench): Promise<Subject[]> {
  const backend = await bench.start_back_end();
  const member = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  const session = `Bearer ${(await member.auth.getSession()).data.session?.access_token}`;
  const credential = await issue_credential(member);

  // The headers are the same on both sides apart from the authorization, so they don't favour
  // either.
  async function post(path: string, authorization: string, request: object) {
    const headers = {
      authorization,
      'content-type': 'application/json',
      accept: 'application/json, text/event-stream',
    };
    const response = await fetch(`${backend.origin}/${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(request),
    });
    // Reads the whole body, so the time covers the full answer and not just its headers.
    const text = await response.text();
    // A failed tool call can arrive with status 200 and the error in its body. Without the search
    // in the text, a quick failure would count as a fast call.
    if (!response.ok || /"isError":true|"error":/.test(text)) throw new Error(`${path}: ${text}`);
  }

  return CASES.map(([path, name, request]): Comparison => {
    // Built once, outside the timed calls. The tool gets as `arguments` the same object that the
    // function gets as its body.
    const message = { jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name, arguments: request } };
    return {
      name: `${path} (at most twice as long)`,
      unit: 'ms',
      sides: [
        { name: 'tool', measure: () => median_time(CALLS, () => post('mcp', credential.authorization, message)) },
        { name: 'function', measure: () => median_time(CALLS, () => post(`functions/v1/${path}`, session, request)) },
      ],
    };
  });
}
