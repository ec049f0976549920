/*
 * Dresses the Radix select in the application's styles and adds two things to it: finding options
 * whatever their accents, and columns of figures beside them. The content hands its headers down
 * through a context, and each item compares its cells with them to decide whether to draw and
 * speak them. Both the trigger and the content pass keydown through the same capture handler,
 * which works only because items register their text in the form that `comparable` gives. The
 * trigger's classes are a separate function, so other fields that open a list can look the same.
 */
import { Select as SelectPrimitive } from 'radix-ui';
import { type ComponentProps, type KeyboardEvent, useContext, useId } from 'react';
import { comparable } from '#contract/kit/letter-forms.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { MENU_COLLISION_PADDING } from './menu-classes.ts';
import { merge_classes } from './merge-classes.ts';
import {
  type SelectColumnCell,
  SelectColumnCells,
  type SelectColumns,
  SelectColumnsContext,
  SelectColumnsHeader,
  select_columns_style,
  spoken_columns,
} from './select-columns.tsx';

/** The look of a field that opens a list. `placeholder`: it shows an invitation instead of a value. */
export function select_trigger_classes({
  placeholder = false,
  className,
}: {
  placeholder?: boolean;
  className?: string;
} = {}): string {
  // Radix marks a trigger without a value with `data-placeholder`, which the variant picks up; a
  // field built on something else passes `placeholder` to get the same colour.
  return merge_classes(
    'inline-flex h-(--control-h) min-w-[11rem] cursor-default items-center justify-between gap-2 rounded-sm border border-border-strong bg-surface-raised px-3 py-1 text-start text-small text-text-primary transition-colors duration-fast hover:border-accent',
    '[&>span:first-child]:min-w-0 [&>span:first-child]:truncate',
    DISABLED_CLASSES,
    'data-placeholder:text-text-secondary',
    placeholder && 'text-text-secondary',
    className,
  );
}

/**
 * The primitive finds an option by its first letters. Options are known to it without accents, so a typed "é" becomes "e". A blank
 * becomes one that doesn't scroll the list away from the option that was found.
 */
