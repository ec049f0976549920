/*
 * Renders the rows of a column layout, with the grip and the menu that each row may offer.
 * `ColumnLayoutEditor` calls `useLayoutEditing` once and hands the result down, so all rows share
 * one drag state and one set of write functions. Top-level columns and group members use the same
 * row component, and the presence of `group` decides what it offers. Grips call the editing
 * functions directly, while the move and rename items go through the object action that
 * `useLayoutEditing` handles.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ObjectActionMenuItem } from '#renderer/manifest/runtime/object-action-items.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { type ColumnEntry, layout_item_id } from '../model/column-layout.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { is_locked_column } from './column-catalogue.ts';
import { all_members, ColumnBlock, ColumnGrip, ColumnRow, ColumnRowActionsMenu, PinMenuItem } from './column-rows.tsx';
import { item_entry_id, type LayoutMove } from './layout-drop.ts';
import { ANONYMOUS_VIEW, type LayoutEditing, useLayoutEditing } from './layout-editing.ts';
import type { Panel } from './panel-state.ts';

type GroupEntry = Extract<ColumnEntry, { kind: 'group' }>;
type LayoutProps = { panel: Panel; editing: LayoutEditing };

/**
 * The values are the formats written to the layout, and 'default' is also what `format_of` answers
 * for an item without one.
 */
const FORMATS = [
  { value: 'default', label_key: 'core.columns_menu_grouping.format_default' },
  { value: 'chips', label_key: 'core.columns_menu_grouping.format_chip' },
  { value: 'text', label_key: 'core.columns_menu_grouping.format_text' },
] as const;

/** The rows of a view that has a layout: columns, and groups that the user makes, names and formats. */
export function ColumnLayoutEditor({ panel }: { panel: Panel }) {
  const editing = useLayoutEditing(panel);
  const shared = { panel, editing };
  return (
    <>
      {panel.rows.map((entry) => {
        const id = layout_item_id(entry);
        if (entry.kind === 'column') return <LayoutColumnRow key={id} {...shared} column={entry.descriptor} />;
        // A folder entry belongs to the flat order, so it gives `false` here and renders nothing.
        return entry.kind === 'group' && <LayoutGroup key={id} {...shared} entry={entry} />;
      })}
      {editing.errorToast}
    </>
  );
}

function LayoutColumnRow(props: LayoutProps & { column: FieldDescriptor; group?: GroupEntry }) {
  const { panel, editing, column, group } = props;
  const t = useTranslate();
  const id = column.key;
  // A locked column at the top level gets neither grip nor menu. Inside a group it keeps both,
  // since it may still need a way out.
  const is_fixed = !group && is_locked_column(column, panel.identityKey);
  const pin = id === panel.identityKey ? undefined : panel.pinOf(column);
  const offers_format = editing.editable && has_format(column);
  // For a column outside a group `group?.group` is undefined, so no group is filtered out and each
  // is offered as a destination.
  const other_groups = editing.groups.filter((other) => other.group !== group?.group);

  // An identity column inside a group is not fixed by the test above and can show a grip. The
  // check on pointer down keeps a drag from starting, and `accepts` refuses its arrow moves.
  const grip = panel.can_move && !is_fixed && (
    <ColumnGrip
      panel={panel}
      id={id}
      onPointerDown={(event) => id !== panel.identityKey && editing.drag.start(event, id)}
      onArrow={(key) => editing.move_by_arrow(id, key)}
    />
  );
  // The conditions mirror the items below, so a menu that would open empty is left out.
  const menu = !is_fixed && (pin || offers_format || group || other_groups.length > 0) && (
    <ColumnRowActionsMenu panel={panel} id={id} name={column.label}>
      {pin && <PinMenuItem panel={panel} id={id} pin={pin} />}
      {offers_format && <FormatSubmenu editing={editing} id={id} />}
      {group && (
        <LayoutMenuItem editing={editing} value={{ source: id, target: '', zone: 'root' }}>
          {t('core.columns_menu_grouping.exit_to_root')}
        </LayoutMenuItem>
      )}
      {other_groups.map((other) => (
        <LayoutMenuItem
          key={other.group}
          editing={editing}
          value={{ source: id, target: item_entry_id(other), zone: 'center' }}
        >
          {t('core.columns_menu_grouping.add_to_group_named', { family: other.label })}
        </LayoutMenuItem>
      ))}
    </ColumnRowActionsMenu>
  );
  // Gives `dragged` and `dropZone` for this id; a member row is matched by its own key, not by its
  // group's id.
  const look = editing.drag.look_of(id);
  return <ColumnRow panel={panel} column={column} blockName={group?.label} grip={grip} menu={menu} {...look} />;
}

