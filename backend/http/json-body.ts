import { limit_each } from '#contract/kit/in-turn.ts';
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

// Parsing costs time and memory for each value, and code that walks a value recursively overflows the stack.
const DEPTH_MAX = 64;
const VALUES_MAX = 200_000;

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

async function read_text(request: Request, max_bytes: number): Promise<string> {
  const announced = request.headers.get('content-length');
  if (Number(announced) > max_bytes) throw too_large(max_bytes);
  // A body that breaks off is the caller's failure, not ours.
  const text = await (announced === null ? read_chunks(request, max_bytes) : request.text()).catch(() => {
    throw not_json();
  });
  if (text === undefined) throw too_large(max_bytes);
  return text;
}

/** Reads a body of unknown length. Returns undefined as soon as it passes the limit. */
async function read_chunks(request: Request, max_bytes: number): Promise<string | undefined> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of request.body ?? []) {
    size += chunk.byteLength;
    if (size > max_bytes) return undefined;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}

/** Refuses JSON that is nested too deeply or holds too many values, without parsing it. */
function check_structure(text: string): void {
  let depth = 0;
  let values = 0;
  for (let index = 0; index < text.length; index += 1) {
    const sign = text[index];
    if (sign === '"') index = end_of_string(text, index);
    else if (sign === '[' || sign === '{') depth += 1;
    else if (sign === ']' || sign === '}') depth -= 1;
    if (sign === ',' || sign === '[' || sign === '{') values += 1;
    if (depth < 0) throw not_json();
    if (depth > DEPTH_MAX) throw refuse('invalid_input', 'Le contenu envoyé est imbriqué trop profondément.');
    if (values > VALUES_MAX) throw refuse('payload_too_large', 'Le contenu envoyé compte trop de valeurs.');
  }
}

/** The index of the quote that closes the string opened at `start`, or the end of the text. */
function end_of_string(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); end !== -1; end = text.indexOf('"', end + 1)) {
    let backslashes = 0;
    while (text[end - backslashes - 1] === '\\') backslashes += 1;
    if (backslashes % 2 === 0) return end;
  }
  return text.length;
}

const not_json = () => refuse('invalid_json', 'Le corps de la demande n’est pas du JSON.');

export function too_large(max_bytes: number) {
  const limit = max_bytes < 1_000_000 ? `${max_bytes / 1000} ko` : `${max_bytes / 1_000_000} Mo`;
  return refuse('payload_too_large', `Le contenu envoyé dépasse ${limit}.`);
}
