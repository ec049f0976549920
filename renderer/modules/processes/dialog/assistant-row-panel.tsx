/*
 * Renders the sheet of one row of a batch: its ordinary fields with the details of its result and
 * decision, then the relation editors, the technical fields, and last the note and proposals.
 * Edits to fields and relations leave through onCommit, while choices, retries and other actions
 * call the callbacks held by the form. A locked row disables the fields and relations, whereas the
 * action buttons depend only on the form being disabled.
 */
import { is_technical_descriptor } from '#renderer/core/processes/process-fields.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { SHEET_GRID_TRUNCATED_CLASSES, SheetRow } from '#renderer/core/views/cells/sheet-row.tsx';
import { FIELD_GROUPS_CLOSED } from '#renderer/core/views/model/field-groups.ts';
import { field_type_icon } from '#renderer/core/views/model/field-types.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { DECISION_KEY, RESULT_BADGE_TONES } from './assistant-rows.ts';
import { form_table_type, is_row_locked, type RowsForm } from './form-rows.ts';
import { RelationFieldEditor } from './relation-field-editor.tsx';
import { as_relation_values } from './relation-targets.ts';
import { RowProposals } from './row-block.tsx';

type RowProps = { form: RowsForm; index: number };

type AssistantRowPanelProps = RowProps & {
  /** The fields whose value the user typed by hand. */
  typedKeys: readonly string[];
  onCommit: (key: string, value: unknown) => void;
};

/** The sheet of one file of a batch: its fields, its relations, and what was decided about it. */
export function AssistantRowPanel({ form, index, typedKeys, onCommit }: AssistantRowPanelProps) {
  const t = useTranslate();
  const { rows_input, creation, slot } = form;
  const { champs, relations = {} } = rows_input;
  // An index without a row gives an empty sheet instead of an error.
  const row = rows_input.rows[index] ?? {};
  const is_locked = is_row_locked(form, index);

  // Beside a date there is no room for the badge: its row's glyph says it.
  const is_typed_date = ({ key, type }: FieldDescriptor) => type === 'date' && typedKeys.includes(key);
  // Works on a copy, so the form's own descriptors stay unchanged. The lock wins over the
  // descriptor, and a field that does not mention editable counts as editable. The group and the
  // date bounds come from the creation settings alone, replacing whatever the descriptor held.
  const in_sheet = (descriptor: FieldDescriptor): FieldDescriptor => ({
    ...descriptor,
    icon: is_typed_date(descriptor) ? Icon.Pencil : descriptor.icon,
    group: creation?.groups?.[descriptor.key]?.key,
    editable: !is_locked && descriptor.editable !== false,
    dateMin: creation?.field_options?.[descriptor.key]?.date_min,
    dateMax: creation?.field_options?.[descriptor.key]?.date_max,
  });
  // Relations are left out because each gets its own editor below, and the decision because
  // RowDetails shows it. Keeping them here would show them twice.
  const fields = champs.filter(({ key }) => !relations[key] && key !== DECISION_KEY).map(in_sheet);
  // With typed keys title and document_date, the second being a date, only title keeps the badge,
  // and the date shows the pencil as its icon.
  const badged_keys = typedKeys.filter((key) => !fields.some((field) => field.key === key && is_typed_date(field)));
  // The badge shows only an icon, so the hidden text is what a screen reader announces.
  const typed_badge = (
    <Badge size="compact" icon={Icon.Pencil} title={t('core.creation_panel.typed_title')}>
      <span className="sr-only">{t('core.creation_panel.typed')}</span>
    </Badge>
  );
  // Shared by the ordinary and the technical groups, so that both read the same row and lock
  // together.
  const sheet = { regime: 'creation', row, disabled: is_locked, libellesTronques: true } as const;

  return (
    <div data-slot={`${slot}-file-panel`}>
      <MetaFieldGroups
        {...sheet}
        typeDeTable={form_table_type(form)}
        descriptors={fields.filter((field) => !is_technical_descriptor(field))}
        suffixes={Object.fromEntries(badged_keys.map((key) => [key, typed_badge]))}
        groupesOuverts={FIELD_GROUPS_CLOSED}
        extras={{ general: { rangees: <RowDetails form={form} index={index} /> } }}
        onCommit={onCommit}
      />
      {champs.map((descriptor) => {
        // The loop runs over the fields and not over the relations, so the editors follow the
        // order of the fields, and a relation without a field of that key has no editor.
        const { key } = descriptor;
        const declaration = relations[key];
        if (!declaration) return null;
        return (
          <RelationFieldEditor
            key={key}
            family
            descriptor={descriptor}
            declaration={declaration}
            value={as_relation_values(row[key])}
            disabled={is_locked}
            onCommit={(values) => onCommit(key, values)}
          />
        );
      })}
      <MetaFieldGroups {...sheet} descriptors={fields.filter(is_technical_descriptor)} filetHaut={false} />
      <div className="flex flex-col gap-2 p-3 empty:hidden">
        {creation?.note && (
          <p role="note" data-slot={`${slot}-note`} className="text-small text-text-secondary">
            {creation.note}
          </p>
        )}
        <RowProposals form={form} index={index} />
      </div>
    </div>
  );
}

