import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { CLASSIFICATION_TYPE_LABEL_KEYS } from '#renderer/manifest/types/classification-kinds.ts';
import { read_invoke_error_body } from '../errors/invoke-errors.ts';

/** The back end doesn't know a procedure, a function or a column that this version asks for. */
export const SCHEMA_MISSING_CODES: readonly string[] = ['PGRST202', '42883', 'PGRST204', '42703'];

export type CapErrorCode = 'no_tenant' | 'forbidden' | 'invalid_input' | 'internal_error';

/** Why a cap could not be read or set; its message is shown as it is. */
class VocabularyCapError extends Error {
  readonly code: CapErrorCode;
  constructor(code: CapErrorCode, message: string) {
    super(message);
    this.name = 'VocabularyCapError';
    this.code = code;
  }
}

export type CapFailure = { code?: unknown; message?: unknown };

/** A function's error code is in the response body; a procedure's is on the error itself. */
export async function cap_failure(error: unknown): Promise<CapFailure> {
  return (await read_invoke_error_body(error)) ?? Object(error);
}

export function cap_error(
  kind: 'lecture' | 'ecriture',
  failure: CapFailure | null,
  fallback: string,
  vocabulary: ClassificationKind = 'categories',
): VocabularyCapError {
  const code = String(failure?.code ?? '');
  const label = vocabulary_name(vocabulary);

  if (code === '42501' || code === 'no_tenant' || code === 'auth_missing') {
    return kind === 'lecture'
      ? new VocabularyCapError('no_tenant', translate('app.classification_limits.session_missing'))
      : new VocabularyCapError('forbidden', translate('app.classification_limits.action_denied'));
  }
  if (code === '22023') {
    const reason = cap_refusal_reason(String(failure?.message ?? ''), label);
    const message =
      kind === 'lecture'
        ? translate('app.classification_limits.undeclared', { label })
        : translate('app.classification_limits.setting_refused', { reason });
    return new VocabularyCapError('invalid_input', message);
  }
  const is_outdated = SCHEMA_MISSING_CODES.includes(code);
  return new VocabularyCapError(
    'internal_error',
    is_outdated ? translate('app.classification_limits.database_update_missing') : fallback,
  );
}

/** Why the back end has refused a new cap, as the end of a sentence. */
export function cap_refusal_reason(message: string, label: string): string {
  const text = message.trim();
  if (text.startsWith('PLAFOND_HORS_BORNES')) {
    const max = /entre 1 et (\d+)/.exec(text)?.[1];
    return max === undefined
      ? translate('app.classification_limits.value_out_of_range')
      : translate('app.classification_limits.value_range', { max });
  }
  if (text.startsWith('PLAFOND_NON_DECLARE')) return translate('app.classification_limits.undeclared_for', { label });
  return translate('app.classification_limits.value_refused');
}

const vocabulary_name = (vocabulary: ClassificationKind): string =>
  translate(CLASSIFICATION_TYPE_LABEL_KEYS[vocabulary]);
