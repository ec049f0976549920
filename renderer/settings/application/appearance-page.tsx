import { type ReactNode, useState } from 'react';
import { day_text } from '#renderer/core/views/model/calendar-days.ts';
import { type DatePattern, format_date_pattern } from '#renderer/core/views/model/date-patterns.ts';
import { TABLE_DISPLAY_OPTIONS } from '#renderer/core/views/model/view-settings.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearance } from '#renderer/shell/state/shell-accessors.ts';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { Switch } from '#renderer/ui/switch.tsx';
import { AppearanceChoice, CHOICE_TITLE_CLASSES, LABELLED_LINE_CLASSES } from './appearance-choice.tsx';

const DATE_ORDER_ID = 'appearance-date-order';

/** The user's display preferences. A change applies at once and stays on this machine. */
export function AppearanceSettings() {
  const t = useTranslate();
  const { appearance, setAppearance } = useAppearance();
  const { ramp, accent, density, dateFormat, tableDisplay } = appearance;
  return (
    <section className="-mx-2 flex flex-col">
      <Family slot="apparence-famille-couleurs" title={t('settings.appearance_settings.colors')}>
        <div className="grid grid-cols-2 gap-3">
          <AppearanceChoice
            layout="column"
            label={t('settings.appearance_settings.surface_ramp')}
            options={[
              { value: 'lin', label: t('settings.appearance_settings.linen') },
              { value: 'sable', label: t('settings.appearance_settings.sand') },
              { value: 'albatre', label: t('settings.appearance_settings.alabaster') },
              { value: 'galet', label: t('settings.appearance_settings.pebble') },
            ]}
            value={ramp}
            onChange={(value) => setAppearance({ ramp: value })}
            preview={(value) => <Swatch of="ramp" value={value} />}
          />
          <AppearanceChoice
            layout="column"
            label={t('settings.appearance_settings.accent')}
            options={[
              { value: 'blue', label: t('settings.appearance_settings.steel_blue') },
              { value: 'green', label: t('settings.appearance_settings.forest_green') },
            ]}
            value={accent}
            onChange={(value) => setAppearance({ accent: value })}
            preview={(value) => <Swatch of="accent" value={value} />}
          />
        </div>
      </Family>

      <Family slot="apparence-famille-densite" title={t('settings.appearance_settings.density')}>
        <AppearanceChoice
          label={t('settings.appearance_settings.row_and_bar_height')}
          options={[
            { value: 'xcompact', label: t('settings.appearance_settings.compact') },
            { value: 'compact', label: t('settings.appearance_settings.normal') },
            { value: 'regular', label: t('settings.appearance_settings.large') },
            { value: 'comfy', label: t('settings.appearance_settings.airy') },
          ]}
          value={density}
          onChange={(value) => setAppearance({ density: value })}
        />
      </Family>

      <Family slot="apparence-famille-dates" title={t('settings.appearance_settings.dates')}>
        <DateFormatComposer
          pattern={dateFormat}
          onChange={(change) => setAppearance({ dateFormat: { ...dateFormat, ...change } })}
        />
      </Family>

      <Family slot="apparence-famille-tableaux" title={t('settings.appearance_settings.tables')}>
        <fieldset data-slot="table-display-global">
          <legend className={CHOICE_TITLE_CLASSES}>{t('settings.appearance_settings.borders_and_stripes')}</legend>
          <div className="mt-1 flex flex-wrap gap-x-5">
            {TABLE_DISPLAY_OPTIONS.map(({ key, label_key }) => (
              <LabelledSwitch
                key={key}
                id={`appearance-table-${key}`}
                label={t(label_key)}
                checked={tableDisplay[key]}
                onChange={(checked) => setAppearance({ tableDisplay: { ...tableDisplay, [key]: checked } })}
              />
            ))}
          </div>
        </fieldset>
        <p className="mt-2 text-small text-text-secondary">{t('settings.appearance_settings.default_views_help')}</p>
      </Family>
    </section>
  );
}

