import { refuse } from './refusals.ts';

/** A file of 25 MB, written as text. */
const BODY_MAX_BYTES = 36_000_000;

/** The JSON of a request; an empty body counts as an empty object. */
export async function read_json(request: Request): Promise<unknown> {
  const text = await read_text(request);
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    throw refuse('invalid_json', 'Le corps de la demande n’est pas du JSON.');
  }
}

async function read_text(request: Request): Promise<string> {
  const announced = request.headers.get('content-length');
  if (announced !== null) {
    if (Number(announced) > BODY_MAX_BYTES) throw too_large();
    return request.text();
  }
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of request.body ?? []) {
    size += chunk.byteLength;
    if (size > BODY_MAX_BYTES) throw too_large();
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}

const too_large = () => refuse('payload_too_large', 'Le contenu envoyé dépasse 36 Mo.');
