import type { PointerEvent } from 'react';
import type { ColumnEntry } from '../model/column-layout.ts';
import type { ColumnLayoutItem, FieldDescriptor, FieldFamily, RelationMode } from '../model/types.ts';

export type PinState = { frozen: boolean; toggle: () => void };

/** What the controller hands from its host to the panel unchanged. */
export type ColumnsPanelHostProps = {
  /** With a layout the panel edits named groups and formats; without one, a flat order. */
  column_layout?: readonly ColumnLayoutItem[] | null;
  on_column_layout_change?: (layout: ColumnLayoutItem[]) => void;
  relation_mode?: RelationMode;
  on_relation_mode_change?: (mode: RelationMode) => void;
  announce: (text: string) => void;
  read_only?: boolean;
  read_only_message?: string;
};

export type ColumnsPanelProps = ColumnsPanelHostProps & {
  /** The entries that the search leaves. */
  rows: readonly ColumnEntry[];
  allRows: readonly ColumnEntry[];
  empty: boolean;
  search?: { value: string; onChange: (text: string) => void };
  /** The column that names the row: it is never hidden nor moved. */
  identityKey?: string;

  isVisible: (column: FieldDescriptor) => boolean;
  /** Some column that can be hidden is shown. */
  anyVisible: boolean;
  onToggleVisible: (column: FieldDescriptor, on: boolean) => void;
  onToggleVisibleMany?: (columns: readonly FieldDescriptor[], on: boolean) => void;
  onToggleAll: () => void;

  reorderable: boolean;
  setColumnRowOrder: (index: number, offset: number) => void;
  setColumnMemberOrder: (family: FieldFamily, key: string, offset: number) => void;
  onDragStart: (event: PointerEvent<HTMLElement>, id: string) => void;

  pinOf: (column: FieldDescriptor) => PinState | undefined;
  pinOfFolder: (members: readonly FieldDescriptor[]) => PinState | undefined;

  groupingEnabled: boolean;
  /** Family members that a colour rule keeps out of their folder. */
  forcedKeys: ReadonlySet<string>;
  setColumnOutOfGroup: (column: FieldDescriptor) => void;
  setColumnIntoGroup: (column: FieldDescriptor) => void;
  setColumnFamilySeparated: (family: FieldFamily) => void;
  setColumnFamilyRegrouped: (family: FieldFamily) => void;
};
