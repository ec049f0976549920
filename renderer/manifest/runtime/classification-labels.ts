import { is_text_key, translate } from '#renderer/i18n/translate.ts';
import { CLASSIFICATION_TYPE_LABEL_KEYS } from '../types/classification-kinds.ts';

/** A type without a text of its own shows the code under which it is stored. */
export function classification_type_label(persisted_code: string, label_key?: string): string {
  const key = label_key || builtin_label_key(persisted_code);
  return key && is_text_key(key) ? translate(key) : persisted_code;
}

function builtin_label_key(code: string): string | undefined {
  const keys: Readonly<Record<string, string>> = CLASSIFICATION_TYPE_LABEL_KEYS;
  return Object.hasOwn(keys, code) ? keys[code] : undefined;
}
