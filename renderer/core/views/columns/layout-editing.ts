/*
 * Turns drags, arrow keys and menu choices into new column layouts and passes them to the panel's
 * change handler. Drops, arrow moves and the menu's move values meet in `apply_move`, which checks
 * them with `accepts`, writes the layout, announces the result and then places the focus. Renames
 * and format changes write directly. The hook keeps no layout of its own: each render derives it
 * from the panel, so a change shows once the panel supplies the new layout.
 */
import { cut_text } from '#contract/kit/text-limits.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { OBJECT_ACTION_IDS, type ViewRef } from '#renderer/manifest/runtime/object-actions.ts';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { is_layout_block, normalize_column_layout } from '../model/column-layout.ts';
import { find_field } from '../model/field-descriptor.ts';
import type { ColumnFormat } from '../model/types.ts';
import { is_one_of, is_record } from '../model/unknown-values.ts';
import { MAX_KEY_LENGTH } from '../model/view-config.ts';
import { entry_columns } from './column-catalogue.ts';
import { useLayoutDrag } from './layout-drag.ts';
import {
  arrow_moves,
  is_group_id,
  item_covers,
  item_entry_id,
  type LayoutMove,
  move_column,
  move_group,
  with_format,
} from './layout-drop.ts';
import type { Panel } from './panel-state.ts';

export type LayoutEditing = ReturnType<typeof useLayoutEditing>;

/** No saved view is meant, so the menu's action runs its handler and sends nothing to the back end. */
export const ANONYMOUS_VIEW: ViewRef = {
  kind: 'view',
  id: '',
  title: '',
  resource_kind: '',
  source: 'system',
  can_manage: true,
};

/**
 * The zones that a menu value may name; `run_menu_action` ignores a move with another one.
 */
const ZONES = ['before', 'after', 'center', 'root'] as const;

/** The changes that can be made to a column layout. Each one writes the complete new layout. */
export function useLayoutEditing(panel: Panel) {
  const t = useTranslate();
  const { actionsFor, errorToast } = useObjectActions('columns-menu-error');
  // Undefined when the panel is read-only or has no change handler; `editable` and the guards
  // below rest on this one value.
  const write = panel.read_only ? undefined : panel.on_column_layout_change;
  const stored = panel.column_layout ?? [];
  const columns = panel.allRows.flatMap(entry_columns);
  // Moves and renames work on the normalized layout, while `set_format` also needs `stored`, which
  // may name columns that are absent here.
  const { layout } = normalize_column_layout(stored, columns);
  const groups = layout.filter(is_layout_block);
  const groups_locked = panel.is_searching || panel.renamed_group !== null;

  // The identity column never moves. Other columns are accepted wherever they land, but a group
  // needs a move that changes the layout, and none is accepted during a search or a rename.
  function accepts(move: LayoutMove): boolean {
    if (move.source === panel.identityKey) return false;
    return !is_group_id(move.source) || (!groups_locked && move_group(layout, move, panel.identityKey) !== null);
  }

  function apply_move(move: LayoutMove) {
    if (!write || !accepts(move)) return;
    const { source } = move;

    if (is_group_id(source)) {
      // `accepts` has already found this result non-null, so the fallback is there for the type.
      write(move_group(layout, move, panel.identityKey) ?? layout);
      const name = groups.find((group) => item_entry_id(group) === source)?.label;
      panel.announce(t('core.columns_menu_grouping.group_move_named', { name }));
    } else {
      const moved = move_column(layout, move, (number) => t('core.columns_menu_grouping.new_group_named', { number }));
      write(moved.layout);
      const name = find_field(columns, source)?.label ?? source;
      panel.announce(t('core.columns_menu_grouping.column_move_named', { name }));

      // A column dropped onto another has made a group: the keyboard grab ends and the name field
      // of the group opens. The return skips the focus calls below, which would compete with that
      // field.
      if (moved.new_group !== undefined) {
        panel.set_grabbed(null);
        panel.set_renamed_group(moved.new_group);
        return;
      }
      // The grip that the keyboard holds must not disappear into a collapsed group.
      const holder = moved.layout.find((item) => item_covers(item, source));
      if (holder && panel.grabbed === source) panel.set_block_collapsed(item_entry_id(holder), false);
    }

    // A keyboard move keeps the focus on the grip so that the next arrow key continues it; other
    // moves go to the row's actions button.
    if (panel.grabbed === source) panel.focus_grip(source);
    else panel.focus_actions(source);
  }

  function run_menu_action(value: unknown) {
    // The value arrives untyped through the action system, so its shape is checked before it
    // becomes a rename or a move.
    if (panel.read_only || !is_record(value)) return;
    const { rename, source, target, zone } = value;
    if (typeof rename === 'string') panel.rename_after_menu(rename);
    else if (typeof source === 'string' && typeof target === 'string' && is_one_of(ZONES, zone)) {
      apply_move({ source, target, zone });
    }
  }

  const actions = actionsFor(ANONYMOUS_VIEW, {
    object_actions: { [OBJECT_ACTION_IDS.view_columns]: (_view, _answer, value) => run_menu_action(value) },
  });

  return {
    editable: write !== undefined,
    groups,
    groups_locked,
    menu_action: actions.find(({ id }) => id === OBJECT_ACTION_IDS.view_columns),
    errorToast,
    drag: useLayoutDrag({ list: panel.list, accepts, onDrop: apply_move }),

    move_by_arrow(source: string, key: string) {
      // The candidates come nearest first, so a group skips the places that `accepts` refuses and
      // takes the next one that works.
      const move = arrow_moves(panel.allRows, source, key).find(accepts);
      if (move) apply_move(move);
    },
    rename(group: string, typed: string) {
      if (!write || !groups.some((item) => item.group === group)) return;
      // A group with a longer name would be dropped when the view is read back.
      const name = cut_text(typed, MAX_KEY_LENGTH);
      // Only the label changes. The `group` key stays, so ids built from it still find the group
      // after the rename.
      write(layout.map((item) => (is_layout_block(item) && item.group === group ? { ...item, label: name } : item)));
      panel.announce(t('core.columns_menu_grouping.group_renamed_named', { name }));
    },
    /** A member has the format of its group. */
    format_of: (id: string): ColumnFormat => layout.find((item) => item_covers(item, id))?.format ?? 'default',
    set_format(id: string, format: ColumnFormat) {
      write?.(with_format(stored, layout, id, format));
      panel.announce(t('core.columns_menu_grouping.format_changed'));
      panel.focus_actions(id);
    },
  };
}
