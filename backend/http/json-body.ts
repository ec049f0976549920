import type { Http2Bindings, HttpBindings } from '@hono/node-server';
import { limit_each } from '#contract/kit/in-turn.ts';
import { structure_fault } from './json-structure.ts';
import { refuse } from './refusals.ts';

/** The largest body of an operation that declares no `body_max_bytes` of its own. */
export const BODY_MAX_BYTES = 2_000_000;
/** For operations that receive a file: 25 MB in base64, and the fields around it. */
export const DEPOSIT_MAX_BYTES = 36_000_000;

/** A large body is in memory several times until its file is stored. What a member sends beyond these waits, unread. */
const LARGE_BODIES_OF_MEMBER = 3;
const in_turn = limit_each(LARGE_BODIES_OF_MEMBER);

/** Serves a request whose body `work` reads. Large ones take turns, at whatever address the member sends them. */
export function serve_body<T>(request: Request, user_id: string, work: () => Promise<T>): Promise<T> {
  const is_small = Number(request.headers.get('content-length') ?? Infinity) <= BODY_MAX_BYTES;
  return is_small ? work() : in_turn(user_id, work);
}

/** Reads the JSON of a request. An empty body counts as an empty object. */
export async function read_json(request: Request, max_bytes = BODY_MAX_BYTES): Promise<unknown> {
  const text = await read_text(request, max_bytes);
  if (text === '') return {};
  check_structure(text);
  try {
    return JSON.parse(text);
  } catch {
    throw not_json();
  }
}

type Received = (HttpBindings | Http2Bindings)['incoming'];
const received = new WeakMap<Request, Received>();

/** What the server receives is read directly: a body of the request's own, a stream upon it, takes a quarter more work. */
export function remember_received(request: Request, incoming: Received): void {
  received.set(request, incoming);
}

export const caller_is_gone = (request: Request) => received.get(request)?.socket.destroyed ?? false;

async function read_text(request: Request, max_bytes: number): Promise<string> {
  const announced = request.headers.get('content-length');
  if (Number(announced) > max_bytes) throw too_large(max_bytes);
  // Whoever announces no length may send for ever, and is told to stop only through the request.
  const body = announced === null ? undefined : received.get(request);
  // A body that breaks off is the caller's failure, not ours.
  const text = await read_chunks(body ?? request.body ?? [], max_bytes).catch(() => {
    throw not_json();
  });
  if (text === undefined) throw too_large(max_bytes);
  return text;
}

/** Returns undefined as soon as the body passes the limit. */
async function read_chunks(body: AsyncIterable<Uint8Array> | [], max_bytes: number): Promise<string | undefined> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body) {
    size += chunk.byteLength;
    if (size > max_bytes) return undefined;
    chunks.push(chunk);
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}

/** Refuses JSON that is nested too deeply or holds too many values, without parsing it. */
function check_structure(text: string): void {
  const fault = structure_fault(text);
  if (fault === 'unbalanced') throw not_json();
  if (fault === 'too_deep') throw refuse('invalid_input', 'Le contenu envoyé est imbriqué trop profondément.');
  if (fault === 'too_many') throw refuse('payload_too_large', 'Le contenu envoyé compte trop de valeurs.');
}

const not_json = () => refuse('invalid_json', 'Le corps de la demande n’est pas du JSON.');

export function too_large(max_bytes: number) {
  const limit = max_bytes < 1_000_000 ? `${max_bytes / 1000} ko` : `${max_bytes / 1_000_000} Mo`;
  return refuse('payload_too_large', `Le contenu envoyé dépasse ${limit}.`);
}
