import {
  type CapabilityErrorInfo,
  capability_error_message,
  is_retryable,
} from '#renderer/app/errors/capability-error.ts';
import { is_technical_message } from '#renderer/app/errors/error-codes.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';

/** What a failed row of an import shows. A failure of the server is never shown in its technical words. */
export function import_row_error_text(error: CapabilityErrorInfo): {
  text: string | MessageDescriptor;
  retryable: boolean;
} {
  const retryable = is_retryable(error);
  const is_unexplained =
    error.message_key === 'app.invoke_errors.server_failed' ||
    (!error.message_key && !error.message_ref && is_technical_message(error.message));
  if (error.code !== 'internal_error' || !is_unexplained) return { text: capability_error_message(error), retryable };
  const key = retryable
    ? 'documentation.lot_import_table.server_create_failed_reason'
    : 'app.invoke_errors.server_refused';
  return { text: describe_message(key), retryable };
}