/**
 * Gathers what is known of the row outside its fields: the result of a run, the reason for the
 * decision, and the buttons that apply now. Results, decisions and actions are separate optional
 * lists read at the same index.
 */
function RowDetails({ form: { rows_input, slot, disabled }, index }: RowProps) {
  const t = useTranslate();
  const { retry } = rows_input;
  const result = rows_input.results?.[index];
  const decision = rows_input.decisions?.[index];
  // Copied because buttons are pushed onto it below. Pushing onto the form's own list would add
  // them again at each render.
  const actions = [...(rows_input.actions?.[index] ?? [])];
  // Choices become buttons only while a duplicate is undecided. With skip and import_anyway
  // offered, the keys are choice:skip and choice:import_anyway, a prefix that keeps them apart
  // from retry. Once a choice is made, these buttons go.
  if (decision?.state === 'duplicate' && !decision.choice) {
    for (const { value, label } of decision.choices ?? [])
      actions.push({ key: `choice:${value}`, label, onClick: () => decision.onChoice?.(value) });
  }
  if (retry?.indices.includes(index))
    actions.push({ key: 'retry', label: retry.label, onClick: () => retry.onRetry(index) });
  // A decision without a reason does not keep the block alive by itself, so a ready row with no
  // result and no action shows nothing here.
  if (!result && !decision?.reason && actions.length === 0) return null;

  // The detail is omitted when it repeats the label of the result, and the reason takes the error
  // colour only for a refused row.
  return (
    <div className={SHEET_GRID_TRUNCATED_CLASSES}>
      {result && (
        <SheetRow tronque libelle={t('core.creation_panel.result')} icone={field_type_icon('statut')}>
          <div data-slot={`${slot}-result-${index}`} className="flex min-h-(--row-h) min-w-0 items-center gap-2">
            <Badge size="compact" tone={RESULT_BADGE_TONES[result.state]}>
              {result.label}
            </Badge>
            {result.detail !== result.label && (
              <span className="truncate text-small" title={result.detail}>
                {result.detail}
              </span>
            )}
          </div>
        </SheetRow>
      )}
      {decision?.reason && (
        <SheetRow tronque empilee libelle={t('core.creation_panel.reason')} icone={field_type_icon('text')}>
          <p
            data-slot={`${slot}-decision-${index}`}
            className={merge_classes(
              'my-1.5 text-small wrap-anywhere',
              decision.state === 'refused' && 'text-(--badge-text-error)',
            )}
          >
            {decision.reason}
          </p>
        </SheetRow>
      )}
      {actions.length > 0 && (
        <SheetRow>
          <div data-slot={`${slot}-row-actions`} className="flex flex-wrap gap-2 py-2">
            {actions.map(({ key, label, onClick }) => (
              <Button key={key} size="sm" disabled={disabled} onClick={onClick}>
                {label}
              </Button>
            ))}
          </div>
        </SheetRow>
      )}
    </div>
  );
}
