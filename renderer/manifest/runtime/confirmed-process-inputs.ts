import { translate } from '#renderer/i18n/translate.ts';
import type { ConfirmedProcessDeclaration } from '../types/projection.ts';

/** Asserts that secrets go only to a declared capability, never through an adapter supplied by the screen. */
export function assert_secret_process_inputs(
  { fields, steps }: Pick<ConfirmedProcessDeclaration, 'fields' | 'steps'>,
  brought_along: object = {},
): void {
  if (!fields.some(({ write_only_secret }) => write_only_secret)) return;
  if (Object.keys(brought_along).length > 0) throw new Error(translate('core.process.secret_process_forbidden'));
  if (steps.some(({ source }) => source.kind !== 'capacity')) {
    throw new Error(translate('core.process.secret_capability_required'));
  }
}

/** Read-only fields are shown with the row, never sent. */
export function strip_read_only_row_fields<Value>(
  { rows_input }: Pick<ConfirmedProcessDeclaration, 'rows_input'>,
  row: Readonly<Record<string, Value>>,
): Readonly<Record<string, Value>> {
  const shown_only = new Set(rows_input?.fields.filter(({ read_only }) => read_only).map(({ key }) => key));
  if (shown_only.size === 0) return row;
  return Object.fromEntries(Object.entries(row).filter(([key]) => !shown_only.has(key)));
}
