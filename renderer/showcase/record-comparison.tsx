/*
 * Lays records out as columns and their fields as rows, to be read or, in merge mode, to choose
 * what survives. Helpers turn the comparison into columns and rows, then derive the kept column,
 * the content column and the choices in effect from the host's props. Each cell receives what a
 * merge would do with it and draws its value, its hint and, where the user may choose, a button.
 * Clicks go back to the host through callbacks, and the display changes once new props arrive.
 */
import { useId, useMemo } from 'react';
import type { ComparisonField, ComparisonRecord, RecordMatch } from '#contract/documents/comparison-and-duplicates.ts';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import { format_field_number } from '#renderer/core/views/cells/value-formats.ts';
import { format_display_date } from '#renderer/core/views/model/date-patterns.ts';
import { format_number } from '#renderer/core/views/model/locale-formats.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';
import {
  type ComparisonChoices,
  type ComparisonColumn,
  type ComparisonRow,
  comparison_cell,
  comparison_columns,
  comparison_rows,
  content_column_index,
  type DescriptorSource,
  effective_choices,
  kept_column_index,
  match_tone,
  type RecordComparisonPayload,
} from './comparison-rows.ts';

/**
 * The host owns the kept record, the choices and the column on view. A callback that is left out
 * makes its control do nothing, so a host that enables a control should also pass the matching
 * value back.
 */
export type RecordComparisonProps = {
  comparison: RecordComparisonPayload;
  fieldDescriptor: DescriptorSource;
  /** Merge mode: the user picks the record to keep, and the values that it receives. */
  fusion?: boolean;
  /** The id of the existing record to keep. */
  kept?: string;
  onKeep?: (record_id: string) => void;
  choices?: ComparisonChoices;
  /**
   * Choices are made by column index, not by record id, since a new record may have no id. An
   * index is therefore valid only for the current order of the columns.
   */
  onChoose?: (code: string, column_index: number) => void;
  /** The index of the column that the host shows in its preview. */
  view?: number;
  onView?: (column_index: number) => void;
  hints?: { merge?: string; read?: string };
  className?: string;
};

/**
 * Both widths are pixels and feed the grid template as well as its minimum width. With three
 * records the grid is at least 104 + 3 × 150 = 554 pixels wide, and it scrolls sideways below
 * that.
 */
const NAME_COLUMN_WIDTH = 104;
const RECORD_COLUMN_MIN_WIDTH = 150;
/**
 * Each row spans the whole grid and reuses its tracks, which keeps the cells of all rows aligned.
 * A direct child of a row takes one track, so a row must have one name cell and one cell per
 * record.
 */
const ROW_CLASSES = 'col-span-full grid grid-cols-subgrid border-border-subtle border-b last:border-b-0';
/**
 * The name cell stays in place during sideways scrolling. It needs its own background and a raised
 * layer, or the values would show through as they pass beneath it.
 */
const NAME_CLASSES =
  'sticky left-0 z-1 truncate border-border-subtle border-e bg-surface-structure px-2 py-1 text-text-secondary';

