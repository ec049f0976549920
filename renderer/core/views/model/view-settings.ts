/*
 * Defines the display settings of views with their defaults and label keys, shares the current
 * settings through a React context, and repairs stored table display options.
 * `TABLE_DISPLAY_OPTIONS` also drives that repair, so it decides which members are read.
 */
import { createContext, useContext } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { TableDisplay, ViewDensity, ViewSettings } from './types.ts';
import { is_record } from './unknown-values.ts';

export type { TableDisplay, ViewDensity, ViewSettings };

/** From the tightest. */
export const VIEW_DENSITIES: readonly ViewDensity[] = ['xcompact', 'compact', 'regular', 'comfy'];

/**
 * Labels do not follow the density names: `compact` is shown as normal and `regular` as large.
 */
export const DENSITY_LABELS = {
  xcompact: 'core.view_settings.compact',
  compact: 'core.view_settings.normal',
  regular: 'core.view_settings.large',
  comfy: 'core.view_settings.airy',
} as const satisfies Record<ViewDensity, TextKey>;

export const DEFAULT_VIEW_SETTINGS: ViewSettings = Object.freeze({
  dateDisplay: 'date',
  dateFormat: null,
  density: null,
});

export const DEFAULT_TABLE_DISPLAY: TableDisplay = Object.freeze({
  horizontalBorders: true,
  verticalBorders: false,
  horizontalStripes: false,
  verticalStripes: false,
});

/**
 * A member left out here would keep its default whatever is stored.
 */
export const TABLE_DISPLAY_OPTIONS = [
  { key: 'horizontalBorders', label_key: 'core.view_settings.horizontal_borders' },
  { key: 'verticalBorders', label_key: 'core.view_settings.vertical_borders' },
  { key: 'horizontalStripes', label_key: 'core.view_settings.horizontal_stripes' },
  { key: 'verticalStripes', label_key: 'core.view_settings.vertical_stripes' },
] as const satisfies readonly { key: keyof TableDisplay; label_key: TextKey }[];

/**
 * Components without a provider above them get the frozen defaults.
 */
export const ViewSettingsContext = createContext(DEFAULT_VIEW_SETTINGS);

export function useViewSettings(): ViewSettings {
  return useContext(ViewSettingsContext);
}

/** Reads a stored value; each member falls back to its default on its own. */
export function sanitize_table_display(value: unknown): TableDisplay {
  // Copied because the defaults are frozen and the loop writes to it.
  const display = { ...DEFAULT_TABLE_DISPLAY };
  if (!is_record(value)) return display;
  for (const { key } of TABLE_DISPLAY_OPTIONS) {
    const stored = value[key];
    // A stored `'no'` is not a boolean, so `horizontalBorders` stays true.
    if (typeof stored === 'boolean') display[key] = stored;
  }
  return display;
}
