import { ClassementError } from '#renderer/app/clients/classification.ts';
import { is_failed_call } from '#renderer/app/clients/function-calls.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

/** The message of a failed read or write, without the English texts of the browser and the client library. */
export function failure_text(error: Error, t: Translate): string {
  if (error instanceof ClassementError) {
    return error.code === 'network_error' ? t('app.session.unreachable_title') : error.sentence;
  }
  const { message } = error;
  if (/Failed to (fetch|send a request)/.test(message)) return t('app.session.unreachable_title');
  return is_failed_call(error) ? t('app.invoke_errors.server_failed') : message;
}