/** Records of one kind side by side, field by field. It holds no state: the host passes the user's choices back. */
export function RecordComparison(props: RecordComparisonProps) {
  const { comparison, fieldDescriptor, fusion = false, view = 0, hints } = props;
  const t = useTranslate();
  // Depends on the identity of the comparison, so a host that builds a new object on each render
  // loses the benefit of the memo. The same goes for the descriptor source in the rows.
  const columns = useMemo(() => comparison_columns(comparison), [comparison]);
  const rows = useMemo(() => comparison_rows(comparison, fieldDescriptor), [comparison, fieldDescriptor]);
  // The order matters: the kept column is an input to both the content column and the effective
  // choices, so all three follow when the host keeps another record.
  const kept_index = kept_column_index(columns, props.kept);
  const content_index = content_column_index(columns, kept_index);
  const choices = effective_choices(
    columns,
    rows.map(({ champ }) => champ),
    kept_index,
    props.choices,
  );
  const existing_count = columns.filter(({ record }) => record.role === 'existing').length;
  // Fewer existing records than columns means that at least one column is a new file: 2 existing
  // out of 3 gives true, 2 out of 2 gives false.
  const has_new_file = existing_count < columns.length;
  // An index past the last column falls back to the first one, for example 3 when there are three
  // columns. This covers a host whose index outlives a longer comparison.
  const shown_index = view < columns.length ? view : 0;
  const hint = fusion
    ? (hints?.merge ?? t('core.record_comparison.hint_merge'))
    : (hints?.read ?? t('core.record_comparison.hint_read'));

  // Runs only in merge mode, once per cell. Only the choice mode returns a choose function, and
  // that is what makes a cell clickable. There is no default case, so under strict null checks a
  // new mode shows up as a missing return.
  function merge_state({ code, merge_mode }: ComparisonField, index: number): MergeState {
    switch (merge_mode) {
      case 'choice': {
        // Exactly one column can match a field's choice. If the choice is 1, the cell in column 1
        // is marked as kept and the cells in columns 0 and 2 offer to take its place.
        const is_kept = choices[code] === index;
        const hint = is_kept ? 'core.record_comparison.kept_value' : 'core.record_comparison.keep_value';
        return { is_kept, hint, choose: () => props.onChoose?.(code, index) };
      }
      // The user has no say here: the content column is marked, and the hint tells whether the
      // content comes from a new file or from the kept record.
      case 'content': {
        const hint = has_new_file
          ? 'core.record_comparison.content_from_new'
          : 'core.record_comparison.content_from_kept';
        return { is_kept: index === content_index, hint };
      }
      // A union draws on several records, so no single cell is marked as kept.
      case 'union':
        return { is_kept: false, hint: 'core.record_comparison.merge_all' };
      case 'read_only':
        return { is_kept: false, hint: 'core.record_comparison.read_only' };
    }
  }

  // The row of radio buttons needs both merge mode and an existing record, since a new file cannot
  // be the record to keep. The scroll padding equals the width of the name column, so a cell that
  // is scrolled into view does not end up under it.
  return (
    <section
      aria-label={t('core.record_comparison.title')}
      data-slot="record-comparison"
      data-fusion={fusion}
      className={merge_classes('flex min-h-0 flex-col text-small', props.className)}
    >
      <div className="flex items-center justify-between gap-3 border-border-subtle border-b bg-surface-structure px-2 py-1">
        <h3 className="shrink-0 font-semibold">
          {t('core.record_comparison.title')}{' '}
          {existing_count > 0 && (
            <span className="font-normal text-text-secondary">
              {t('core.record_comparison.existing_count', { count: existing_count })}
            </span>
          )}
        </h3>
        <p title={hint} className={merge_classes('truncate text-meta', fusion ? 'text-accent' : 'text-text-secondary')}>
          {hint}
        </p>
      </div>
      <div className="isolate min-h-0 overflow-auto" style={{ scrollPaddingLeft: NAME_COLUMN_WIDTH }}>
        <div
          className="grid"
          style={{
            gridTemplateColumns: `${NAME_COLUMN_WIDTH}px repeat(${columns.length}, minmax(${RECORD_COLUMN_MIN_WIDTH}px, 1fr))`,
            minWidth: NAME_COLUMN_WIDTH + RECORD_COLUMN_MIN_WIDTH * columns.length,
          }}
        >
          <div className={ROW_CLASSES}>
            <div className={NAME_CLASSES}>{t('core.record_comparison.field')}</div>
            {columns.map((column, index) => (
              <ColumnHeader
                key={column_key(column, index)}
                column={column}
                isShown={index === shown_index}
                onView={() => props.onView?.(index)}
              />
            ))}
          </div>
          {fusion && existing_count > 0 && <KeptRow columns={columns} keptIndex={kept_index} onKeep={props.onKeep} />}
          {rows.map((row) => (
            // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a subgrid.
            <div key={row.champ.code} role="group" aria-label={row.descriptor.label} className={ROW_CLASSES}>
              <div title={row.descriptor.label} className={NAME_CLASSES}>
                {row.descriptor.label}
              </div>
              {columns.map((column, index) => (
                <ValueCell
                  key={column_key(column, index)}
                  row={row}
                  column={column}
                  merge={fusion ? merge_state(row.champ, index) : undefined}
                />
              ))}
            </div>
          ))}
        </div>
      </div>
    </section>
  );
}

/**
 * A record with no id is keyed by its position, such as new-2, so that several new files in one
 * comparison still get distinct keys.
 */
const column_key = ({ record }: ComparisonColumn, index: number) => record.record_id ?? `new-${index}`;