function Family({ slot, title, children }: { slot: string; title: string; children: ReactNode }) {
  return (
    <Disclosure data-slot={slot} title={title} className="py-2 first:pt-0 last:border-b-0">
      <div className="ps-2 pt-1">{children}</div>
    </Disclosure>
  );
}

const SWATCH_STRIPES = {
  ramp: ['bg-surface-sunken', 'bg-surface-sidebar', 'bg-surface-core'],
  accent: ['bg-accent', 'bg-accent-subtle'],
};

/** The design tokens follow `data-ramp` and `data-accent` on any element, so the stripes show that option's colours. */
function Swatch({ of, value }: { of: keyof typeof SWATCH_STRIPES; value: string }) {
  return (
    <span
      aria-hidden="true"
      data-slot="apparence-apercu"
      data-apercu={of}
      data-ramp={of === 'ramp' ? value : undefined}
      data-accent={of === 'accent' ? value : undefined}
      className="flex h-[20px] w-[48px] shrink-0 overflow-hidden rounded-sm border border-border-strong"
    >
      {SWATCH_STRIPES[of].map((colour) => (
        <span key={colour} className={`flex-1 ${colour}`} />
      ))}
    </span>
  );
}

type DateFormatComposerProps = { pattern: DatePattern; onChange: (change: Partial<DatePattern>) => void };

function DateFormatComposer({ pattern, onChange }: DateFormatComposerProps) {
  const t = useTranslate();
  const [today] = useState(() => {
    const now = new Date();
    return day_text({ year: now.getFullYear(), month: now.getMonth() + 1, day: now.getDate() });
  });
  return (
    <div data-slot="date-format-composer" className="flex flex-col gap-1">
      <div className={LABELLED_LINE_CLASSES.line}>
        <span className={LABELLED_LINE_CLASSES.label}>{t('settings.appearance_settings.preview')}</span>
        <output
          data-slot="date-format-preview"
          htmlFor={DATE_ORDER_ID}
          aria-live="polite"
          className="text-body font-semibold"
        >
          {format_date_pattern(today, { ...pattern, relative: false })}
        </output>
      </div>
      <AppearanceChoice
        layout="line"
        label={t('settings.appearance_settings.order')}
        firstOptionId={DATE_ORDER_ID}
        options={[
          { value: 'dmy', label: t('settings.appearance_settings.day_month_year') },
          { value: 'mdy', label: t('settings.appearance_settings.month_day_year') },
          { value: 'ymd', label: t('settings.appearance_settings.year_month_day') },
        ]}
        value={pattern.order}
        onChange={(order) => onChange({ order })}
      />
      <AppearanceChoice
        layout="line"
        label={t('settings.appearance_settings.separator')}
        options={(['/', '-', '.', ' '] as const).map((value) => ({ value, label: `17${value}09` }))}
        value={pattern.separator}
        onChange={(separator) => onChange({ separator })}
      />
      <AppearanceChoice
        layout="line"
        label={t('settings.appearance_settings.year')}
        options={[
          { value: 'yyyy', label: '2026' },
          { value: 'yy', label: '26' },
        ]}
        value={pattern.year}
        onChange={(year) => onChange({ year })}
      />
      <AppearanceChoice
        layout="line"
        label={t('settings.appearance_settings.month')}
        options={[
          { value: 'num', label: '09' },
          { value: 'short', label: t('settings.appearance_settings.september_short') },
          { value: 'long', label: t('settings.appearance_settings.september_long') },
        ]}
        value={pattern.month}
        onChange={(month) => onChange({ month })}
      />
      <LabelledSwitch
        id="appearance-date-relative"
        label={t('settings.appearance_settings.recent_dates_relative')}
        checked={pattern.relative}
        onChange={(relative) => onChange({ relative })}
      />
    </div>
  );
}

type LabelledSwitchProps = { id: string; label: string; checked: boolean; onChange: (checked: boolean) => void };

function LabelledSwitch({ id, label, checked, onChange }: LabelledSwitchProps) {
  return (
    <label htmlFor={id} className="flex min-h-[max(var(--row-h),24px)] w-fit items-center gap-2 text-small">
      <Switch.Root id={id} size="sm" checked={checked} onCheckedChange={onChange} />
      {label}
    </label>
  );
}
