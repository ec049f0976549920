/*
 * Draws the dialog for creating a simple table: the choice of a kind, then the table's fields and
 * columns, with alerts, buttons and two confirmations around them. The draft lives in the dialog's
 * state and edits reach it through callbacks. The creation hook takes that draft and gives back
 * the progress, matches, errors and actions that the smaller components use. A creation found
 * unfinished at mount fills both the draft and the hook's progress. Once there is progress the
 * draft stays locked, and the user can resume, trash or leave the table.
 */
import { useQuery } from '@tanstack/react-query';
import { type ComponentProps, useCallback, useId, useMemo, useState } from 'react';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { notebook_describe_schema } from '#renderer/app/clients/notebook.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_list, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { classification_type_label } from '#renderer/manifest/runtime/classification-labels.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { DIALOG_BODY_BLEED_CLASSES, Dialog } from '#renderer/ui/dialog.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';
import { FormDialog } from '../creation/form-dialog.tsx';
import { AssistantColumns } from './assistant-columns.tsx';
import { blank_draft, is_draft_started, type TableDraft } from './assistant-draft.ts';
import { type DuplicateMatch, match_key } from './assistant-submit.ts';
import { read_unfinished_table } from './unfinished-table.ts';
import { type TableCreation, useTableCreation } from './use-table-creation.ts';

type ExistingTables = {
  /**
   * Its answer comes before the match's own label; when both are missing, a general text stands
   * in.
   */
  resolveExistingLabel?: (match: DuplicateMatch) => string | undefined;
  /**
   * When false, the match is still listed, but without a button to open it.
   */
  canOpenExisting: (match: DuplicateMatch) => boolean;
  onOpenExisting: (match: DuplicateMatch) => void;
};

export type NotebookAssistantProps = ExistingTables & {
  /**
   * Also called after a successful creation, just after `onCreated`.
   */
  onClose: () => void;
  /** Called once, when the table has all its columns. */
  onCreated: (table_id: string) => unknown;
};

const LEGEND_CLASSES = 'mb-2 text-small font-semibold text-text-primary';

/** The dialog in which a user creates one of the firm's own tables. It is open while it is mounted. */
export function NotebookAssistant({ onClose, onCreated, ...existing }: NotebookAssistantProps) {
  const t = useTranslate();
  // Read once, at mount. The hook writes to the same storage during the creation, and those writes
  // must not change what this dialog started from.
  const [unfinished] = useState(read_unfinished_table);
  // A kept draft was submitted, which takes a chosen kind, so the choice is not asked again.
  const [has_kind, set_has_kind] = useState(unfinished !== undefined);
  // The kept progress counts columns of the kept draft, so the two have to be restored together.
  const [draft, set_draft] = useState<TableDraft>(unfinished?.draft ?? blank_draft);
  const creation = useTableCreation(draft, { onClose, onCreated, unfinished });
  const classification_options = useClassificationOptions();
  const { progress, is_busy } = creation;
  // The lock outlasts the request: after a failure at 2 of 5 columns nothing is running, but
  // changing the columns would leave the count of 2 without its meaning.
  const is_locked = is_busy || progress !== undefined;
  // During a resumed creation both reasons hold, and the partial one is shown.
  const locked_reason = t(progress ? 'notebook.assistant.partial_title' : 'notebook.assistant.creation_in_progress');

  // The update is applied to the draft held at that moment, so quick successive changes build on
  // each other and the callback can stay the same between renders.
  const change_columns = useCallback<ComponentProps<typeof AssistantColumns>['onChange']>(
    (update) => set_draft((held) => ({ ...held, columns: update(held.columns) })),
    [],
  );

  // Takes the edits of all the fields in `TableFields`. The key is used as the name of the draft's
  // property, so each descriptor's key must be one.
  function change_field(key: string, value: unknown) {
    // Withdraws the duplicate warning along with its confirm button. Edits to the description or
    // the classification leave the warning in place.
    if (key === 'name') creation.forget_matches();
    // The classification is held as a list of strings, and a value that is not a list empties it.
    // The name and the description become text.
    const entered = key === 'classification_types' ? (is_list(value) ? value : []).map(String) : value_text(value);
    set_draft((held) => ({ ...held, [key]: entered }));
  }

  return (
    <>
      <FormDialog
        slot="nouvelle-table-assistant"
        title={t('notebook.assistant.title')}
        busy={is_busy}
        // Once the table exists, cancelling asks what becomes of it.
        has_input={!progress && is_draft_started(draft)}
        onClose={creation.cancel}
        onSubmit={() => has_kind && creation.submit()}
        alerts={<Alerts creation={creation} total={draft.columns.length} existing={existing} />}
        buttons={<Buttons creation={creation} canSubmit={has_kind} />}
      >
        <KindChoice chosen={has_kind} locked={is_locked} onChoose={() => set_has_kind(true)} />
        {has_kind && (
          <>
            <TableFields draft={draft} options={classification_options} locked={is_locked} onCommit={change_field} />
            <fieldset disabled={is_locked} className="min-w-0">
              <legend className={LEGEND_CLASSES}>{t('notebook.assistant.columns')}</legend>
              <AssistantColumns
                columns={draft.columns}
                onChange={change_columns}
                lockedReason={is_locked ? locked_reason : undefined}
              />
            </fieldset>
          </>
        )}
      </FormDialog>
      <Confirmations creation={creation} />
    </>
  );
}