/**
 * Only existing records carry their rank in the label; a new file has a fixed one.
 */
function role_label(t: Translate, { record, rang }: ComparisonColumn): string {
  return record.role === 'new'
    ? t('core.record_comparison.role_new')
    : t('core.record_comparison.role_existing', { rank: rang });
}

/**
 * Falls back to the role when the label is empty, so headers and radio names have something to
 * show or announce.
 */
const record_name = (t: Translate, column: ComparisonColumn) => column.record.label || role_label(t, column);

function ColumnHeader({ column, isShown, onView }: { column: ComparisonColumn; isShown: boolean; onView: () => void }) {
  const t = useTranslate();
  const { dateFormat } = useAppearanceOrDefaults();
  const { role, meta, match, in_trash } = column.record;
  const name = record_name(t, column);
  // The tests are against null, so a size of 0 bytes is still shown. A missing fact becomes false
  // and is filtered out, which avoids a stray separator when the parts are joined.
  const facts = [
    meta.size_bytes !== null && format_field_number(meta.size_bytes, 'file_size'),
    meta.date !== null && format_display_date(meta.date, dateFormat),
  ].filter(Boolean);
  // The pressed state also drives the accent border, so what is announced and what is seen cannot
  // drift apart. The border is there but transparent when not pressed, which keeps the header's
  // height steady.
  return (
    <button
      type="button"
      data-role={role}
      aria-pressed={isShown}
      title={t('core.record_comparison.show')}
      onClick={onView}
      className="flex min-w-0 flex-col gap-0_5 border-transparent border-b-2 px-2 py-1 text-start -outline-offset-2 hover:bg-surface-raised aria-pressed:border-accent"
    >
      <span className="text-meta text-text-secondary uppercase tracking-wide">{role_label(t, column)}</span>
      <span title={name} className="w-full truncate font-semibold">
        {name}
      </span>
      {facts.length > 0 && <span className="text-meta text-text-secondary">{facts.join(' · ')}</span>}
      {(match || in_trash) && (
        <span className="flex flex-wrap items-center gap-1 text-meta text-text-secondary">
          {match && <MatchBadge match={match} />}
          {in_trash && t('core.record_comparison.in_trash')}
        </span>
      )}
    </button>
  );
}

function MatchBadge({ match }: { match: RecordMatch }) {
  const t = useTranslate();
  const { kind, similarity } = match;
  // The order of the tests sets the meaning: a chosen match comes first, then whatever is not near
  // counts as exact, so only near matches reach the similarity. A null similarity has its own
  // text, while 0 is a real score. A similarity of 0.874 becomes 87.4 and is shown as 87.
  function text() {
    if (kind === 'chosen') return t('core.record_comparison.match_manual');
    if (kind !== 'near') return t('core.record_comparison.match_exact');
    if (similarity === null) return t('core.record_comparison.match_near_text_unavailable');
    return t('core.record_comparison.match_near', { percent: format_number(Math.round(similarity * 100)) });
  }
  // Repeats the condition of the third text above, so the explanatory title appears only with that
  // text. The two must change together.
  const is_unread = kind === 'near' && similarity === null;
  return (
    <Badge
      size="compact"
      tone={match_tone(match)}
      data-slot="record-comparison-match"
      data-kind={kind}
      title={is_unread ? t('core.record_comparison.match_near_text_unavailable_title') : undefined}
    >
      {text()}
    </Badge>
  );
}

type KeptRowProps = Pick<RecordComparisonProps, 'onKeep'> & { columns: readonly ComparisonColumn[]; keptIndex: number };

/**
 * The selected radio comes from the kept index and is not stored here, so a click shows only after
 * the host has passed the new record back. A new file gets a plain note in place of a radio, and
 * an existing record without an id gets an empty cell. Existing records other than the kept one
 * are labelled as trashed.
 */
