import { CADASTRAL_REFERENCE_KEY, DESIGNATION_KEYS, NAME_DESIGNATION_KEYS } from '#contract/directory/designations.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { type AttributeProfileRow, best_profile_rows, type PackScope } from './attribute-profiles.ts';

export const DISPLAY_TEXT_MAX = 256;

const WHOLE_NAME_KEYS = [...NAME_DESIGNATION_KEYS, CADASTRAL_REFERENCE_KEY];

/** The attribute that is the whole designation of a nature; null when the designation is made of several. */
export function designation_source_of_profile(rows: readonly AttributeProfileRow[], chain: PackScope): string | null {
  const [row, ...others] = best_profile_rows(rows, chain).filter(
    ({ attribut_code }) => attribut_code !== 'pays' && is_one_of(DESIGNATION_KEYS, attribut_code),
  );
  if (!row || others.length > 0) return null;
  return is_plain_text_attribute(row) && is_one_of(WHOLE_NAME_KEYS, row.attribut_code) ? row.attribut_code : null;
}

/** One text, stored in the record itself, that any list may show. */
export function is_plain_text_attribute({ sensible, stockage, cardinalite, type_champ }: AttributeProfileRow): boolean {
  const is_text = type_champ === 'text' || type_champ === 'text_multiline';
  return is_text && !sensible && stockage === 'payload' && cardinalite === 'unique';
}

/** For display only: never give the result to an editor, which would store the clipped text. */
export function clip_display_text(value: unknown): string | null {
  const characters = typeof value === 'string' ? [...value.trim()] : [];
  if (characters.length === 0) return null;
  return characters.slice(0, DISPLAY_TEXT_MAX).join('') + (characters.length > DISPLAY_TEXT_MAX ? '…' : '');
}
