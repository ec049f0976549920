/*
 * Renders the flat column order, where members of a field family can sit together in a folder.
 * Rows and folders compute nothing about the new order: they call the panel's setters with an
 * index or a key, and the panel supplies the resulting rows. Menu actions that join, leave,
 * regroup or separate follow one sequence, which is to request the focus, change the order and
 * announce the result. Keyboard moves go through `OrderGrip`, which changes the order first and
 * then returns the focus to the grip.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { type ColumnEntry, layout_item_id } from '../model/column-layout.ts';
import { FIELD_FAMILIES, family_icon, field_family } from '../model/field-families.ts';
import type { FieldDescriptor, FieldFamily } from '../model/types.ts';
import { entry_label } from './column-catalogue.ts';
import { all_members, ColumnBlock, ColumnGrip, ColumnRow, ColumnRowActionsMenu, PinMenuItem } from './column-rows.tsx';
import type { Panel } from './panel-state.ts';

type FolderEntry = Extract<ColumnEntry, { kind: 'folder' }>;

/** The rows of a view without a layout: a flat order, in which merged field families form folders. */
export function ColumnOrderList({ panel }: { panel: Panel }) {
  // The index counts rows at the top level, folders included as one each, and is what
  // `setColumnRowOrder` receives. Group entries render nothing in this list.
  return panel.rows.map((entry, index) => {
    const id = layout_item_id(entry);
    if (entry.kind === 'column')
      return <OrderedColumn key={id} panel={panel} column={entry.descriptor} index={index} />;
    return entry.kind === 'folder' && <Folder key={id} panel={panel} entry={entry} index={index} />;
  });
}

function OrderedColumn({ panel, column, index }: { panel: Panel; column: FieldDescriptor; index: number }) {
  const t = useTranslate();
  const { key, label: name } = column;
  const is_identity = key === panel.identityKey;
  const pin = panel.pinOf(column);
  const offer = folder_offer(panel, column);
  const cannot_hide = t('core.view_toolbar.cannot_hide');

  // The first reason that applies wins: identity, then a column that cannot be hidden, then one
  // that a colour rule keeps out of its folder.
  function hint() {
    if (is_identity) return t('core.view_toolbar.identity');
    if (column.non_masquable) return cannot_hide;
    return panel.forcedKeys.has(key) ? t('core.columns_menu_grouping.forced_by_color_rule') : undefined;
  }

  // The reason that a column cannot be hidden takes precedence over its pinned state, so a frozen
  // column of that kind is not named as pinned.
  function switch_name() {
    if (column.non_masquable) return `${name} — ${cannot_hide}`;
    return pin?.frozen ? `${name} ${t('core.view_toolbar.pinned')}` : name;
  }

  const grip = !is_identity && panel.can_move && (
    <OrderGrip panel={panel} id={key} name={name} onMove={(offset) => panel.setColumnRowOrder(index, offset)} />
  );
  // The separator needs both parts, so it never stands at the edge of the menu. Without a pin or
  // an offer there is no menu.
  const menu = !is_identity && (pin || offer) && (
    <ColumnRowActionsMenu panel={panel} id={key} name={name}>
      {pin && <PinMenuItem panel={panel} id={key} pin={pin} />}
      {pin && offer && <DropdownMenu.Separator />}
      {offer && <FolderOfferItem panel={panel} column={column} {...offer} />}
    </ColumnRowActionsMenu>
  );
  return <ColumnRow panel={panel} column={column} hint={hint()} switchName={switch_name()} grip={grip} menu={menu} />;
}

type FolderOffer = { family: FieldFamily; action: 'join' | 'regroup' };

/** A standalone member may join its folder. Without a folder, the first of several may bring them all back into one. */
function folder_offer(panel: Panel, column: FieldDescriptor): FolderOffer | null {
  // Forced columns have no offer, because a colour rule holds them outside the folder. The same
  // goes for columns without a family and for a panel with grouping turned off.
  const family = panel.groupingEnabled && !panel.forcedKeys.has(column.key) ? field_family(column) : null;
  if (!family) return null;
  // `allRows` is searched rather than `rows`, so a folder that the search has filtered out still
  // counts as existing.
  if (panel.allRows.some((entry) => entry.kind === 'folder' && entry.family === family)) {
    return { family, action: 'join' };
  }
  const standalone = panel.allRows
    .flatMap((entry) => (entry.kind === 'column' ? entry.descriptor : []))
    .filter((other) => field_family(other) === family && !panel.forcedKeys.has(other.key));
  // With standalone members A, B and C of one family and no folder, A alone offers to regroup. A
  // family with one such member offers nothing, as there is nothing to bring together.
  return standalone.length > 1 && standalone[0]?.key === column.key ? { family, action: 'regroup' } : null;
}

