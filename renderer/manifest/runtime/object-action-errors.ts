/*
 * Turns whatever a failed action threw into a code and a message, then picks the sentence that the
 * user reads. A CapabilityError keeps its record untouched, while any other thrown value keeps its
 * code only if it is one of a few known ones. The second step decides from the code and from
 * message_ref whether the error's own words are shown or a general sentence.
 */
import {
  CapabilityError,
  type CapabilityErrorInfo,
  capability_error_text,
  make_capability_error,
} from '#renderer/app/errors/capability-error.ts';
import { describe_message, type TextKey, translate } from '#renderer/i18n/translate.ts';

/** Converts whatever an action threw into an error record. */
export function object_action_error(thrown: unknown): CapabilityErrorInfo {
  if (thrown instanceof CapabilityError) return thrown.capability_error;
  // A thrown string or null has no fields to read, so an empty object takes its place and
  // String(thrown) gives the message.
  const { code, message }: CarriedError = typeof thrown === 'object' && thrown !== null ? thrown : {};
  if (code === 'attribut_non_applicable') {
    return make_capability_error(code, describe_message('core.entity_actions.attribute_not_applicable'));
  }
  const text = typeof message === 'string' ? message : String(thrown);
  // A code outside KEPT_CODES, such as '23505', becomes 'internal_error', which is generic, so its
  // raw message is not shown to the user.
  return { code: is_kept_code(code) ? code : 'internal_error', message: text };
}

type CarriedError = { code?: unknown; message?: unknown };

const KEPT_CODES = ['not_found', 'no_tenant', 'auth_missing', 'network_error'];

function is_kept_code(code: unknown): code is string {
  return typeof code === 'string' && KEPT_CODES.includes(code);
}

/** Codes whose own message tells the user nothing about the action that failed. */
const GENERIC_CODES = ['internal_error', 'network_error', 'auth_missing', 'auth_malformed', 'no_tenant', 'not_found'];

const TEXT_KEYS = new Map<string, TextKey>([
  ['auth_missing', 'core.entity_actions.menu_forbidden'],
  ['no_tenant', 'core.entity_actions.menu_forbidden'],
  ['not_found', 'core.entity_actions.menu_not_found'],
  ['network_error', 'core.entity_actions.menu_network'],
]);

export function object_action_error_text(error: CapabilityErrorInfo): string {
  const speaks_for_itself = error.message_ref !== undefined || !GENERIC_CODES.includes(error.code);
  const own_text = speaks_for_itself ? capability_error_text(error).trim() : '';
  // Uses || rather than ?? so that a text which is empty after trimming also falls back to a
  // translated sentence.
  return own_text || translate(TEXT_KEYS.get(error.code) ?? 'core.entity_actions.menu_failed');
}
