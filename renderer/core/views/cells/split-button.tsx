import type { ReactNode, Ref } from 'react';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

export type SplitButtonProps = {
  label: ReactNode;
  onMain: () => void;
  menuLabel: string;
  /** The items of the menu. */
  menu: ReactNode;
  disabled?: boolean;
  menuDisabled?: boolean;
  mainRef?: Ref<HTMLButtonElement>;
  busy?: boolean;
  className?: string;
};

/** A button joined to a menu of related actions. */
export function SplitButton(props: SplitButtonProps) {
  const { label, onMain, menuLabel, menu, disabled = false, menuDisabled = disabled, mainRef, busy = false } = props;
  return (
    <span data-slot="split-button" className={merge_classes('inline-flex', props.className)}>
      <Button
        ref={mainRef}
        size="sm"
        data-slot="split-button-main"
        disabled={disabled}
        aria-busy={busy || undefined}
        onClick={onMain}
        className="rounded-e-none hover:z-1 focus-visible:z-1"
      >
        {label}
      </Button>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild disabled={menuDisabled}>
          <Button size="sm" data-slot="split-button-menu" aria-label={menuLabel} className="-ms-px rounded-s-none px-1">
            <Icon.ChevronDown className="size-4" />
          </Button>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="end">{menu}</DropdownMenu.Content>
      </DropdownMenu.Root>
    </span>
  );
}