function type_without_accent(event: KeyboardEvent<HTMLElement>): void {
  // Named keys such as "Enter" or "ArrowDown" are longer than one character and give no letters,
  // so they pass untouched.
  const letters = event.key.length === 1 ? comparable(event.key) : '';
  // "E" becomes "e", equal to its lower case, and passes. "é" becomes "e", which differs, and is
  // replaced. A blank is replaced only when the user typed it: the one dispatched below is not
  // trusted, so it passes here instead of being replaced without end.
  const is_plain = letters === event.key.toLowerCase() && !(letters === ' ' && event.isTrusted);
  // Ctrl and Meta combinations are shortcuts, not typing.
  if (letters === '' || is_plain || event.ctrlKey || event.metaKey) return;
  // The original key must not reach the primitive as well, or it would add a letter that no option
  // contains. For a blank, this also cancels the browser's own scrolling.
  event.preventDefault();
  event.stopPropagation();
  // One character can give several letters, as "œ" gives "o" then "e". Each starts from the same
  // target and comes back through this handler, where it must count as plain.
  for (const key of letters)
    event.target.dispatchEvent(new window.KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
}

/**
 * `props` come after the key handler, so a caller's own `onKeyDownCapture` replaces it and accents
 * are no longer converted on the trigger. The same holds for the content.
 */
export function SelectTrigger({ className, ...props }: ComponentProps<typeof SelectPrimitive.Trigger>) {
  return (
    <SelectPrimitive.Trigger
      data-slot="trigger"
      onKeyDownCapture={type_without_accent}
      {...props}
      className={select_trigger_classes({ className })}
    />
  );
}

export type SelectContentProps = ComponentProps<typeof SelectPrimitive.Content> & {
  columns?: SelectColumns;
};

const SCROLL_BUTTON_CLASSES = 'flex h-6 cursor-default items-center justify-center text-small text-text-secondary';

export function SelectContent({
  position = 'popper',
  sideOffset = 4,
  columns,
  style,
  className,
  children,
  ...props
}: SelectContentProps) {
  // Without headers the list is an ordinary one, and a caption given alone isn't shown either.
  const headers = columns?.headers ?? [];
  const has_columns = headers.length > 0;
  // The column template is set as a variable on the content, so the header row and the options
  // inherit the same widths and stay aligned. The caller's `style` is spread after it and can
  // override the variables.
  return (
    <SelectPrimitive.Portal>
      <SelectPrimitive.Content
        data-slot="content"
        onKeyDownCapture={type_without_accent}
        position={position}
        sideOffset={sideOffset}
        collisionPadding={MENU_COLLISION_PADDING}
        {...props}
        style={has_columns ? { ...select_columns_style(headers.length), ...style } : style}
        className={merge_classes(
          'z-popover min-w-(--radix-select-trigger-width) overflow-hidden rounded-md border border-border-strong bg-surface-elevated shadow-md',
          size_classes(has_columns, position === 'popper'),
          className,
        )}
      >
        <SelectPrimitive.ScrollUpButton data-slot="scroll-up" className={SCROLL_BUTTON_CLASSES}>
          ▲
        </SelectPrimitive.ScrollUpButton>
        <SelectPrimitive.Viewport data-slot="viewport" className={has_columns ? 'scroll-pt-8 p-1' : 'scroll-py-6 p-1'}>
          <SelectColumnsContext value={headers}>
            {columns && has_columns && <SelectColumnsHeader columns={columns} />}
            {children}
          </SelectColumnsContext>
        </SelectPrimitive.Viewport>
        <SelectPrimitive.ScrollDownButton data-slot="scroll-down" className={SCROLL_BUTTON_CLASSES}>
          ▼
        </SelectPrimitive.ScrollDownButton>
      </SelectPrimitive.Content>
    </SelectPrimitive.Portal>
  );
}

/**
 * Radix measures the room beside the trigger only in the `popper` position, so the other position
 * must do without the `available` variables.
 */
function size_classes(has_columns: boolean, beside_trigger: boolean): string {
  if (!has_columns) {
    // The smaller limit wins: with 10rem of room the list is 10rem high, with 40rem it stops at
    // 18rem and scrolls.
    return beside_trigger
      ? 'max-h-[min(18rem,var(--radix-select-content-available-height,18rem))] max-w-[min(30rem,var(--radix-select-content-available-width))]'
      : 'max-h-[18rem]';
  }
  // With columns the height may take all the measured room; `--select-columns-max-h` steps in only
  // where that measure is not set. The width comes from `select_columns_style`.
  return beside_trigger
    ? 'max-h-[var(--radix-select-content-available-height,var(--select-columns-max-h))] w-(--select-columns-w) max-w-(--radix-select-content-available-width)'
    : 'max-h-(--select-columns-max-h) w-(--select-columns-w)';
}

export type SelectItemProps = ComponentProps<typeof SelectPrimitive.Item> & {
  /** One cell for each header of the content; otherwise they are not shown. */
  columns?: readonly SelectColumnCell[];
};

export function SelectItem({ columns, className, children, textValue, ...props }: SelectItemProps) {
  const t = useTranslate();
  const name_id = useId();
  const headers = useContext(SelectColumnsContext);
  // Cells are matched to headers by place, so a different count would put figures under the wrong
  // header. One cell for two headers gives a plain row, as does an item in a list without columns.
  const cells = columns && headers.length > 0 && columns.length === headers.length ? columns : undefined;
  // The option is named by the span that holds its text and the spoken cells; the drawn cells are
  // hidden from assistive technologies, so nothing is read twice. "Étudiant" is registered without
  // its accent, to match what the key handler lets through. Children that aren't a plain string
  // need a `textValue` for this.
  return (
    <SelectPrimitive.Item
      data-slot="item"
      aria-labelledby={name_id}
      textValue={comparable(textValue ?? (typeof children === 'string' ? children : ''))}
      {...props}
      className={merge_classes(
        'cursor-default select-none items-center rounded-sm px-2 py-1 text-small text-text-primary transition-colors duration-fast',
        cells ? 'grid grid-cols-(--select-columns-template)' : 'flex gap-2',
        'data-disabled:cursor-not-allowed data-disabled:opacity-60 data-highlighted:bg-accent-subtle data-[state=checked]:font-medium',
        className,
      )}
    >
      {/* The primitive repeats its item text inside the trigger, so the spoken cells stand beside it. */}
      <span id={name_id} className="min-w-0 wrap-break-word">
        <SelectPrimitive.ItemText>{children}</SelectPrimitive.ItemText>
        {cells && (
          <span data-slot="item-columns-spoken" className="sr-only">
            {`, ${spoken_columns(headers, cells, t)}`}
          </span>
        )}
      </span>
      {cells && <SelectColumnCells cells={cells} />}
    </SelectPrimitive.Item>
  );
}

/** Chooses one value from a short list. */
export const Select = {
  Root: SelectPrimitive.Root,
  Value: SelectPrimitive.Value,
  Icon: SelectPrimitive.Icon,
  Separator: SelectPrimitive.Separator,
  Trigger: SelectTrigger,
  Content: SelectContent,
  Item: SelectItem,
};