/** Undefined until the schema is read, when that fails, and while the module is off. */
function useClassificationOptions() {
  const company_id = useOptionalCompanyId();
  const { data } = useQuery({
    queryKey: [company_id, 'notebook-schema-classification'],
    queryFn: () => notebook_describe_schema({ include_classification: true }),
    enabled: company_id !== null,
  });
  // Keeps the same array between renders while the schema is unchanged, so that the descriptors in
  // `TableFields` are not rebuilt each time.
  return useMemo(() => {
    // Undefined and an empty list differ: undefined makes the classification field read-only,
    // while an empty list leaves it editable with nothing to choose.
    if (!data?.module_active) return undefined;
    // The code is what the draft stores; the label is only for display.
    return (data.classification_types ?? []).map(({ code }) => ({
      value: code,
      label: classification_type_label(code),
    }));
  }, [data]);
}

/**
 * Only "simple" can be picked, as the other option is permanently disabled and merely explains
 * itself. That is why `onChoose` carries no value and a boolean is enough: false selects neither
 * option, true selects "simple".
 */
function KindChoice({ chosen, locked, onChoose }: { chosen: boolean; locked: boolean; onChoose: () => void }) {
  const t = useTranslate();
  // Names the radio group by the legend for assistive technology.
  const legend_id = useId();
  return (
    <fieldset disabled={locked} className="min-w-0">
      <legend id={legend_id} className={LEGEND_CLASSES}>
        {t('notebook.assistant.kind')}
      </legend>
      <RadioGroup.Root
        aria-labelledby={legend_id}
        value={chosen ? 'simple' : ''}
        onValueChange={onChoose}
        disabled={locked}
        className="flex flex-wrap gap-3"
      >
        <KindOption
          value="simple"
          label={t('notebook.assistant.simple')}
          help={t('notebook.assistant.simple_consequence')}
        />
        <KindOption
          value="entity"
          label={t('notebook.assistant.entity')}
          help={`${t('notebook.assistant.entity_consequence')} ${t('notebook.assistant.entity_unavailable')}`}
          disabled
        />
      </RadioGroup.Root>
    </fieldset>
  );
}

type KindOptionProps = { value: string; label: string; help: string; disabled?: boolean };

/**
 * The label is tied to the radio item by the id, so a click on the text selects it, and the help
 * text is announced as its description.
 */
function KindOption({ value, label, help, disabled }: KindOptionProps) {
  const id = useId();
  return (
    <div className="flex flex-1 basis-56 items-start gap-2">
      <RadioGroup.Item id={id} value={value} disabled={disabled} aria-describedby={`${id}-help`} className="mt-0.5" />
      <div className="flex min-w-0 flex-col">
        <Label.Root htmlFor={id} className={disabled ? 'text-text-secondary' : undefined}>
          {label}
        </Label.Root>
        <p id={`${id}-help`} className="text-small text-text-secondary">
          {help}
        </p>
      </div>
    </div>
  );
}

type TableFieldsProps = {
  draft: TableDraft;
  /**
   * Undefined while the options are not known.
   */
  options: FieldDescriptor['enumValues'];
  locked: boolean;
  /**
   * Receives the key of the edited descriptor and its raw value; the conversion is left to the
   * parent.
   */
  onCommit: (key: string, value: unknown) => void;
};

/**
 * Describes the table's own properties as field descriptors, so that the component used for record
 * sheets can draw them with the draft as their row.
 */
function TableFields({ draft, options, locked, onCommit }: TableFieldsProps) {
  const t = useTranslate();
  // Missing options lock the classification alone. It is optional, so a schema that cannot be read
  // does not keep the user from filling in the name and the description.
  const fields = useMemo((): FieldDescriptor[] => {
    // Shared by the two mandatory fields. `as const` keeps the literal types that the descriptor
    // expects after the spread.
    const required = { group: 'general', creation: 'requis', editable: !locked } as const;
    return [
      {
        key: 'classification_types',
        label: t('notebook.assistant.classification'),
        type: 'text_array',
        group: 'general',
        creation: 'facultatif',
        editable: !locked && options !== undefined,
        enumValues: options ?? [],
        dynamicOptions: options ?? [],
      },
      { ...required, key: 'name', label: t('notebook.assistant.name'), type: 'text' },
      { ...required, key: 'description', label: t('notebook.assistant.description'), type: 'text_multiline' },
    ];
  }, [options, locked, t]);
  return (
    <div className={DIALOG_BODY_BLEED_CLASSES}>
      <MetaFieldGroups
        regime="creation"
        typeDeTable="simple"
        descriptors={fields}
        row={draft}
        disabled={locked}
        onCommit={onCommit}
      />
    </div>
  );
}

