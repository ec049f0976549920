/** A reply or a failure, so that the page gets the handler's exact error message. */
export type RequestOutcome = { ok: true; reply: unknown } | { ok: false; message: string };
