import type { ComponentProps, ReactNode } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { useKeptFocus } from './kept-focus.ts';
import { merge_classes } from './merge-classes.ts';
import { Tooltip } from './tooltip.tsx';

type ButtonVariant = 'primary' | 'secondary' | 'tertiary' | 'destructive' | 'icon';
type ButtonSize = 'sm' | 'md' | 'lg' | 'field';

export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant;
  /** Without effect on the icon variant. */
  size?: ButtonSize;
  /** Only for the icon variant. It describes the button; its name comes from `aria-label`. */
  tooltip?: ReactNode;
};

export const BUTTON_SIZE_CLASSES: Record<ButtonSize, string> = {
  sm: 'min-h-[max(var(--row-h),24px)] px-2 text-small',
  md: 'min-h-[calc(var(--row-h)+4px)] px-3 text-body',
  lg: 'min-h-[calc(var(--row-h)+12px)] px-4 text-body',
  // Doesn't shrink, since the field beside it takes all available width.
  field: 'min-h-(--control-h) shrink-0 px-3 text-body',
};

export const BUTTON_VARIANT_CLASSES: Record<Exclude<ButtonVariant, 'icon'>, string> = {
  primary: 'border-accent bg-accent text-text-inverse hover:border-accent-hover hover:bg-accent-hover',
  secondary: 'border-border-strong bg-surface-raised text-text-primary hover:border-accent hover:text-accent',
  tertiary: 'border-transparent text-text-primary hover:bg-accent-subtle',
  destructive: 'border-error bg-error text-text-inverse hover:opacity-90',
};

export function Button({
  variant = 'secondary',
  size = 'md',
  type = 'button',
  tooltip,
  className,
  ...given
}: ButtonProps) {
  const attributes = useKeptFocus(given);
  if (variant !== 'icon') {
    return (
      <button
        type={type}
        data-slot="button"
        data-variant={variant}
        className={merge_classes(
          'inline-flex cursor-default select-none items-center justify-center gap-1 rounded-sm border font-medium transition-colors duration-fast',
          DISABLED_CLASSES,
          BUTTON_SIZE_CLASSES[size],
          BUTTON_VARIANT_CLASSES[variant],
          className,
        )}
        {...attributes}
      />
    );
  }

  const button = (
    <button
      type={type}
      data-slot="button"
      data-variant={variant}
      className={merge_classes(icon_button_classes({ sm: true }), 'select-none', className)}
      {...attributes}
    />
  );
  if (!tooltip) return button;
  return (
    <Tooltip.Root>
      <Tooltip.Trigger>{button}</Tooltip.Trigger>
      <Tooltip.Content>{tooltip}</Tooltip.Content>
    </Tooltip.Root>
  );
}

/** The quiet hover of section bands and of icon buttons that should not draw the eye. */
export const QUIET_HOVER_CLASSES = 'hover:bg-text-primary/8 hover:text-text-primary';

export type IconButtonOptions = {
  /** Switched on: a pressed toggle, the current mode. */
  active?: boolean;
  /** For toolbars and headers. */
  sm?: boolean;
  /** For table rows, cells and chips; wins over `sm`. */
  row?: boolean;
  /** With `row`: the pointer target reaches 24 px. */
  row_hit?: boolean;
  /** Drawn over content, with its own border and fill. */
  detached?: boolean;
  destructive?: boolean;
  /** A tab of a strip: looks switched on by its own `data-state`, not by `active`. */
  tab?: boolean;
  quiet?: boolean;
  /** With `sm`: two glyphs side by side. */
  pair?: boolean;
  /** With `sm`: a glyph followed by a short text. */
  label?: boolean;
};

/** The look of a square glyph button, for any element that acts as one. */
export function icon_button_classes(options: IconButtonOptions = {}): string {
  const { active = false, sm = false, row = false, tab = false } = options;
  const plain_on_look = active && (sm || row) && !tab;
  return merge_classes(
    'inline-flex shrink-0 cursor-pointer items-center justify-center bg-transparent text-text-secondary transition-[color,background-color,box-shadow] duration-fast hover:bg-accent-subtle hover:text-text-primary',
    DISABLED_CLASSES,
    icon_button_size(options),
    row && options.row_hit && 'relative before:absolute before:-inset-(--row-btn-hit)',
    options.quiet && QUIET_HOVER_CLASSES,
    options.detached &&
      !plain_on_look &&
      'border border-accent bg-accent-subtle text-accent shadow-sm hover:bg-accent hover:text-text-inverse',
    options.destructive &&
      !plain_on_look &&
      'border-error bg-error-subtle text-error hover:bg-error hover:text-text-inverse',
    tab && TAB_ON_CLASSES,
    active && !tab && (sm || row ? PLAIN_ON_CLASSES : FRAME_ON_CLASSES),
  );
}

const PLAIN_ON_CLASSES = 'bg-accent-subtle text-accent hover:bg-accent-subtle hover:text-accent';
const FRAME_ON_CLASSES =
  'bg-surface-core text-accent shadow-sm ring-[0.5px] ring-border-subtle hover:bg-surface-core hover:text-accent';
const TAB_ON_CLASSES =
  'data-[state=active]:bg-surface-core data-[state=active]:text-accent data-[state=active]:shadow-sm data-[state=active]:ring-[0.5px] data-[state=active]:ring-border-subtle';

function icon_button_size({ row, sm, label, pair }: IconButtonOptions): string {
  if (row) return 'size-(--row-btn-size) rounded-sm [&_svg]:size-(--row-btn-glyph)';
  if (!sm) return 'size-(--ibtn-size) rounded-md [&_svg]:size-5';
  const width = label ? 'gap-1 px-2 text-meta' : pair ? 'px-1' : 'w-(--ibtn-sm-size)';
  return `h-(--ibtn-sm-size) ${width} relative rounded-sm before:absolute before:-inset-(--ibtn-sm-hit) [&_svg]:size-(--ibtn-sm-glyph)`;
}
