/** How an answer travels, so that the page sees a failure with exactly the message of its handler. */
export type RequestOutcome = { ok: true; reply: unknown } | { ok: false; message: string };
