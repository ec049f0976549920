/*
 * Connects the columns panel of a view to its host. The hook keeps the search text and returns the
 * panel element with a function that empties that text. At each render the inner component builds
 * the model from the inputs, narrows its rows by the search and hands both to the panel. Changes
 * made there go to the host's callbacks and come back as new inputs.
 */
import { type PointerEvent, type ReactElement, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { start_pointer_reorder } from '#renderer/ui/pointer-reorder.ts';
import { COLUMN_SEARCH_THRESHOLD, search_entries } from './column-catalogue.ts';
import { build_columns_model, type ColumnsPanelInputs } from './columns-model.ts';
import { ColumnsPanel } from './columns-panel.tsx';

export type { ColumnsPanelInputs };

/** The columns panel of a view. Only the search text is kept here; the host stores every other change. */
export function useColumnsPanelController(inputs: ColumnsPanelInputs): {
  panel: ReactElement;
  clear_search: () => void;
} {
  const [search, set_search] = useState(inputs.initial_column_search ?? '');
  const clear_search = useCallback(() => set_search(''), []);
  return {
    panel: <ControlledColumnsPanel inputs={inputs} search={search} onSearchChange={set_search} />,
    clear_search,
  };
}

type ControlledColumnsPanelProps = {
  inputs: ColumnsPanelInputs;
  search: string;
  onSearchChange: (text: string) => void;
};

/** A component of its own, so that the entries are built only while the panel is shown. */
function ControlledColumnsPanel({ inputs, search, onSearchChange }: ControlledColumnsPanelProps) {
  const { column_count, place, ...model } = build_columns_model(inputs);
  const is_searchable = column_count > COLUMN_SEARCH_THRESHOLD;
  // With few columns the panel gets no search field, so text left over from a longer catalogue
  // must not go on hiding rows.
  const text = is_searchable ? search : '';
  const rows = text.trim() === '' ? model.allRows : search_entries(model.allRows, text);
  // The mode decides which callback has to exist before rows can be moved. A search also turns
  // moving off, because it hides some of the neighbours.
  const on_move = inputs.column_layout ? inputs.on_column_layout_change : inputs.onColumnOrderChange;

  // A drag outlives the render in which it began.
  const latest_place = useRef(place);
  // Without a dependency list this runs after every commit, so a running drag places against the
  // current entries, not those of its start.
  useLayoutEffect(() => {
    latest_place.current = place;
  });

  function start_drag(event: PointerEvent<HTMLElement>, key: string) {
    if (!inputs.onColumnOrderChange) return;
    start_pointer_reorder(event, {
      key,
      datasetKey: 'columnKey',
      exclude: model.identityKey,
      place: (...placement) => latest_place.current(...placement),
    });
  }

  return (
    <ColumnsPanel
      {...model}
      rows={rows}
      empty={rows.length === 0}
      search={is_searchable ? { value: search, onChange: onSearchChange } : undefined}
      reorderable={on_move !== undefined && text === ''}
      onDragStart={start_drag}
      announce={inputs.announce}
      read_only={inputs.read_only}
      read_only_message={inputs.read_only_message}
      column_layout={inputs.column_layout}
      on_column_layout_change={inputs.on_column_layout_change}
      relation_mode={inputs.relation_mode}
      on_relation_mode_change={inputs.on_relation_mode_change}
    />
  );
}
