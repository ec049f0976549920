import { ClassementError } from '#renderer/app/clients/classification.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

/** The message of a failed read or write. */
export function failure_text(error: Error, t: Translate): string {
  const has_no_answer = error instanceof ClassementError && error.code === 'network_error';
  return has_no_answer ? t('app.invoke_errors.unreachable') : error.message;
}
