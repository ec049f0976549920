import type { ReactNode } from 'react';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import type { MaybeObject, ObjectAction } from './object-actions.ts';

type ObjectActionProps = {
  /** Nothing is drawn when the object's menu doesn't declare the action. */
  action: ObjectAction | undefined;
  entity_ref: MaybeObject;
  children: ReactNode;
};

export type ObjectActionMenuItemProps = ObjectActionProps & {
  /** Passed to the action when the item is chosen. */
  value?: unknown;
  disabled?: boolean;
  data_slot?: string;
  data_format?: string;
};

/** Stays in the menu, disabled, while the action can't be run. */
export function ObjectActionMenuItem({
  action,
  entity_ref,
  value,
  disabled = false,
  data_slot,
  data_format,
  children,
}: ObjectActionMenuItemProps) {
  if (!action) return null;
  return (
    <DropdownMenu.Item
      data-slot={data_slot ?? `entity-action-${action.id}`}
      data-format={data_format}
      disabled={disabled || !is_available(action, entity_ref)}
      onSelect={() => action.run_value?.(entity_ref, value)}
    >
      {children}
    </DropdownMenu.Item>
  );
}

export type ObjectActionRadioGroupProps = ObjectActionProps & {
  value: string | undefined;
  /** The action's value for a choice; the choice itself when absent. */
  to_value?: (choice: string) => unknown;
};

export function ObjectActionRadioGroup({ action, entity_ref, value, to_value, children }: ObjectActionRadioGroupProps) {
  if (!action || !is_available(action, entity_ref)) return null;
  const choose = (choice: string) => action.run_value?.(entity_ref, to_value ? to_value(choice) : choice);
  return (
    <DropdownMenu.RadioGroup value={value} onValueChange={choose}>
      {children}
    </DropdownMenu.RadioGroup>
  );
}

export type ObjectActionSwitchItemProps = ObjectActionProps & {
  checked: boolean;
  /** The action's value for a state of the switch; the state itself when absent. */
  to_value?: (on: boolean) => unknown;
  data_slot?: string;
  data_key?: string;
};

/** Leaves the menu open, so that several switches can be set in a row. */
export function ObjectActionSwitchItem({
  action,
  entity_ref,
  checked,
  to_value,
  data_slot,
  data_key,
  children,
}: ObjectActionSwitchItemProps) {
  if (!action || !is_available(action, entity_ref)) return null;
  const toggle = (on: boolean) => action.run_value?.(entity_ref, to_value ? to_value(on) : on);
  return (
    <DropdownMenu.SwitchItem
      {...(data_slot && { 'data-slot': data_slot })}
      data-key={data_key}
      checked={checked}
      onSelect={(event) => event.preventDefault()}
      onCheckedChange={(state) => toggle(state === true)}
    >
      {children}
    </DropdownMenu.SwitchItem>
  );
}

function is_available(action: ObjectAction, object: MaybeObject): boolean {
  return action.available(object) === true;
}
