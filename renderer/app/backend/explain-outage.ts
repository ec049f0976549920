import { translate } from '#renderer/i18n/translate.ts';

/**
 * When a table or a procedure gets no answer, the client library makes an error without a code out of the browser's
 * English text, which screens would show. This gives it the same error with a sentence for the user.
 */
export function explain_outage(send: typeof fetch): typeof fetch {
  return (input, init) =>
    send(input, init).catch((failure: unknown) => {
      if (!(failure instanceof TypeError) || !String(input).includes('/rest/v1/')) throw failure;
      return Response.json({ code: '', message: translate('app.invoke_errors.unreachable') }, { status: 503 });
    });
}
