import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DISABLED_CLASSES } from '#renderer/ui/disabled-classes.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';

/** `largeur` is a width class; the columns without one share the free width. */
export type RepeatableColumn = { cle: string; libelle?: string; largeur?: string };
/** One cell for each column, in the same order. */
export type RepeatableRow = { cle: string; retraitLabel?: string; cellules: readonly ReactNode[] };

type RepeatableRowsProps = {
  colonnes: readonly RepeatableColumn[];
  lignes: readonly RepeatableRow[];
  /** Without it rows cannot be removed. */
  onRetrait?: (key: string) => void;
  /** Without it there is no add button. */
  onAjouter?: () => void;
  ajouterLabel: string;
  /** What one row is called, for the remove button of a row that has no `retraitLabel`. */
  nomLigne: string;
  disabled?: boolean;
  disabledReason?: string;
  /** The prefix of every part's `data-slot`. */
  'data-slot'?: string;
  /** Shown between the rows and the add button. */
  children?: ReactNode;
};

const column_classes = ({ largeur }: RepeatableColumn) => (largeur ? `shrink-0 ${largeur}` : 'min-w-0 flex-1');
const repeatable_row_key = (row: RepeatableRow) => row.cle;
const has_column_label = (column: RepeatableColumn) => Boolean(column.libelle);

/** Edits a list of rows of cells: each row can be removed, and a button adds one. */
export function RepeatableRows(props: RepeatableRowsProps) {
  const { colonnes, lignes, onRetrait, onAjouter, disabled = false, 'data-slot': slot = 'repeatable-rows' } = props;
  const t = useTranslate();
  const box = useRef<HTMLDivElement>(null);
  const is_adding = useRef(false);

  // Whoever adds a row fills it next.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row may come later than the press
  useEffect(() => {
    if (!is_adding.current) return;
    is_adding.current = false;
    const rows = box.current?.querySelectorAll(`[data-slot="${slot}-ligne"]`) ?? [];
    rows[rows.length - 1]?.querySelector<HTMLElement>('input, textarea, button')?.focus();
  }, [lignes.length]);

  function render_row({ cle, retraitLabel, cellules }: RepeatableRow, index: number) {
    const label = retraitLabel ?? t('core.repeatable_rows.remove_named', { name: props.nomLigne, position: index + 1 });
    return (
      <div data-slot={`${slot}-ligne`} className="flex items-start gap-2">
        {colonnes.map((column, position) => (
          <div key={column.cle} data-slot={`${slot}-cellule-${column.cle}`} className={column_classes(column)}>
            {cellules[position]}
          </div>
        ))}
        {onRetrait && (
          <Tooltip.Root>
            <Tooltip.Trigger>
              <button
                type="button"
                data-slot={`${slot}-retrait`}
                aria-label={label}
                disabled={disabled}
                onClick={() => onRetrait(cle)}
                className={merge_classes(icon_button_classes({ sm: true }), 'mt-1 shrink-0')}
              >
                <Icon.Trash />
              </button>
            </Tooltip.Trigger>
            <Tooltip.Content>{label}</Tooltip.Content>
          </Tooltip.Root>
        )}
      </div>
    );
  }

  return (
    <div ref={box} data-slot={slot} className="flex flex-col gap-2">
      {colonnes.some(has_column_label) && (
        <div aria-hidden="true" data-slot={`${slot}-entetes`} className="flex gap-2">
          {colonnes.map((column) => (
            <RepeatableRowsHeading key={column.cle} column={column} />
          ))}
          {onRetrait && <span className="w-(--ibtn-sm-size) shrink-0" />}
        </div>
      )}
      {lignes.length > 0 && (
        <ListView
          virtualized={false}
          data-slot={`${slot}-liste`}
          listClassName="flex flex-col gap-2"
          items={lignes}
          getItemKey={repeatable_row_key}
          renderItem={render_row}
        />
      )}
      {props.children}
      {onAjouter && (
        <RepeatableRowsAddButton
          data-slot={`${slot}-ajouter`}
          disabled={disabled}
          title={disabled ? props.disabledReason : undefined}
          onClick={() => {
            is_adding.current = true;
            onAjouter();
          }}
        >
          {props.ajouterLabel}
        </RepeatableRowsAddButton>
      )}
    </div>
  );
}

function RepeatableRowsHeading({ column }: { column: RepeatableColumn }) {
  return <span className={`truncate text-small text-text-secondary ${column_classes(column)}`}>{column.libelle}</span>;
}

function RepeatableRowsAddButton({ children, ...attributes }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      {...attributes}
      className={merge_classes(
        'self-start rounded-sm py-1 text-small text-accent enabled:hover:underline',
        DISABLED_CLASSES,
      )}
    >
      <span aria-hidden="true">+ </span>
      {children}
    </button>
  );
}
