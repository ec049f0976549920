import { Fragment, type ReactElement, type ReactNode } from 'react';
import { EntityActionMenuItem } from '#renderer/core/records/inspector/entity-context-menu.tsx';
import { group_record_actions } from '#renderer/core/records/slots/record-panel-entry.ts';
import type { ObjectAction, ObjectActionId, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';

type MenuProps = { actions: readonly ObjectAction[]; trigger: ReactElement };

/** All actions of one object. Without any, the trigger opens nothing. */
export function EntityActionMenu({ entityRef, actions, trigger }: MenuProps & { entityRef: ObjectRef }) {
  const groups = group_record_actions(entityRef, actions);
  if (groups.length === 0) return trigger;
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Content align="end">
        {groups.map((group, index) => (
          <Fragment key={group[0]?.id}>
            {index > 0 && <DropdownMenu.Separator />}
            {group.map((action) => (
              <EntityActionItem key={action.id} action={action} entityRef={entityRef} />
            ))}
          </Fragment>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

export function EntityActionItem({ action, entityRef }: { action: ObjectAction; entityRef: ObjectRef }) {
  return <EntityActionMenuItem action={action} object={entityRef} as={DropdownMenu.Item} />;
}

type EntityPickMenuProps = MenuProps & {
  entries: readonly { entityRef: ObjectRef; content: ReactNode }[];
  verb: ObjectActionId;
  empty: ReactNode;
  align?: 'start' | 'center' | 'end';
  onOpen?: () => void;
  /** Called before the action runs. */
  onPick?: (entityRef: ObjectRef) => void;
};

/** One action over a list of objects: choosing an entry runs it on that object. */
export function EntityPickMenu(props: EntityPickMenuProps) {
  const { entries, actions, verb, empty, align = 'start', trigger, onOpen, onPick } = props;
  const action = actions.find(({ id, capability }) => id === verb && capability);
  return (
    <DropdownMenu.Root onOpenChange={(open) => open && onOpen?.()}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Content align={align}>
        {entries.length === 0 && <DropdownMenu.Item disabled>{empty}</DropdownMenu.Item>}
        {entries.map(({ entityRef, content }) => (
          <DropdownMenu.Item
            key={entityRef.id}
            data-slot={`entity-action-${verb}`}
            textValue={entityRef.title}
            disabled={!action?.appliesTo(entityRef) || action.available(entityRef) !== true}
            onSelect={() => {
              onPick?.(entityRef);
              void action?.run(entityRef);
            }}
          >
            {content}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
