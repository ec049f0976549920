import { type ReactNode, useState } from 'react';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  ObjectActionMenuItem,
  ObjectActionRadioGroup,
  ObjectActionSwitchItem,
} from '#renderer/manifest/runtime/object-action-items.tsx';
import { useAppearanceOrDefaults, useAppearanceOrNull } from '#renderer/shell/state/shell-accessors.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { DATE_PATTERN_PRESETS, preview_date_pattern, same_date_pattern } from '../model/date-patterns.ts';
import type { DatePattern, TableDisplay, ViewSettings } from '../model/types.ts';
import { DENSITY_LABELS, TABLE_DISPLAY_OPTIONS, VIEW_DENSITIES } from '../model/view-settings.ts';
import type { ColumnIcons, ViewDisplayProps } from './library-props.ts';
import { LIBRARY_NOTE_CLASSES, LibraryRow, LibrarySeparator, SubmenuRow } from './library-rows.tsx';
import { CAPTION_CLASSES } from './toolbar-controls.tsx';
import { GlyphAndLabel } from './toolbar-menus.tsx';
import type { BindAction, SettingsScope } from './use-display-actions.ts';

const SCOPES = ['vue', 'application'] as const;
const SCOPE_LABELS = {
  vue: 'core.template_library.this_view',
  application: 'core.template_library.entire_application',
} as const;

type ViewSettingsMenuProps = ViewDisplayProps & { bind: BindAction; separated: boolean; onClose: () => void };