/**
 * The alerts are independent and can stand together, for example an error above which the progress
 * says 2 of 5 columns. The total comes from the draft, which is locked by then and so cannot drift
 * from the count.
 */
function Alerts({ creation, total, existing }: { creation: TableCreation; total: number; existing: ExistingTables }) {
  const t = useTranslate();
  // The hook returns no matches once there is progress, so the duplicate and partial warnings do
  // not appear at the same time.
  const { progress, matches, error, validation_messages } = creation;
  return (
    <>
      {progress && (
        <InlineAlert tone="warning" slot="nouvelle-table-partielle" title={t('notebook.assistant.partial_title')}>
          {t('notebook.assistant.partial_progress', { done: progress.columns_created, total })}
        </InlineAlert>
      )}
      {matches.length > 0 && <Duplicates creation={creation} {...existing} />}
      {error && (
        <InlineAlert tone="error" slot="nouvelle-table-erreur">
          {error}
        </InlineAlert>
      )}
      {validation_messages.length > 0 && (
        <InlineAlert tone="error" slot="nouvelle-table-champs-invalides">
          {validation_messages.join(' · ')}
        </InlineAlert>
      )}
    </>
  );
}

/**
 * Lists the tables that resemble the draft and lets the user create it regardless. Confirming
 * submits again with the matches as acknowledged.
 */
function Duplicates({ creation, ...existing }: ExistingTables & { creation: TableCreation }) {
  const t = useTranslate();
  const { matches, is_busy } = creation;
  // Matches with the same key make one row: keys a, b, a give two rows, where a keeps its first
  // place but shows the later match. The confirm button still passes on the full list.
  const distinct = [...new Map(matches.map((match) => [match_key(match), match]))];
  return (
    <InlineAlert
      tone="warning"
      slot="nouvelle-table-doublon"
      title={t('notebook.assistant.duplicate_title')}
      action={
        <Button type="button" variant="secondary" size="sm" disabled={is_busy} onClick={() => creation.submit(matches)}>
          {t('notebook.assistant.confirm_duplicate')}
        </Button>
      }
    >
      <ul>
        {distinct.map(([key, match]) => (
          <li key={key} className="flex flex-wrap items-center gap-2">
            {existing.resolveExistingLabel?.(match) ?? match.label ?? t('notebook.assistant.existing_table')}
            {existing.canOpenExisting(match) && (
              <Button
                type="button"
                variant="tertiary"
                size="sm"
                disabled={is_busy}
                onClick={() => existing.onOpenExisting(match)}
              >
                {t('notebook.assistant.open_existing')}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </InlineAlert>
  );
}

/**
 * Trash and leave only raise a question here; `Confirmations` carries them out. The last button
 * has no handler of its own, because it submits the form, and it both starts and resumes a
 * creation.
 */
function Buttons({ creation, canSubmit }: { creation: TableCreation; canSubmit: boolean }) {
  const t = useTranslate();
  // Being busy disables every button here, so no second action can start during a request.
  const { progress, is_busy, set_question } = creation;
  return (
    <>
      {progress && (
        <>
          <Button type="button" variant="destructive" disabled={is_busy} onClick={() => set_question('trash')}>
            {t('notebook.assistant.trash_partial')}
          </Button>
          <Button type="button" variant="secondary" disabled={is_busy} onClick={() => set_question('leave')}>
            {t('notebook.assistant.close_partial')}
          </Button>
        </>
      )}
      <Dialog.Close asChild>
        <Button type="button" variant="tertiary" disabled={is_busy}>
          {t('notebook.assistant.cancel')}
        </Button>
      </Dialog.Close>
      <Button type="submit" variant="primary" disabled={is_busy || !canSubmit}>
        {t(progress ? 'notebook.assistant.resume' : 'notebook.assistant.create')}
      </Button>
    </>
  );
}

/**
 * One `question` value drives both dialogs, so they cannot be open together. Leaving has no
 * pending state because it sends nothing to create or trash: it refreshes the lists and closes.
 */
function Confirmations({ creation }: { creation: TableCreation }) {
  const t = useTranslate();
  // Handles only the closing; a dialog opens when `question` is set elsewhere.
  const close = (open: boolean) => !open && creation.set_question(null);
  return (
    <>
      <DestructiveConfirmDialog
        open={creation.question === 'trash'}
        onOpenChange={close}
        title={t('notebook.assistant.trash_title')}
        description={t('notebook.assistant.trash_description')}
        confirmLabel={t('notebook.assistant.trash_confirm')}
        pending={creation.is_busy}
        onConfirm={creation.trash}
      />
      <DestructiveConfirmDialog
        open={creation.question === 'leave'}
        onOpenChange={close}
        title={t('notebook.assistant.close_partial_title')}
        description={t('notebook.assistant.close_partial_description')}
        confirmLabel={t('notebook.assistant.close_partial_confirm')}
        confirmVariant="primary"
        confirmIcon={null}
        onConfirm={creation.leave}
      />
    </>
  );
}
