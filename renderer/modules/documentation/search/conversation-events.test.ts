import { expect, test } from 'vitest';
import { read_converse_events } from './conversation-events.ts';

const TEXTS = ['Dé😀', 'lai'];
const delta = (text: string) => `data: ${JSON.stringify({ type: 'delta', text })}`;
const NOISE = ': ping\n\ndata: {oops\n\ndata: {"type":"other"}\n\nevent: x\n';
const FIRST = delta('Dé😀');
const BOTH = `${FIRST}\n${delta('a second data line')}\n\n${NOISE}${delta('lai')}`;
const bytes = (text: string) => new TextEncoder().encode(text);

async function texts_of(pieces: Uint8Array[], breaks = false): Promise<string[]> {
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      const piece = pieces.shift();
      if (piece) controller.enqueue(piece);
      else if (breaks) controller.error(new TypeError('reset'));
      else controller.close();
    },
  });
  const texts = [];
  for await (const event of read_converse_events(body)) texts.push(event.type === 'delta' ? event.text : event.type);
  return texts;
}

test('a stream split at any byte gives the same events, and one cut at any byte gives those that had arrived', async () => {
  const whole = bytes(BOTH);
  for (let cut = 1; cut <= whole.length; cut += 1) {
    expect(await texts_of([whole.slice(0, cut), whole.slice(cut)])).toEqual(TEXTS);
    const arrived = [FIRST, BOTH].filter((text) => bytes(text).length <= cut).length;
    expect(await texts_of([whole.slice(0, cut)], true)).toEqual(TEXTS.slice(0, arrived));
  }
});