function KeptRow({ columns, keptIndex, onKeep }: KeptRowProps) {
  const t = useTranslate();
  // Joined with the column index, this ties each label to its radio and keeps the ids apart when
  // two comparisons are on one page.
  const id = useId();
  return (
    <RadioGroup.Root
      aria-label={t('core.record_comparison.kept_row')}
      value={columns[keptIndex]?.record.record_id ?? ''}
      onValueChange={onKeep}
      className={ROW_CLASSES}
    >
      <div aria-hidden="true" className={NAME_CLASSES}>
        {t('core.record_comparison.kept_row')}
      </div>
      {columns.map((column, index) => (
        <div key={column_key(column, index)} className="relative flex items-center gap-2 px-2 py-1 text-text-secondary">
          {column.record.role === 'new' && t('core.record_comparison.content_column')}
          {column.record.role === 'existing' && column.record.record_id !== null && (
            <>
              <RadioGroup.Item
                id={`${id}-${index}`}
                value={column.record.record_id}
                aria-label={t('core.record_comparison.keep_record', {
                  record: `${role_label(t, column)} — ${record_name(t, column)}`,
                })}
              />
              <label htmlFor={`${id}-${index}`}>
                {t(index === keptIndex ? 'core.record_comparison.kept' : 'core.record_comparison.trashed')}
              </label>
            </>
          )}
        </div>
      ))}
    </RadioGroup.Root>
  );
}

/** What a merge does with one cell. `choose` is present when the user can pick its value. */
type MergeState = { is_kept: boolean; hint: TextKey; choose?: () => void };

/**
 * Without a merge state the cell only shows its value. With a choice, a transparent button is laid
 * over the whole cell, which is why the wrapper is positioned. The button is a sibling of the
 * value and not its parent, so nothing interactive in the value ends up nested in a button.
 */
function ValueCell({ row, column, merge }: { row: ComparisonRow; column: ComparisonColumn; merge?: MergeState }) {
  const t = useTranslate();
  // Lets the button name the value as its description, so a screen reader gives the value along
  // with the record and the field.
  const id = useId();
  // The hint sits on the wrapper only when there is no button, because the button covers the cell
  // and carries the hint itself. The kept attribute is left out, not set to false, when the cell
  // is not kept.
  return (
    <div
      data-slot="record-comparison-cell"
      data-kept={merge?.is_kept || undefined}
      title={merge && !merge.choose ? t(merge.hint) : undefined}
      className={merge_classes(
        'relative min-w-0 px-2',
        merge?.is_kept ? 'bg-accent-subtle' : merge?.choose && 'hover:bg-surface-raised',
      )}
    >
      <div id={id}>
        <CellValue row={row} record={column.record} />
      </div>
      {merge?.choose && (
        <button
          type="button"
          aria-pressed={merge.is_kept}
          aria-label={t('core.record_comparison.keep_value_named', {
            record: role_label(t, column),
            field: row.descriptor.label,
          })}
          aria-describedby={id}
          title={t(merge.hint)}
          onClick={merge.choose}
          className="absolute inset-0 -outline-offset-2"
        />
      )}
    </div>
  );
}

function CellValue({ row, record }: { row: ComparisonRow; record: ComparisonRecord }) {
  const t = useTranslate();
  // A record may have no cell for a field that another record has. That case is treated as the
  // empty state and shows a dash.
  const cell = comparison_cell(record, row.champ.code);
  const state = cell?.state ?? 'empty';
  // Needs an entry for each state other than value, since the state is used directly as the key
  // below.
  const placeholders = {
    empty: '—',
    pending_processing: t('core.record_comparison.pending'),
    not_readable: t('core.record_comparison.unreadable'),
  };
  // The pencil marks human values on existing records only, whatever the state of the cell. The
  // truncation note needs a shown value, the truncated flag and a known total; if the total is
  // undefined, the value appears without the note.
  return (
    <>
      <div className="flex items-start justify-between gap-1">
        {state === 'value' ? (
          <FieldCell descriptor={row.descriptor} value={cell?.value} place="inspector" />
        ) : (
          <span
            title={state === 'not_readable' ? t('core.record_comparison.unreadable_title') : undefined}
            className="py-1 text-text-secondary"
          >
            {placeholders[state]}
          </span>
        )}
        {record.role === 'existing' && cell?.human && (
          <span title={t('core.record_comparison.human')} className="shrink-0 pt-2 text-text-secondary">
            <Icon.Pencil className="size-3" />
            <span className="sr-only">{t('core.record_comparison.human')}</span>
          </span>
        )}
      </div>
      {state === 'value' && cell?.truncated && cell.total !== undefined && (
        <p className="pb-1 text-meta text-text-secondary">
          {t('core.record_comparison.truncated', { count: cell.total })}
        </p>
      )}
    </>
  );
}