function FolderOfferItem({ panel, column, family, action }: FolderOffer & { panel: Panel; column: FieldDescriptor }) {
  const t = useTranslate();
  const names = { family: FIELD_FAMILIES[family].label, name: column.label };

  // The column keeps its key when it becomes a member, so the focus can be requested under the
  // same id.
  function join() {
    panel.focus_actions(column.key);
    panel.setColumnIntoGroup(column);
    panel.announce(t('core.columns_menu_grouping.joined_named', names));
  }

  function regroup() {
    // This row moves into a folder that does not exist yet, so the focus is aimed at the folder's
    // id, computed from an entry built here with no members.
    panel.focus_actions(layout_item_id({ kind: 'folder', family, members: [] }));
    panel.setColumnFamilyRegrouped(family);
    panel.announce(t('core.columns_menu_grouping.regrouped_named', names));
  }

  return action === 'join' ? (
    <DropdownMenu.Item onSelect={join}>{t('core.columns_menu_grouping.add_to_group_named', names)}</DropdownMenu.Item>
  ) : (
    <DropdownMenu.Item onSelect={regroup}>{t('core.columns_menu_grouping.regroup_named', names)}</DropdownMenu.Item>
  );
}

function Folder({ panel, entry, index }: { panel: Panel; entry: FolderEntry; index: number }) {
  const t = useTranslate();
  const id = layout_item_id(entry);
  const name = entry_label(entry);
  // The pin state covers the folder's members together, so the menu has one pin item for all of
  // them.
  const pin = panel.pinOfFolder(all_members(panel, entry));

  function separate() {
    // The folder is about to go, and its menu button with it, so the focus goes to its first
    // member. The folder's own id is the fallback for an empty member list.
    panel.focus_actions(entry.members[0]?.key ?? id);
    panel.setColumnFamilySeparated(entry.family);
    panel.announce(t('core.columns_menu_grouping.separated_named', { family: name }));
  }

  const grip = panel.can_move && (
    <OrderGrip panel={panel} id={id} name={name} onMove={(offset) => panel.setColumnRowOrder(index, offset)} />
  );
  const menu = (
    <ColumnRowActionsMenu panel={panel} id={id} name={name}>
      {pin && <PinMenuItem panel={panel} id={id} pin={pin} />}
      {pin && <DropdownMenu.Separator />}
      <DropdownMenu.Item onSelect={separate}>{t('core.columns_menu_grouping.separate_all')}</DropdownMenu.Item>
    </ColumnRowActionsMenu>
  );
  return (
    <ColumnBlock panel={panel} entry={entry} icon={family_icon(entry.family)} grip={grip} menu={menu}>
      {entry.members.map((column) => (
        <FolderMember key={column.key} panel={panel} family={entry.family} column={column} />
      ))}
    </ColumnBlock>
  );
}

/**
 * A member's menu offers the way out but no pin item; pinning is offered on the folder, for its
 * members together.
 */
function FolderMember({ panel, family, column }: { panel: Panel; family: FieldFamily; column: FieldDescriptor }) {
  const t = useTranslate();
  const { key, label: name } = column;
  const names = { family: FIELD_FAMILIES[family].label, name };

  function leave() {
    panel.focus_actions(key);
    panel.setColumnOutOfGroup(column);
    panel.announce(t('core.columns_menu_grouping.exited_named', names));
  }

  // A member moves by family and key instead of by row index, because its place is counted inside
  // the folder.
  const grip = panel.can_move && (
    <OrderGrip
      panel={panel}
      id={key}
      name={name}
      onMove={(offset) => panel.setColumnMemberOrder(family, key, offset)}
    />
  );
  const menu = (
    <ColumnRowActionsMenu panel={panel} id={key} name={name}>
      <DropdownMenu.Item onSelect={leave}>{t('core.columns_menu_grouping.exit_group_named', names)}</DropdownMenu.Item>
    </ColumnRowActionsMenu>
  );
  return <ColumnRow panel={panel} column={column} blockName={names.family} grip={grip} menu={menu} />;
}

type OrderGripProps = { panel: Panel; id: string; name: string; onMove: (offset: number) => void };

/**
 * Shared by columns, folders and members, which differ only in what `onMove` changes. A pointer
 * drag bypasses `onMove` and goes to the panel's own `onDragStart` with the id.
 */
function OrderGrip({ panel, id, name, onMove }: OrderGripProps) {
  const t = useTranslate();
  return (
    <ColumnGrip
      panel={panel}
      id={id}
      onPointerDown={(event) => panel.onDragStart(event, id)}
      onArrow={(key) => {
        // This list has no sideways moves, so the left and right arrows end here without a change
        // or an announcement.
        if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
        // The offset is one step: from index 3, the up arrow passes -1 and asks for index 2.
        onMove(key === 'ArrowUp' ? -1 : 1);
        // The focus is requested again after the move so that the next arrow key reaches the same
        // grip at its new place.
        panel.focus_grip(id);
        panel.announce(t('core.columns_menu_grouping.column_move_named', { name }));
      }}
    />
  );
}
