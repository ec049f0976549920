import { ConverseStreamEvent } from '#contract/documents/conversation.ts';

const BLOCK_END = '\n\n';
const DATA_FIELD = 'data:';

/** The events of an answer as they arrive. A broken connection ends them; leaving the loop closes the connection. */
export async function* read_converse_events(body: ReadableStream<Uint8Array>): AsyncGenerator<ConverseStreamEvent> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  const next_piece = async () => (await reader.read().catch(() => undefined))?.value;
  let buffer = '';
  try {
    for (let piece = await next_piece(); piece; piece = await next_piece()) {
      const blocks = (buffer + decoder.decode(piece, { stream: true })).split(BLOCK_END);
      buffer = blocks.pop() ?? '';
      yield* blocks.flatMap(parse_block);
    }
    // The last event need not be followed by a blank line.
    yield* parse_block(buffer);
  } finally {
    reader.cancel().catch(() => undefined);
    reader.releaseLock();
  }
}

/** Only the first data line counts. A block without a valid event is skipped. */
function parse_block(block: string): ConverseStreamEvent[] {
  const data = block.split('\n').find((line) => line.startsWith(DATA_FIELD));
  try {
    return data ? [ConverseStreamEvent.parse(JSON.parse(data.slice(DATA_FIELD.length)))] : [];
  } catch {
    return [];
  }
}