/** Density, dates, borders and column icons, for this view or for the whole application. */
export function ViewSettingsMenu(props: ViewSettingsMenuProps) {
  const { columnIcons, onOpenAppearance, bind } = props;
  const t = useTranslate();
  const in_shell = useAppearanceOrNull() !== null;
  const [scope, set_scope] = useState<SettingsScope>('vue');
  const settings = props.onSettingsChange && props.settings;
  if (!settings && !columnIcons) return null;

  return (
    <>
      {props.separated && <LibrarySeparator />}
      <p className={`flex min-h-(--row-h) items-center px-2 ${CAPTION_CLASSES}`}>
        {t('core.template_library.display_settings')}
      </p>
      {settings && in_shell && (
        <SubmenuRow glyph={Icon.Cog} label={t('core.template_library.set_for')} value={t(SCOPE_LABELS[scope])}>
          <DropdownMenu.Label>{t('core.template_library.set_for')}</DropdownMenu.Label>
          <DropdownMenu.RadioGroup value={scope}>
            {SCOPES.map((id) => (
              <DropdownMenu.RadioItem key={id} value={id} onSelect={() => set_scope(id)}>
                {t(SCOPE_LABELS[id])}
                <DropdownMenu.ItemIndicator />
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
        </SubmenuRow>
      )}
      {scope === 'application' && (
        <p className={LIBRARY_NOTE_CLASSES}>{t('core.template_library.applies_to_the_entire_application')}</p>
      )}
      {settings && <DensityRow scope={scope} bind={bind} settings={settings} />}
      {settings && <DatesRow scope={scope} bind={bind} settings={settings} />}
      {settings && props.onTableDisplayChange && (
        <BordersRow scope={scope} bind={bind} own={props.tableDisplay ?? null} />
      )}
      {scope === 'application' && onOpenAppearance && (
        <LibraryRow
          glyph={Icon.Sliders}
          onClick={() => {
            onOpenAppearance();
            props.onClose();
          }}
        >
          {t('core.template_library.all_appearance_settings')}
        </LibraryRow>
      )}
      {scope === 'vue' && columnIcons && <ColumnIconsRow bind={bind} icons={columnIcons} />}
    </>
  );
}

type RowProps = { scope: SettingsScope; bind: BindAction };

function DensityRow({ scope, bind, settings }: RowProps & { settings: ViewSettings }) {
  const t = useTranslate();
  const global = useAppearanceOrDefaults().density;
  const selected = scope === 'vue' ? settings.density : global;
  const action = bind('view-density');
  return (
    <SettingRow
      scope={scope}
      glyph={Icon.List}
      label={t('core.template_library.density')}
      caption={scope === 'vue' ? t('core.template_library.view_density') : undefined}
      value={t(DENSITY_LABELS[selected ?? global])}
      overridden={settings.density !== null}
      reset={{ ...action, value: { scope, density: null } }}
    >
      <ObjectActionRadioGroup {...action} value={selected ?? ''} to_value={(density) => ({ scope, density })}>
        {VIEW_DENSITIES.map((density) => (
          <DropdownMenu.RadioItem key={density} value={density}>
            {t(DENSITY_LABELS[density])}
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.RadioItem>
        ))}
      </ObjectActionRadioGroup>
    </SettingRow>
  );
}

function DatesRow({ scope, bind, settings }: RowProps & { settings: ViewSettings }) {
  const t = useTranslate();
  const global = useAppearanceOrDefaults().dateFormat;
  const selected = scope === 'vue' ? settings.dateFormat : global;
  const preset = DATE_PATTERN_PRESETS.find(({ pattern }) => selected && same_date_pattern(pattern, selected));
  const to_value = (id: string) => ({
    scope,
    dateFormat: DATE_PATTERN_PRESETS.find((other) => other.id === id)?.pattern,
  });
  const action = bind('view-dates');
  return (
    <SettingRow
      scope={scope}
      glyph={Icon.Calendar}
      label={t('core.template_library.date_format')}
      value={pattern_label(selected ?? global, t('core.template_library.relative'))}
      overridden={settings.dateFormat !== null}
      reset={{ ...action, value: { scope, dateFormat: null } }}
    >
      <ObjectActionRadioGroup {...action} value={preset?.id ?? ''} to_value={to_value}>
        {DATE_PATTERN_PRESETS.map(({ id, pattern }) => (
          <DropdownMenu.RadioItem key={id} value={id}>
            {pattern_label(pattern, t('core.template_library.relative_three_days_ago'))}
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.RadioItem>
        ))}
      </ObjectActionRadioGroup>
      {scope === 'vue' && (
        <>
          <DropdownMenu.Separator />
          <ObjectActionSwitchItem
            {...action}
            checked={settings.dateDisplay === 'datetime'}
            to_value={(on) => ({ scope, dateDisplay: on ? 'datetime' : 'date' })}
          >
            {t('core.template_library.show_time')}
          </ObjectActionSwitchItem>
        </>
      )}
    </SettingRow>
  );
}

function BordersRow({ scope, bind, own }: RowProps & { own: TableDisplay | null }) {
  const t = useTranslate();
  const global = useAppearanceOrDefaults().tableDisplay;
  const shown = scope === 'vue' ? (own ?? global) : global;
  const action = bind('view-table');
  return (
    <SettingRow
      scope={scope}
      glyph={Icon.Table}
      label={t('core.template_library.borders_and_stripes')}
      value={
        scope === 'vue' ? t(own ? 'core.template_library.custom' : 'core.template_library.same_as_global') : undefined
      }
      overridden={own !== null}
      reset={{ ...action, value: { scope, tableDisplay: null } }}
    >
      {TABLE_DISPLAY_OPTIONS.map(({ key, label_key }) => (
        <ObjectActionSwitchItem
          key={key}
          {...action}
          checked={shown[key]}
          to_value={(on) => ({ scope, tableDisplay: { ...shown, [key]: on } })}
        >
          {t(label_key)}
        </ObjectActionSwitchItem>
      ))}
    </SettingRow>
  );
}

type SettingRowProps = {
  scope: SettingsScope;
  glyph: GlyphComponent;
  label: string;
  /** Heads the submenu; the label by default. */
  caption?: string;
  value?: string;
  /** The view has its own value for this setting. */
  overridden: boolean;
  /** The action and value that make the view follow the application again. */
  reset: ReturnType<BindAction> & { value: unknown };
  children: ReactNode;
};

function SettingRow({ scope, glyph, label, caption = label, value, overridden, reset, children }: SettingRowProps) {
  const t = useTranslate();
  const own_value = (
    <>
      <span data-slot="view-setting-override" className="size-1.5 rounded-full bg-accent" />
      <span className="sr-only">{t('core.template_library.set_for_this_view')}</span>
      <span className="text-text-primary">{value}</span>
    </>
  );
  return (
    <SubmenuRow
      glyph={glyph}
      label={label}
      note={
        overridden && scope === 'application' ? t('core.template_library.this_view_has_its_own_setting') : undefined
      }
      value={overridden && scope === 'vue' ? own_value : value}
    >
      <DropdownMenu.Label>{caption}</DropdownMenu.Label>
      {scope === 'vue' && (
        <>
          <ObjectActionMenuItem {...reset} disabled={!overridden}>
            {t('core.template_library.return_to_global_setting')}
          </ObjectActionMenuItem>
          <DropdownMenu.Separator />
        </>
      )}
      {children}
    </SubmenuRow>
  );
}

function ColumnIconsRow({ bind, icons: { columns, hiddenKeys } }: { bind: BindAction; icons: ColumnIcons }) {
  const t = useTranslate();
  const label = t('core.template_library.column_icons');
  const hidden_count = columns.filter(({ key }) => hiddenKeys.includes(key)).length;
  const to_value = (key: string, on: boolean) => [...hiddenKeys.filter((other) => other !== key), ...(on ? [] : [key])];
  return (
    <SubmenuRow glyph={Icon.Eye} label={label} value={hidden_icons_label(hidden_count, t)}>
      <DropdownMenu.Label>{label}</DropdownMenu.Label>
      {columns.map((column) => (
        <ObjectActionSwitchItem
          key={column.key}
          {...bind('view-icons')}
          data_key={column.key}
          checked={!hiddenKeys.includes(column.key)}
          to_value={(on) => to_value(column.key, on)}
        >
          <GlyphAndLabel of={column} />
        </ObjectActionSwitchItem>
      ))}
    </SubmenuRow>
  );
}

function hidden_icons_label(count: number, t: Translate): string {
  if (count === 0) return t('core.template_library.all');
  return count === 1 ? t('core.template_library.one_hidden') : t('core.template_library.hidden_count', { count });
}

function pattern_label(pattern: DatePattern, relative_label: string): string {
  return pattern.relative ? relative_label : preview_date_pattern(pattern);
}
