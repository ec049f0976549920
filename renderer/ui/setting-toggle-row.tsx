import { type ComponentType, type ReactNode, useId } from 'react';
import { has_renderable_content } from './renderable-content.ts';
import { Switch } from './switch.tsx';

export type SettingToggleRowProps = {
  icon: ComponentType<{ className?: string }>;
  label: ReactNode;
  /** Right after the label. */
  badge?: ReactNode;
  description?: ReactNode;
  descriptionTitle?: string;
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
  /** Tooltip of the switch: why it is locked, or what it does. */
  reason?: string;
  /** Names the switch in place of the label. */
  ariaLabel?: string;
  slot?: string;
  dataAttributes?: { readonly [name: `data-${string}`]: string | number | boolean | undefined };
  /** The caller renders the list item itself. */
  dansItemDeListe?: boolean;
};

/** A setting that is on or off, as a row of a list. */
export function SettingToggleRow({
  icon: Glyph,
  label,
  badge,
  description,
  descriptionTitle,
  checked,
  onCheckedChange,
  disabled = false,
  reason,
  ariaLabel,
  slot,
  dataAttributes,
  dansItemDeListe = false,
}: SettingToggleRowProps) {
  const label_id = useId();
  const Row = dansItemDeListe ? 'div' : 'li';
  return (
    <Row
      data-slot={slot}
      {...dataAttributes}
      className="flex items-center gap-3 rounded-md border border-border-subtle px-4 py-3"
    >
      <Glyph className="text-text-secondary" />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="flex items-center gap-2 text-body font-semibold text-text-primary">
          <span id={label_id} className="min-w-0 wrap-break-word">
            {label}
          </span>
          {badge}
        </div>
        {has_renderable_content(description) && (
          <div className="text-small text-text-secondary" title={descriptionTitle}>
            {description}
          </div>
        )}
      </div>
      <Switch.Root
        size="sm"
        checked={checked}
        onCheckedChange={onCheckedChange}
        disabled={disabled}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel ? undefined : label_id}
        title={reason}
      />
    </Row>
  );
}
