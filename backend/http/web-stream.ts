import type { Readable } from 'node:stream';

/** Wraps a Node stream as a response body; cancelling the body destroys the stream. */
export function web_stream(readable: Readable): ReadableStream<Uint8Array<ArrayBuffer>> {
  const chunks = readable[Symbol.asyncIterator]();
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await chunks.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
    cancel() {
      // Ending the iterator instead would wait for the next chunk, which may never come.
      readable.destroy();
    },
  });
}
