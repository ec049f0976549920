/*
 * Shows a category's sheet as an administrator or a member sees it, using the real declaration of
 * the projection and a row held in component state. An edit is checked, then turned into a new row
 * by a local writer, and the row that the sheet hands back replaces the state. Refusals and errors
 * go to alerts under the sheet, followed by an empty placeholder for each declared panel. The card
 * classes and the placeholder are exported so that other gallery sheets look the same.
 */
import { useState } from 'react';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { get_projection, projection_owner } from '#renderer/manifest/projection-lookups.ts';
import type { RecordPanelDeclaration } from '#renderer/manifest/types/table.ts';
import { CATEGORY_LIST_FIELDS } from '#renderer/modules/classification/assignments/classification-fields.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

export const SHEET_CARD_CLASSES =
  'flex min-w-0 flex-col gap-2 rounded-md border border-border-subtle bg-surface-core p-3';
export const SHEET_TITLE_CLASSES = 'font-semibold text-h4';

const PROJECTION_ID = 'category_usage';

/** The sheet of a category. An administrator's edits are kept in this component; a member can change nothing. */
export function CategoryUsageSheetByRole({ viewer: role }: { viewer: FirmRole }) {
  const t = useTranslate();
  // Carries the role so that the administrator and member sheets can stand on one page without
  // sharing a record key.
  const id = `showcase-category-${role}`;
  const [row, set_row] = useState<Row>(() => ({
    id,
    label: t('settings.categories_settings.category_fallback'),
    description: t('settings.categories_settings.description_example'),
    parents: [],
    children: [],
  }));
  // Kept apart from error so that a value turned down by the check and a write that fails each get
  // their own alert.
  const [refusal, set_refusal] = useState<string | null>(null);
  const [error, set_error] = useState<Error | null>(null);
  const [is_writing, set_writing] = useState(false);

  const module_id = projection_owner(PROJECTION_ID);
  const { writer, record_context, record_panels = [] } = get_projection(module_id, PROJECTION_ID);
  // Both are needed to draw the sheet: the writer gives the inputs and the lock reason, and the
  // table context names the record's table.
  if (!writer || record_context?.kind !== 'table') throw new Error('Fiche Catégories déclarée absente.');

  const is_admin = role === 'admin';
  const lock_reason = t(declared_key(writer.locked_reason_key));
  const invalid_value = t('settings.categories_settings.invalid_value');
  // The editable flags and the stub writer both use this list, so a field shown as editable is one
  // that write can map back to the row.
  const field_inputs = writer.inputs.filter(({ from }) => from === 'field');
  // A member's field carries the writer's lock reason. An administrator's carries none, even while
  // a running write makes every field read-only for a moment.
  const fields = CATEGORY_LIST_FIELDS.map((field) => ({
    ...field,
    editable: is_admin && !is_writing && field_inputs.some(({ key }) => key === field.key),
    ...(!is_admin && { lockedReason: lock_reason }),
  }));

  // Ignores the key, so one rule covers all fields: text is accepted once trimmed, and '  Baux '
  // becomes 'Baux'. An empty string passes as well. For a member even valid text is refused, with
  // the lock reason.
  function check(_key: string, value: unknown): ProjectionInputCheck {
    if (is_admin && typeof value === 'string') return { ok: true, valeur: value.trim() };
    return { ok: false, motif: is_admin ? invalid_value : lock_reason };
  }

  // Returns the whole row rather than the change, because what comes back through on_ecriture
  // replaces the state. A result there that is not a record leaves the row as it was.
  function write(inputs: Row): Row {
    // Writer inputs and row columns may have different names: the value is found under input.name
    // and stored under input.key. The first match is the one applied, so each call changes one
    // field.
    const input = field_inputs.find(({ name }) => name in inputs);
    const value = input && inputs[input.name];
    if (!input || typeof value !== 'string') throw new Error(invalid_value);
    return { ...row, [input.key]: value };
  }

  return (
    <section data-slot={`showcase-fiche-category_usage-${role}`} className={SHEET_CARD_CLASSES}>
      <h2 className={SHEET_TITLE_CLASSES}>
        {t('settings.categories_settings.categories')} ·{' '}
        {t(is_admin ? 'settings.team_settings.admin' : 'settings.team_settings.member')}
      </h2>
      <MetaLigneHorsGraphe
        module_id={module_id}
        projection_id={PROJECTION_ID}
        record_key={id}
        table={record_context.table}
        presentation="groups"
        // The panels are drawn below, as placeholders.
        panels_in_inspector
        champs={fields}
        row={row}
        note={!is_admin && lock_reason}
        writer_context={{ id }}
        writer_adapters={{ [writer.source.name]: write }}
        valider_saisie={check}
        on_refus={set_refusal}
        on_erreur={set_error}
        on_en_cours={set_writing}
        on_ecriture={(written) => set_row(is_record(written) ? written : row)}
      />
      {refusal && (
        <InlineAlert tone="error" slot="showcase-category-refus">
          {refusal}
        </InlineAlert>
      )}
      {error && (
        <InlineAlert tone="error" slot="showcase-category-erreur">
          {error.message}
        </InlineAlert>
      )}
      {record_panels.map((panel) => (
        <EmptyRecordPanel
          key={panel.id}
          panel={panel}
          slot={`showcase-panneau-${panel.id}-${role}`}
          text={t('settings.categories_settings.no_category')}
        />
      ))}
    </section>
  );
}

/** Stands where a declared panel would be, for a panel that needs the back end. */
export function EmptyRecordPanel({ panel, slot, text }: { panel: RecordPanelDeclaration; slot: string; text: string }) {
  // The panel title is a key from the manifest and is translated here, while text must arrive
  // already translated.
  const t = useTranslate();
  return (
    <section data-slot={slot}>
      <h3 className="font-semibold text-small text-text-secondary">{t(declared_key(panel.label_key))}</h3>
      <EmptyState title={text} headingLevel="h4" density="band" />
    </section>
  );
}
