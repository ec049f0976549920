/*
 * Builds the record sheet of one category from what the manifest declares, and turns its edits
 * into category updates. The declared writer decides which fields are editable, the role can lock
 * them all, and a typed value is trimmed and measured by the check given to the sheet. The adapter
 * update_category turns the writer's values into a patch for onUpdate. Refusals, errors and the
 * saving state come back through three state setters and are shown again as props.
 */
import { useState } from 'react';
import { CATEGORY_DESCRIPTION_MAX, CATEGORY_LABEL_MAX } from '#contract/classification/categories.ts';
import { type RoleRead, role_lock } from '#renderer/app/clients/auth-identity.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { get_projection, projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { CATEGORY_LIST_FIELDS } from './assignments/classification-fields.ts';
import type { CategorySettingsRow } from './category-rows.ts';
import type { CategoryUpdate } from './use-category-writes.ts';

const STACKED_KEYS = ['description'];

/** What the manifest declares about category rows. */
export function category_projection() {
  const projection_id = 'category_usage';
  const module_id = projection_owner(projection_id);
  const { writer, record_context } = get_projection(module_id, projection_id);
  // Both throws stop the rendering with a clear error, and they narrow the types so that the
  // result carries a definite writer and table.
  if (!writer) throw new Error('Écrivain de Catégorie déclaré absent.');
  if (record_context?.kind !== 'table' || !record_context.table) {
    throw new Error('Contexte de Catégorie déclaré absent.');
  }
  return { module_id, projection_id, writer, table: record_context.table };
}

type CategorySheetProps = {
  row: CategorySettingsRow;
  role: RoleRead;
  onUpdate: (update: CategoryUpdate) => Promise<unknown>;
};

/** The record sheet of one category. Mount it with the category's id as key. */
export function CategorySheet({ row, role, onUpdate }: CategorySheetProps) {
  const t = useTranslate();
  const [refusal, set_refusal] = useState<string | null>(null);
  const [write_error, set_write_error] = useState<Error | null>(null);
  const [saving, set_saving] = useState(false);
  const { module_id, projection_id, writer, table } = category_projection();

  const role_text = role_lock(role);
  const forbidden = role_text ? t(role_text) : undefined;
  // Missing rights come before the saving notice, so a locked sheet keeps saying why it is locked.
  const note = forbidden ?? (saving ? t('settings.categories_settings.saving') : undefined);

  // A field counts as written when the writer takes an input of the same key from a field; the
  // others stay locked whatever the role.
  const is_written = (key: string) => writer.inputs.some((input) => input.from === 'field' && input.key === key);
  const fields = CATEGORY_LIST_FIELDS.map((field) => ({
    ...field,
    group: undefined,
    // Not locked during a write: that would close its editor and lose a text that is refused.
    editable: is_written(field.key) && forbidden === undefined,
    lockedReason: forbidden ?? field.lockedReason,
  }));

  // A commit made during a write waits for its turn, so only the rights can refuse it here.
  const check = (key: string, value: unknown): ProjectionInputCheck =>
    forbidden ? { ok: false, motif: forbidden } : check_category_field(key, value);

  // The function's name counts: writer_adapters below uses it as the key. Without a seen row, the
  // row of the current render is taken.
  function update_category({ p_category_id, p_label, p_description }: Row, _field_key?: string, seen: Row = row) {
    // Values that are not strings are left out of the patch rather than sent as undefined: with
    // only p_label given as Fret, the patch holds just the label. An empty description is still a
    // string, so it stays in the patch.
    const patch = {
      ...(typeof p_label === 'string' && { label: p_label }),
      ...(typeof p_description === 'string' && { description: p_description }),
    };
    return onUpdate({ id: String(p_category_id), patch, seen, from_sheet: true });
  }

  return (
    <MetaLigneHorsGraphe
      module_id={module_id}
      projection_id={projection_id}
      record_key={row.id}
      table={table}
      panels_in_inspector
      champs={fields}
      presentation="groups"
      stacked_keys={STACKED_KEYS}
      row={row}
      writer_context={{ id: row.id }}
      writer_adapters={{ update_category }}
      valider_saisie={check}
      on_refus={set_refusal}
      on_erreur={set_write_error}
      on_en_cours={set_saving}
      // `onUpdate` has already refreshed the caches.
      on_ecriture={() => undefined}
      note={note}
      refus={refusal}
      erreur={write_error?.message}
    />
  );
}

/**
 * The bounds are inclusive and apply after trimming. A label needs at least one character, while a
 * description may be empty. A key absent from this map is refused.
 */
const FIELD_LIMITS = new Map<string, { min: number; max: number; refusal: TextKey }>([
  ['label', { min: 1, max: CATEGORY_LABEL_MAX, refusal: 'settings.categories_settings.invalid_label' }],
  [
    'description',
    { min: 0, max: CATEGORY_DESCRIPTION_MAX, refusal: 'settings.categories_settings.invalid_description' },
  ],
]);

function check_category_field(key: string, value: unknown): ProjectionInputCheck {
  const limits = FIELD_LIMITS.get(key);
  if (!limits || typeof value !== 'string') {
    return { ok: false, motif: translate('settings.categories_settings.invalid_value') };
  }
  const text = value.trim();
  // Spreading splits the text by code point, so an emoji such as 😀 counts as 1, where the string's
  // own length would say 2.
  const { length } = [...text];
  if (length < limits.min || length > limits.max) return { ok: false, motif: translate(limits.refusal) };
  // The trimmed text is what gets passed on, so " Fret " becomes "Fret".
  return { ok: true, valeur: text };
}