function LayoutGroup({ panel, editing, entry }: LayoutProps & { entry: GroupEntry }) {
  const t = useTranslate();
  const id = layout_item_id(entry);
  const { group, label: name } = entry;
  const members = all_members(panel, entry);
  // During a search or a rename the grip stays visible but disabled. `accepts` applies the same
  // lock, so a move that arrives another way is refused too.
  const is_disabled = !panel.reorderable || editing.groups_locked;

  const title = {
    onCommit: editing.editable ? (new_name: string) => editing.rename(group, new_name) : undefined,
    label: t('core.columns_menu_grouping.rename_group_named', { name }),
    inputLabel: t('core.columns_menu_grouping.rename_group'),
    editing: panel.renamed_group === group,
    // The panel holds which group is being renamed, so one name field at most is open. Closing it
    // sets null, which also lifts the lock on moving groups.
    onEditingChange: (open: boolean) => panel.set_renamed_group(open ? group : null),
  };
  // The group that holds the identity column gets no grip, because `move_group` returns null for
  // it in each case.
  const grip = editing.editable && !members.some(({ key }) => key === panel.identityKey) && (
    <ColumnGrip
      panel={panel}
      id={id}
      label={t('core.columns_menu_grouping.group_drag_handle_named', { name })}
      disabled={is_disabled}
      onPointerDown={(event) => !is_disabled && editing.drag.start(event, id)}
      onArrow={(key) => editing.move_by_arrow(id, key)}
    />
  );
  // The rename item sends the group key rather than the entry id, as `rename` and `renamed_group`
  // both compare with `group`.
  const menu = editing.editable && (
    <ColumnRowActionsMenu panel={panel} id={id} name={name}>
      <LayoutMenuItem editing={editing} value={{ rename: group }}>
        {t('core.columns_menu_grouping.rename_group')}
      </LayoutMenuItem>
      {members.some(has_format) && <FormatSubmenu editing={editing} id={id} />}
    </ColumnRowActionsMenu>
  );

  const look = editing.drag.look_of(id);
  return (
    <ColumnBlock panel={panel} entry={entry} icon={Icon.Group} title={title} grip={grip} menu={menu} {...look}>
      {entry.members.map((column) => (
        <LayoutColumnRow key={column.key} panel={panel} editing={editing} column={column} group={entry} />
      ))}
    </ColumnBlock>
  );
}

/** Only a list of values can be shown either as chips or as text. */
function has_format({ type, cardinalite }: FieldDescriptor): boolean {
  // A 'text_array' column passes whatever its `cardinalite`, and a column of another type passes
  // when that is 'multiple'.
  return type === 'text_array' || cardinalite === 'multiple';
}

/**
 * `id` may be a column or a group. For a member, both reading and writing find the item that
 * covers it, which is the group, so a choice made on one member changes the format of the whole
 * group.
 */
function FormatSubmenu({ editing, id }: { editing: LayoutEditing; id: string }) {
  const t = useTranslate();
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger>{t('core.columns_menu_grouping.format')}</DropdownMenu.SubTrigger>
      <DropdownMenu.SubContent>
        <DropdownMenu.RadioGroup value={editing.format_of(id)}>
          {FORMATS.map(({ value, label_key }) => (
            <DropdownMenu.RadioItem key={value} value={value} onSelect={() => editing.set_format(id, value)}>
              {t(label_key)}
              <DropdownMenu.ItemIndicator />
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  );
}

/**
 * The two shapes that `run_menu_action` tells apart: a rename by group key, or a move with source,
 * target and zone.
 */
type LayoutMenuItemProps = { editing: LayoutEditing; value: LayoutMove | { rename: string }; children: string };

/**
 * The item carries data and no callback. Its action was made for `ANONYMOUS_VIEW`, so the same
 * reference is passed here.
 */
function LayoutMenuItem({ editing, value, children }: LayoutMenuItemProps) {
  return (
    <ObjectActionMenuItem action={editing.menu_action} entity_ref={ANONYMOUS_VIEW} value={value}>
      {children}
    </ObjectActionMenuItem>
  );
}
