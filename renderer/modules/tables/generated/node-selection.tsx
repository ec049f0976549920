import { type ComponentProps, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react';
import { annuaire_open_record, EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { outcome_of } from '#renderer/core/entities/entity-search.ts';
import { relation_table_key } from '#renderer/core/records/relations/relation-cells.ts';
import { type EditedRecord, EditedRecordContext } from '#renderer/core/views/cells/left-edits.ts';
import { find_field, is_column_visible } from '#renderer/core/views/model/field-descriptor.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import type { InspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';
import type { GeneratedFieldSet } from '../fields/generated-fields.ts';
import { PanelHandover } from '../sql/panel-handover.tsx';
import type { NodeColumns } from './node-columns.ts';
import { useForgetRecord, type WrittenAttribute } from './node-writes.ts';
import { GeneratedRowMetaPanel } from './row-meta-panel.tsx';
import { generated_row_id, generated_row_label } from './table-view-blocks.ts';
import type { GeneratedTableData } from './use-generated-table.ts';

/** A record that was opened by its own button, not only shown beside the rows, and that button. */
type Opening = { nonce: number; opener: Element };

/** A row is selected only once the server has logged that its record was opened. `report(null)` clears the last error. */
export function useNodeSelection(table_id: string, report: (error: unknown) => void) {
  const shell = useContext(ShellActionsContext);
  const [row, set_row] = useState<Row | null>(null);
  const [opening, set_opening] = useState<Opening>();
  const [focusTab, set_focus_tab] = useState<InspectorPanels['focusTab']>();
  const sequence = useRef(0);
  const forget = useForgetRecord(table_id);

  const select = useCallback(
    async (chosen: Row | null, opener?: Element | null) => {
      const request = ++sequence.current;
      if (!chosen) return set_row(null);
      report(null);
      const noeud_id = generated_row_id(chosen);
      const outcome = await outcome_of(() => annuaire_open_record({ noeud_id, table_id }));
      if (!outcome.ok && is_gone(outcome.error)) forget(noeud_id);
      if (request !== sequence.current) return;
      if (!outcome.ok) return report(outcome.error);
      set_row(chosen);
      // A user who has gone elsewhere meanwhile stays there.
      const { activeElement: focused } = document;
      set_opening(opener && focused === opener ? { nonce: request, opener } : undefined);
      set_focus_tab(focused?.closest('[data-slot="conversation-view"]') ? undefined : 'meta');
      shell?.setInspectorVisible(true);
    },
    [table_id, report, forget, shell],
  );
  return { row, id: row && generated_row_id(row), opening, focusTab, select };
}

const is_gone = (error: unknown) => error instanceof EntitesCapabilityError && error.code === 'not_found';

type SelectedRowPanelsProps = Pick<InspectorPanels, 'focusTab'> & {
  table: TableDeclaration;
  /** As it was when it was selected. */
  selected: Row;
  opening: Opening | undefined;
  data: GeneratedTableData;
  columns: NodeColumns;
  fieldSet: GeneratedFieldSet;
  onWrite: (written?: WrittenAttribute) => void;
  onError: (error: unknown) => void;
  onSelect: (row: Row | null) => unknown;
};

/** Shows the record of the selected row in the inspector. */
export function SelectedRowPanels(props: SelectedRowPanelsProps) {
  const { table, selected, opening, focusTab, data, columns, fieldSet, onWrite, onError, onSelect } = props;
  const { base, rows, relation_visibility } = columns;
  const { tables, descriptors, relations, cellules_incompletes, lecture } = columns.related;
  const { name_variant_keys } = data;
  const id = generated_row_id(selected);
  const row = useMemo(() => rows?.find((held) => held.noeud_id === id) ?? selected, [rows, id, selected]);

  // The page's read says nothing of a row that the user has paged away from.
  const is_read_by_page = columns.page_ids.includes(id) && !lecture.isError;
  const page_chargee = !is_read_by_page || !(lecture.isLoading || lecture.isPlaceholderData);
  const tables_lues = useMemo(() => {
    const is_shown = (table_id: string) => {
      const column = find_field(descriptors, relation_table_key(table_id));
      return column !== undefined && is_column_visible(column, relation_visibility);
    };
    return is_read_by_page ? tables.map((related) => related.id).filter(is_shown) : [];
  }, [is_read_by_page, tables, descriptors, relation_visibility]);

  const { data: variants, isLoading, isError, refetch } = data.name_variants;
  const name_variants = useMemo(
    () => ({ data: variants, isLoading, isError, refetch }),
    [variants, isLoading, isError, refetch],
  );

  const tab_id = useRecordPanelTabId();
  const edited_record = useCallback(
    () => ({ label: generated_row_label(row), tab_id, show: () => void onSelect(row) }),
    [row, tab_id, onSelect],
  );
  const panels = useMemo(
    (): InspectorPanels => ({
      mode: 'selection',
      subjectTitle: generated_row_label(row),
      focusTab,
      focusNonce: opening?.nonce,
      onClose: () => {
        if (opening?.opener instanceof HTMLElement) opening.opener.focus();
        onSelect(null);
      },
      meta: (
        <OpenedSheet
          key={id}
          opening={opening}
          editedRecord={edited_record}
          ligne={row}
          champs={base}
          table={table.id}
          ressource={table.id}
          table_declaration={table}
          projection_colonnes={fieldSet}
          name_variants={name_variants}
          name_variant_keys={name_variant_keys}
          tables={tables}
          tables_lues={tables_lues}
          relations_page={relations}
          cellules_incompletes_page={cellules_incompletes}
          page_chargee={page_chargee}
          on_ecriture={onWrite}
          on_erreur={onError}
        />
      ),
    }),
    [
      id,
      row,
      opening,
      edited_record,
      focusTab,
      base,
      table,
      fieldSet,
      name_variants,
      name_variant_keys,
      tables,
      tables_lues,
      relations,
      cellules_incompletes,
      page_chargee,
      onWrite,
      onError,
      onSelect,
    ],
  );
  return <PanelHandover panels={panels} />;
}

type OpenedSheetProps = ComponentProps<typeof GeneratedRowMetaPanel> & {
  opening?: Opening;
  editedRecord: () => EditedRecord;
};

/**
 * All rows stand between the button that opened the record and the record: the keyboard would need hundreds of steps to
 * reach it. So it takes the focus.
 */
function OpenedSheet({ opening, editedRecord, ...sheet }: OpenedSheetProps) {
  const place = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (opening && document.activeElement === opening.opener)
      place.current?.closest<HTMLElement>('[tabindex]')?.focus();
  }, [opening]);
  return (
    <>
      <span ref={place} hidden />
      <EditedRecordContext value={editedRecord}>
        <GeneratedRowMetaPanel {...sheet} />
      </EditedRecordContext>
    </>
  );
}
