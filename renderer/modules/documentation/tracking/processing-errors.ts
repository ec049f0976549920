import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';

const FIXED_MESSAGES = new Map<string, TextKey>([
  ['auth_missing', 'documentation.processing_status.session_expired'],
  ['auth_malformed', 'documentation.processing_status.session_expired'],
  ['no_tenant', 'documentation.processing_status.no_workspace'],
  ['not_found', 'documentation.processing_status.not_found'],
  ['content_conflict', 'documentation.processing_status.content_conflict'],
  ['payload_too_large', 'documentation.processing_status.payload_too_large'],
  ['network_error', 'documentation.processing_status.network_error'],
]);

/** For the codes whose own message is shown when they have one. */
const FALLBACK_MESSAGES = new Map<string, TextKey>([
  ['provider_unavailable', 'documentation.processing_status.provider_unavailable'],
  ['provider_blocked', 'documentation.processing_status.provider_unavailable'],
  ['invalid_input', 'documentation.processing_status.invalid_input'],
]);

/** Why a new version could not be published. */
export function processing_error_message(error: CapabilityErrorInfo): string | MessageDescriptor {
  const fallback = FALLBACK_MESSAGES.get(error.code);
  if (!fallback) {
    return describe_message(FIXED_MESSAGES.get(error.code) ?? 'documentation.processing_status.failed_try_again');
  }
  if (error.message_ref) return error.message_ref;
  if (error.message_key) return describe_message(error.message_key);
  return error.message.trim() || describe_message(fallback);
}
