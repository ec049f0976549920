import { useEffect, useRef, useState } from 'react';
import { layout_item_id } from '../model/column-layout.ts';
import { entry_holds } from './column-catalogue.ts';
import type { ColumnsPanelProps } from './panel-props.ts';

/** The panel's props together with its own state, as its rows receive them. */
export type Panel = ReturnType<typeof usePanelState>;

type FocusRequest = { id: string; control: 'grip' | 'actions' };

/** What is collapsed, grabbed or being renamed, and where the focus goes. All of it is lost when the panel closes. */
export function usePanelState(props: ColumnsPanelProps) {
  const list = useRef<HTMLDivElement>(null);
  const [collapsed, set_collapsed] = useState<Readonly<Record<string, boolean>>>({});
  const [grabbed, set_grabbed] = useState<string | null>(null);
  const [renamed_group, set_renamed_group] = useState<string | null>(null);
  const [focus_request, set_focus_request] = useState<FocusRequest | null>(null);
  const open_menu = useRef<{ gave_focus_away?: boolean; pending_rename?: string }>({});

  // A moved row may be a new element, so it is looked up once the list has been drawn again.
  const holder = focus_request && props.allRows.find((entry) => entry_holds(entry, focus_request.id));
  const holder_id = holder ? layout_item_id(holder) : undefined;
  useEffect(() => {
    if (!focus_request) return;
    const timer = setTimeout(() => {
      if (list.current) focus_row(list.current, focus_request, holder_id);
      set_focus_request(null);
    });
    return () => clearTimeout(timer);
  }, [focus_request, holder_id]);

  return {
    ...props,
    list,
    is_searching: Boolean(props.search?.value),
    can_move: props.reorderable && !props.read_only,

    collapsed,
    set_block_collapsed: (id: string, value: boolean) => set_collapsed((current) => ({ ...current, [id]: value })),
    /** The row or block that was picked up with the keyboard. */
    grabbed,
    set_grabbed,
    /** The group whose name field is open. */
    renamed_group: props.allRows.some((entry) => entry.kind === 'group' && entry.group === renamed_group)
      ? renamed_group
      : null,
    set_renamed_group,

    focus_grip: (id: string) => set_focus_request({ id, control: 'grip' }),
    focus_actions(id: string) {
      open_menu.current.gave_focus_away = true;
      set_focus_request({ id, control: 'actions' });
    },
    /** An open menu would take the focus back from the name field, which would end the editing. */
    rename_after_menu(group: string) {
      open_menu.current.pending_rename = group;
    },
    on_menu_open() {
      open_menu.current = {};
    },
    on_menu_closed(event: Event) {
      const { gave_focus_away, pending_rename } = open_menu.current;
      open_menu.current = {};
      const name_field = list.current?.querySelector<HTMLElement>('[data-slot="column-block-name"] input');
      if (gave_focus_away || pending_rename !== undefined || name_field) event.preventDefault();
      if (pending_rename !== undefined) set_renamed_group(pending_rename);
      else name_field?.focus();
    },
  };
}

/** Falls back on the block of a collapsed member, then on the switch of a row that has no menu. */
function focus_row(list: HTMLElement, { id, control }: FocusRequest, holder_id: string | undefined): void {
  const find = (selector: string) => list.querySelector<HTMLElement>(selector);
  const row = `[data-column-key="${CSS.escape(id)}"]`;
  const actions_of = (row_id: string) => find(`[data-row-id="${CSS.escape(row_id)}"]`);
  const target =
    (control === 'grip' ? find(`${row} [data-slot="column-grip"]`) : actions_of(id)) ??
    actions_of(holder_id ?? id) ??
    find(`${row} [role="switch"]:enabled`);
  (target ?? list).focus();
  target?.scrollIntoView({ block: 'nearest' });
}
