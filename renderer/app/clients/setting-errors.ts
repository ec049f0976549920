import { describe_message } from '#renderer/i18n/translate.ts';
import {
  type CapabilityErrorInfo,
  capability_error_from_message,
  fault_of_request,
  make_capability_error,
  type UntrustedEdgeError,
} from '../errors/capability-error.ts';
import { canonical_error_code } from '../errors/error-codes.ts';

export const NO_RIGHT_CODE = '42501';
/** Any other code of a procedure is a failure. */
const REFUSALS = new Map([
  [NO_RIGHT_CODE, 'no_tenant'],
  // By a rule: a store that still holds files, for one, is not deleted.
  ['22023', 'invalid_input'],
]);

type DatabaseError = { code?: string; message?: string; details?: string | null };

/** The database lacks a table or a column that this version reads. */
export function is_missing_setting_error(code: string): boolean {
  return ['42P01', 'PGRST205', 'PGRST204'].includes(code);
}

/** Why a table could not be read, or a procedure was refused. */
export function database_call_error({ code, message, details }: DatabaseError): CapabilityErrorInfo {
  const is_denied = code === NO_RIGHT_CODE;
  const canonical = REFUSALS.get(code ?? '') ?? 'internal_error';
  // Without a code, the message comes from the browser or from another server.
  if (code && message) {
    const error = capability_error_from_message(canonical, message);
    return details ? Object.assign(error, { details }) : error;
  }
  return make_capability_error(
    canonical,
    describe_message(is_denied ? 'app.errors.admin_only' : 'app.errors.database_access'),
  );
}

/** Keeps the original message; the settings pages decide how to show a technical one. */
export function setting_refusal({ code, message, details }: UntrustedEdgeError): CapabilityErrorInfo {
  const text = fault_of_request(details) ?? (typeof message === 'string' ? message : '');
  return { code: canonical_error_code(code), message: text, details };
}
