import type { ComponentProps, KeyboardEvent, MouseEvent, PointerEvent, ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { GRIP_PLACEHOLDER_CLASS, ReorderGrip } from '#renderer/ui/reorder-grip.tsx';

export const CRITERION_LINE_CLASSES = 'flex items-center gap-2';

export type MoveOffset = -1 | 1;

/** Scrolls sideways when a line is wider than the panel. The padding leaves room for focus rings. */
export function CriteriaScroller({ children }: { children: ReactNode }) {
  return (
    <div data-slot="criteria-scroller" className="-m-1 overflow-x-auto p-1">
      <div className="w-max min-w-full">{children}</div>
    </div>
  );
}

type CriteriaListProps = ComponentProps<'div'> & { footer: ReactNode };

/** The lines of one list of criteria, above the buttons that add to it. */
export function CriteriaList({ footer, className, children, ...attributes }: CriteriaListProps) {
  return (
    <div
      data-criteria-list
      tabIndex={-1}
      {...attributes}
      className={merge_classes('flex flex-col gap-2 outline-none', className)}
    >
      {children}
      <div data-criteria-footer className="flex gap-1 empty:hidden">
        {footer}
      </div>
    </div>
  );
}

/** Wraps within the width that the rest of the panel asks for. */
export function EmptyCriteria({ children }: { children: string }) {
  return <p className="text-small text-text-secondary contain-inline-size">{children}</p>;
}

type CriterionDragHandleProps = {
  label: string;
  enabled: boolean;
  onPointerDown: (event: PointerEvent<HTMLElement>) => void;
  onMove: (offset: MoveOffset) => void;
};

export function CriterionDragHandle({ label, enabled, onPointerDown, onMove }: CriterionDragHandleProps) {
  const t = useTranslate();
  if (!enabled) return <span aria-hidden="true" className={GRIP_PLACEHOLDER_CLASS} />;

  function move_by_key(event: KeyboardEvent) {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    event.stopPropagation();
    onMove(event.key === 'ArrowUp' ? -1 : 1);
  }

  return (
    <ReorderGrip
      aria-label={t('core.criterion_block.drag_keyboard', { name: label })}
      title={t('core.criterion_block.drag_hint')}
      onPointerDown={onPointerDown}
      onKeyDown={move_by_key}
    />
  );
}

type AddCriterionButtonProps = {
  label: string;
  /** Why nothing can be added; it disables the button. */
  obstacle?: string;
  onAdd: () => void;
};

export function AddCriterionButton({ label, obstacle, onAdd }: AddCriterionButtonProps) {
  return (
    <Button
      variant="tertiary"
      size="sm"
      disabled={obstacle !== undefined}
      title={obstacle}
      onClick={(event) => {
        keep_focus_in_list(event);
        onAdd();
      }}
      className="whitespace-nowrap"
    >
      <Icon.Plus className="size-[14px]" />
      {label}
    </Button>
  );
}

type RemoveCriterionButtonProps = { label: string; title?: string; onRemove: () => void };

export function RemoveCriterionButton({ label, title = label, onRemove }: RemoveCriterionButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={title}
      onClick={(event) => {
        keep_focus_in_list(event);
        onRemove();
      }}
      className={merge_classes(icon_button_classes({ sm: true, destructive: true }), 'ms-auto me-0.5')}
    >
      <Icon.Trash />
    </button>
  );
}

/** A button that removes or disables itself hands the focus to the nearest list that remains. */
function keep_focus_in_list({ currentTarget: button }: MouseEvent<HTMLButtonElement>): void {
  const own_list = button.closest<HTMLElement>('[data-criteria-list]');
  const outer_list = own_list?.parentElement?.closest<HTMLElement>('[data-criteria-list]');
  setTimeout(() => {
    if (button.isConnected && !button.disabled) return;
    if (document.activeElement !== document.body && document.activeElement !== button) return;
    const list = own_list?.isConnected ? own_list : outer_list;
    (list?.querySelector<HTMLElement>(':scope > [data-criteria-footer] > :enabled') ?? list)?.focus();
  });
}
