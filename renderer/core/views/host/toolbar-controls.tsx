import { type ComponentProps, type ReactNode, useId, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';

export const CAPTION_CLASSES = 'text-meta text-text-secondary uppercase tracking-wide';
export const OPTION_CLASSES = 'flex min-h-(--row-h) items-center gap-2 text-small';

export function ToolbarSeparator() {
  return (
    <span data-slot="toolbar-separator" aria-hidden="true" className="mx-0.5 h-[20px] w-px shrink-0 bg-border-subtle" />
  );
}

export type ToolButtonProps = ComponentProps<'button'> & { glyph: GlyphComponent; active?: boolean };

/** An icon button of the toolbar; `active` marks a tool that currently affects the view. */
export function ToolButton({ glyph: Glyph, active = false, ...attributes }: ToolButtonProps) {
  return (
    <button
      type="button"
      data-active={active || undefined}
      {...attributes}
      className={icon_button_classes({ sm: true, active })}
    >
      <Glyph />
    </button>
  );
}

export type CriterionChipProps = {
  slot: string;
  glyph: GlyphComponent;
  label: string;
  title: string;
  onOpen: () => void;
  onClear: () => void;
  clearLabel: string;
};

export function CriterionChip({ slot, glyph: Glyph, label, title, onOpen, onClear, clearLabel }: CriterionChipProps) {
  return (
    <span
      data-slot={slot}
      className="inline-flex h-[24px] min-w-0 max-w-[min(16rem,100%)] items-center rounded-full bg-accent-subtle font-medium text-accent text-meta"
    >
      <button
        type="button"
        data-opens-criteria=""
        aria-haspopup="dialog"
        title={title}
        onClick={onOpen}
        className="flex h-full min-w-0 cursor-pointer items-center gap-1 rounded-s-full ps-2 hover:text-accent-hover"
      >
        <Glyph className="size-[14px] shrink-0" />
        <span className="truncate">{label}</span>
      </button>
      <button
        type="button"
        aria-label={clearLabel}
        title={clearLabel}
        onClick={onClear}
        className="flex size-[24px] shrink-0 cursor-pointer items-center justify-center rounded-full hover:bg-accent/15"
      >
        <Icon.X className="size-3" />
      </button>
    </span>
  );
}

export type RadioFieldProps<Value extends string> = {
  label: string;
  srOnlyLabel?: boolean;
  options: readonly { value: Value; label: string }[];
  value: Value | null;
  onChange: (value: Value) => void;
};

export function RadioField<Value extends string>(props: RadioFieldProps<Value>) {
  const { label, srOnlyLabel = false, options, value, onChange } = props;
  const id = useId();
  const choose = (chosen: string) => {
    const option = options.find((candidate) => candidate.value === chosen);
    if (option) onChange(option.value);
  };
  return (
    <div data-slot="radio-field" className="flex flex-col gap-1">
      <span id={id} className={srOnlyLabel ? 'sr-only' : CAPTION_CLASSES}>
        {label}
      </span>
      <RadioGroup.Root aria-labelledby={id} value={value} onValueChange={choose}>
        {options.map((option, index) => (
          <label key={option.value} htmlFor={`${id}-${index}`} className={OPTION_CLASSES}>
            <RadioGroup.Item id={`${id}-${index}`} value={option.value} />
            {option.label}
          </label>
        ))}
      </RadioGroup.Root>
    </div>
  );
}

type QuickSearchFieldProps = { caption: ReactNode; value: string; onChange: (text: string) => void };

export function QuickSearchField({ caption, value, onChange }: QuickSearchFieldProps) {
  const t = useTranslate();
  const input = useRef<HTMLInputElement>(null);
  const clear = () => {
    onChange('');
    input.current?.focus();
  };
  return (
    <div data-slot="quick-search" className="flex flex-col gap-1">
      <span className={CAPTION_CLASSES}>{caption}</span>
      <div className="flex items-center gap-1">
        <Input
          ref={input}
          aria-label={t('core.view_toolbar.filter_items')}
          placeholder={t('core.view_toolbar.filter_placeholder')}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className="min-h-(--row-h) px-2 py-1 text-small"
        />
        {value.trim() !== '' && (
          <Button
            variant="icon"
            aria-label={t('core.view_toolbar.clear_text_filter')}
            title={t('core.view_toolbar.clear_filter')}
            onClick={clear}
          >
            <Icon.X />
          </Button>
        )}
      </div>
    </div>
  );
}
