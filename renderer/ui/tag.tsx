import { Children, type ComponentProps, isValidElement, type MouseEvent, type ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { BADGE_BASE_CLASSES, BADGE_PROPOSED_CLASSES, type BadgeSize, badge_size_classes } from './badge-tones.ts';
import { type GlyphComponent, Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

export type TagProps = ComponentProps<'span'> & {
  size?: BadgeSize;
  icon?: GlyphComponent | null;
  /** A value that a process proposes and that awaits approval. */
  state?: 'proposed';
  /** Makes icon and label one button; the event tells a middle click or a held key from a plain click. */
  onActivate?: (event: MouseEvent<HTMLButtonElement>) => void;
  onRemove?: () => void;
  removeLabel?: string;
  removeTitle?: string;
  removeDisabled?: boolean;
};

/** The label of a value, an entity or a file. Opening and removing are two buttons side by side. */
export function Tag({
  size = 'default',
  icon: Glyph,
  state,
  onActivate,
  onRemove,
  removeLabel,
  removeTitle,
  removeDisabled = false,
  className,
  children,
  ...attributes
}: TagProps) {
  const label = (
    <>
      {Glyph && <Glyph className="size-3" />}
      {is_text(children) ? <span className="truncate leading-chrome">{children}</span> : children}
    </>
  );
  return (
    <span
      data-slot="tag"
      data-size={size}
      data-approbation={state}
      {...attributes}
      className={merge_classes(
        'relative min-w-0 max-w-full',
        BADGE_BASE_CLASSES,
        badge_size_classes(size),
        'border-(--badge-border-data) bg-(--badge-bg-data) text-(--badge-text-data)',
        state === 'proposed' && [BADGE_PROPOSED_CLASSES, 'bg-transparent'],
        className,
      )}
    >
      {onActivate ? <ActivateButton onActivate={onActivate}>{label}</ActivateButton> : label}
      {onRemove && (
        <RemoveButton
          size={size}
          label={removeLabel}
          title={removeTitle}
          disabled={removeDisabled}
          onRemove={onRemove}
        />
      )}
    </span>
  );
}

/** A label made of elements lays itself out. */
function is_text(children: ReactNode): boolean {
  const parts = Children.toArray(children);
  return parts.length > 0 && !parts.some(isValidElement);
}

const MIDDLE_BUTTON = 1;

function ActivateButton({ onActivate, children }: Required<Pick<TagProps, 'onActivate'>> & Pick<TagProps, 'children'>) {
  return (
    <button
      type="button"
      data-slot="tag-activate"
      // The overlay extends the click target to the tag's padding.
      className="inline-flex h-full min-w-0 cursor-pointer items-center gap-1 rounded-sm text-start after:absolute after:inset-0"
      onClick={onActivate}
      // Otherwise the middle button starts scrolling the page.
      onMouseDown={(event) => event.button === MIDDLE_BUTTON && event.preventDefault()}
      onAuxClick={(event) => event.button === MIDDLE_BUTTON && onActivate(event)}
    >
      {children}
    </button>
  );
}

/** The pointer target is 24 px wide and, as far as the rows above and below allow, 24 px tall. */
const REMOVE_REACH_CLASSES: Record<BadgeSize, string> = {
  default: 'before:absolute before:top-1/2 before:-left-1 before:h-5 before:w-5 before:-translate-y-1/2',
  compact:
    'before:absolute before:top-1/2 before:-left-1 before:h-[min(24px,max(var(--row-h)-4px,18px)+4px)] before:w-5 before:-translate-y-1/2',
};

type RemoveButtonProps = {
  size: BadgeSize;
  label?: string;
  title?: string;
  disabled: boolean;
  onRemove: () => void;
};

function RemoveButton({ size, label, title, disabled, onRemove }: RemoveButtonProps) {
  const t = useTranslate();
  return (
    <button
      type="button"
      data-slot="tag-remove"
      aria-label={label ?? t('ui.tag.remove_default')}
      title={title}
      disabled={disabled}
      onClick={(event) => {
        event.stopPropagation();
        onRemove();
      }}
      className={merge_classes(
        'relative -me-[calc(var(--spacing)/2)] inline-flex size-3.5 shrink-0 items-center justify-center rounded-sm text-text-secondary',
        disabled ? 'cursor-default opacity-50' : 'hover:bg-accent-subtle hover:text-text-primary',
        !disabled && REMOVE_REACH_CLASSES[size],
      )}
    >
      <Icon.X className="size-3" />
    </button>
  );
}
