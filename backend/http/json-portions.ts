import { Readable } from 'node:stream';
import { setImmediate as next_turn } from 'node:timers/promises';
import { limit_each } from '#contract/kit/in-turn.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { web_stream } from './web-stream.ts';

/** Characters that are written at once. All but the very largest answers are shorter. */
const PORTION = 2 * 1024 * 1024;
/** The items of a list that are written together. Each of them may be long. */
const ITEMS_AT_ONCE = 16;
/** Then it is the others' turn. */
const TURN_MS = 10;

/** Long answers are written one after the other, so that few of them are in memory as values. */
const in_turn = limit_each(1);

/** A response's value as JSON. A long one is written in portions, between which others are served. */
export const json_body = (value: unknown) => text_body(json_pieces(value));

export async function text_body(pieces: Iterable<string>): Promise<string | ReadableStream<Uint8Array<ArrayBuffer>>> {
  const portions = portions_of(pieces);
  const first = portions.next().value ?? '';
  const second = portions.next().value;
  if (second === undefined) return first;
  const others = await in_turn('', () => write_in_turns(portions));
  return web_stream(Readable.from([Buffer.from(first), Buffer.from(second), ...others]));
}

async function write_in_turns(portions: Iterable<string>): Promise<Buffer[]> {
  const written: Buffer[] = [];
  let ends_at = 0;
  for (const portion of portions) {
    written.push(Buffer.from(portion));
    if (performance.now() < ends_at) continue;
    await next_turn();
    ends_at = performance.now() + TURN_MS;
  }
  return written;
}

/** The same text, cut between two characters. */
function* portions_of(pieces: Iterable<string>): Generator<string, undefined> {
  let text = '';
  for (const piece of pieces) {
    text += piece;
    while (text.length > PORTION) {
      const portion = cut_text(text, PORTION);
      yield portion;
      text = text.slice(portion.length);
    }
  }
  yield text;
}

/** What `JSON.stringify` returns, in pieces if the value is a long list or has one. */
export function* json_pieces(value: unknown): Generator<string, void> {
  if (is_long_list(value)) {
    for (let start = 0; start < value.length; start += ITEMS_AT_ONCE) {
      yield (start === 0 ? '[' : ',') + inner_json(value.slice(start, start + ITEMS_AT_ONCE));
    }
    yield ']';
  } else if (typeof value === 'object' && value !== null && Object.values(value).some(is_long_list)) {
    let before = '{';
    for (const [key, member] of Object.entries(value)) {
      if (member === undefined) continue;
      yield `${before}${JSON.stringify(key)}:`;
      yield* json_pieces(member);
      before = ',';
    }
    yield '}';
  } else yield JSON.stringify(value) ?? '';
}

const is_long_list = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > ITEMS_AT_ONCE;
const inner_json = (items: unknown[]) => JSON.stringify(items).slice(1, -1);
