import { type KeyboardEvent, useEffect, useRef } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FieldCell } from '../cells/field-cell.tsx';
import {
  COLOR_RULE_SCOPES,
  COLOR_RULE_SERIES,
  COLOR_RULE_TONES,
  color_rule_cell_style,
  color_rule_css_color,
  color_rule_scope,
  color_rule_token,
  color_token_css,
  HEX_COLOR_PATTERN,
  SERIES_COLOR_LABELS,
  TONE_LABELS,
} from '../model/color-rules.ts';
import type { ColorRule, FieldDescriptor } from '../model/types.ts';
import { own_entry } from '../model/unknown-values.ts';
import { PickerTrigger } from './picker-trigger.tsx';

type ColorRuleFillPickerProps = { rule: ColorRule; onChange: (changes: Partial<ColorRule>) => void };

const SCOPE_LABELS = {
  cell: 'core.color_rules_builder.scope_cell',
  row: 'core.color_rules_builder.scope_row',
} as const;

const PREVIEW_FIELD: FieldDescriptor = { key: 'preview', label: '', type: 'text' };

/** Keys that the colour input leaves to its menu. */
const MENU_KEYS = ['Escape', 'Tab', 'Enter', 'ArrowUp', 'ArrowDown', 'Home', 'End'];

/** Chooses what a rule paints, and in which colour. */
export function ColorRuleFillPicker({ rule, onChange }: ColorRuleFillPickerProps) {
  const t = useTranslate();
  const scope = color_rule_scope(rule);
  const color = color_rule_name(rule);
  const label = scope === 'row' ? t('core.color_rules_builder.color_row', { color }) : color;
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <PickerTrigger
          leading={<ColorRuleSwatch color={color_rule_css_color(rule)} />}
          label={label}
          ariaLabel={t('core.color_rules_builder.paint_named', { color: label, scope: t(SCOPE_LABELS[scope]) })}
          className="ms-auto min-w-[11.5rem] shrink-0"
        />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        <ColorRulePreview rule={rule} />
        <DropdownMenu.Separator />
        <DropdownMenu.Label>{t('core.color_rules_builder.paint')}</DropdownMenu.Label>
        <DropdownMenu.RadioGroup value={scope}>
          {COLOR_RULE_SCOPES.map((value) => (
            <DropdownMenu.RadioItem key={value} value={value} onSelect={() => onChange({ scope: value })}>
              {t(SCOPE_LABELS[value])}
              <DropdownMenu.ItemIndicator />
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
        <DropdownMenu.Separator />
        <DropdownMenu.Label>{t('core.color_rules_builder.color_codes')}</DropdownMenu.Label>
        <DropdownMenu.RadioGroup value={color_rule_token(rule)}>
          {COLOR_RULE_TONES.map((tone) => (
            <ColorItem
              key={tone}
              token={tone}
              label={t(TONE_LABELS[tone])}
              onSelect={() => onChange({ tone, color: undefined })}
            />
          ))}
        </DropdownMenu.RadioGroup>
        <DropdownMenu.Separator />
        <DropdownMenu.Label>{t('core.color_rules_builder.palette')}</DropdownMenu.Label>
        <DropdownMenu.RadioGroup value={color_rule_token(rule)}>
          {COLOR_RULE_SERIES.map((series) => (
            <ColorItem
              key={series}
              token={series}
              label={t(SERIES_COLOR_LABELS[series])}
              onSelect={() => onChange({ color: series })}
            />
          ))}
        </DropdownMenu.RadioGroup>
        <DropdownMenu.Separator />
        <DropdownMenu.Label>{t('core.color_rules_builder.custom')}</DropdownMenu.Label>
        <CustomColorControl value={custom_color(rule)} onChange={(color) => onChange({ color })} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

function custom_color({ color }: ColorRule): string | undefined {
  return color && HEX_COLOR_PATTERN.test(color) ? color : undefined;
}

function color_rule_name(rule: ColorRule): string {
  const custom = custom_color(rule);
  if (custom) return translate('core.color_rules_builder.custom_named', { color: custom.toUpperCase() });
  const key = own_entry(SERIES_COLOR_LABELS, rule.color ?? '') ?? own_entry(TONE_LABELS, rule.tone);
  return key ? translate(key) : rule.tone;
}

function ColorItem({ token, label, onSelect }: { token: string; label: string; onSelect: () => void }) {
  return (
    <DropdownMenu.RadioItem value={token} onSelect={onSelect}>
      <ColorRuleSwatch color={color_token_css(token)} />
      {label}
      <DropdownMenu.ItemIndicator />
    </DropdownMenu.RadioItem>
  );
}

function ColorRuleSwatch({ color }: { color: string | null }) {
  return (
    <span
      aria-hidden="true"
      className="size-[14px] shrink-0 rounded-sm border border-border-strong"
      style={{ backgroundColor: color ?? undefined }}
    />
  );
}

function ColorRulePreview({ rule }: { rule: ColorRule }) {
  const t = useTranslate();
  return (
    <div aria-hidden="true" inert data-slot="color-rule-preview" className="flex flex-col gap-1 px-2 py-1">
      <span className="text-meta text-text-secondary">{t('core.color_rules_builder.preview')}</span>
      <div className="grid h-(--row-h) overflow-hidden rounded-sm border border-border-subtle bg-surface-core">
        <FieldCell
          descriptor={PREVIEW_FIELD}
          value={t('core.color_rules_builder.preview_label')}
          place="table"
          {...color_rule_cell_style(rule)}
        />
      </div>
    </div>
  );
}

type CustomColorControlProps = { value: string | undefined; onChange: (color: string) => void };

/** A menu item around the native input, because only items can be reached with the arrow keys. */
function CustomColorControl({ value, onChange }: CustomColorControlProps) {
  const t = useTranslate();
  const input = useRef<HTMLInputElement>(null);

  // Set in place: a new element would close the system's colour chooser at its first change.
  useEffect(() => {
    if (input.current) input.current.value = value ?? '#000000';
  }, [value]);

  function keep_from_type_ahead(event: KeyboardEvent) {
    if (!MENU_KEYS.includes(event.key)) event.stopPropagation();
  }

  return (
    <DropdownMenu.Item
      onSelect={(event) => {
        event.preventDefault();
        input.current?.click();
      }}
    >
      <input
        ref={input}
        type="color"
        tabIndex={-1}
        aria-label={t('core.color_rules_builder.custom_color')}
        onChange={(event) => onChange(event.target.value.toLowerCase())}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={keep_from_type_ahead}
        className="size-[14px] shrink-0 rounded-sm border border-border-strong [&::-webkit-color-swatch-wrapper]:p-0 [&::-webkit-color-swatch]:border-0"
      />
      {value?.toUpperCase() ?? t('core.color_rules_builder.choose_color')}
      {value && <Icon.Check className="ms-auto size-4 text-accent" />}
    </DropdownMenu.Item>
  );
}
