import { ClassementError } from '#renderer/app/clients/classification.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

/** The message of a failed read or write. That of a `ClassementError` begins with a code, which is left out. */
export function failure_text(error: Error, t: Translate): string {
  if (!(error instanceof ClassementError)) return error.message;
  return error.code === 'network_error' ? t('app.invoke_errors.unreachable') : error.sentence;
}
