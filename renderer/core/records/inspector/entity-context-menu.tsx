/*
 * Wraps an element so that a right click opens the actions of the object it stands for. The
 * actions are first sorted into groups, which are drawn with separators between them, and each
 * entry runs its action on that object. The entry component is exported separately and can also be
 * drawn inside a dropdown menu.
 */
import { Fragment, type ReactElement } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ObjectAction, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import { ContextMenu } from '#renderer/ui/context-menu.tsx';
import type { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { group_record_actions } from '../slots/record-panel-entry.ts';

export type EntityContextMenuProps = {
  /** Null when no object is under the pointer. */
  entityRef: ObjectRef | null;
  actions: readonly ObjectAction[];
  /** The area that opens the menu. It must accept a ref. */
  children: ReactElement;
};

/** Gives an element the context menu of the object that it stands for. */
export function EntityContextMenu({ entityRef, actions, children }: EntityContextMenuProps) {
  // No object and no applicable action both give an empty list. The trigger is then disabled and
  // no content is drawn, so an empty menu cannot open.
  const groups = entityRef ? group_record_actions(entityRef, actions) : [];
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger disabled={groups.length === 0}>{children}</ContextMenu.Trigger>
      {entityRef && groups.length > 0 && (
        <ContextMenu.Content>
          {groups.map((group, index) => (
            <Fragment key={group[0]?.id}>
              {index > 0 && <ContextMenu.Separator />}
              {group.map((action) => (
                <EntityActionMenuItem key={action.id} action={action} object={entityRef} />
              ))}
            </Fragment>
          ))}
        </ContextMenu.Content>
      )}
    </ContextMenu.Root>
  );
}

type EntityActionMenuItemProps = {
  action: ObjectAction;
  object: ObjectRef;
  /** The item component of the enclosing menu. */
  as?: typeof ContextMenu.Item | typeof DropdownMenu.Item;
};

/**
 * `as` must be the item component of the menu around it; without it, the entry belongs to a
 * context menu.
 */
export function EntityActionMenuItem({ action, object, as: Item = ContextMenu.Item }: EntityActionMenuItemProps) {
  const t = useTranslate();
  const { id, label, icon: Glyph, destructive, danger } = action;
  // `available` may answer with this string besides true or false. Such an entry stays visible but
  // disabled, with a label that says so. A plain false is not handled here, so callers have to
  // leave those actions out beforehand, as the grouping above does.
  const coming_soon = action.available(object) === 'coming-soon';
  return (
    <Item
      data-slot={`entity-action-${id}`}
      disabled={coming_soon}
      className={destructive || danger ? 'text-error' : undefined}
      onSelect={() => action.run(object)}
    >
      <Glyph className="size-4" />
      {coming_soon ? t('core.entity_actions.coming_soon', { label }) : label}
    </Item>
  );
}
