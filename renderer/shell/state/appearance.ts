/*
 * Reads and writes the display preferences as one JSON entry in local storage. Loading checks each
 * field by itself, so one bad value does not cost the user the others; storing writes the whole
 * object at once.
 */
import {
  type DatePattern,
  DEFAULT_DATE_PATTERN,
  sanitize_date_pattern,
} from '#renderer/core/views/model/date-patterns.ts';
import {
  DEFAULT_TABLE_DISPLAY,
  sanitize_table_display,
  type TableDisplay,
  VIEW_DENSITIES,
} from '#renderer/core/views/model/view-settings.ts';

export const APPEARANCE_KEY = 'zelu.appearance';
export const APPEARANCE_RAMPS = ['lin', 'sable', 'albatre', 'galet'] as const;
export const APPEARANCE_ACCENTS = ['blue', 'green'] as const;
export const APPEARANCE_DENSITIES = VIEW_DENSITIES;

/** The user's display preferences on this machine. */
export type Appearance = {
  ramp: (typeof APPEARANCE_RAMPS)[number];
  accent: (typeof APPEARANCE_ACCENTS)[number];
  density: (typeof APPEARANCE_DENSITIES)[number];
  dateFormat: DatePattern;
  tableDisplay: TableDisplay;
};

export const DEFAULT_APPEARANCE: Appearance = {
  ramp: 'galet',
  accent: 'blue',
  density: 'compact',
  dateFormat: DEFAULT_DATE_PATTERN,
  tableDisplay: DEFAULT_TABLE_DISPLAY,
};

/** Never throws: an invalid field gets its default, and unreadable storage gives all the defaults. */
export function load_appearance(): Appearance {
  try {
    const text = window.localStorage.getItem(APPEARANCE_KEY);
    // Nothing has been stored yet, or the entry is empty.
    if (!text) return DEFAULT_APPEARANCE;
    // The type only names the expected keys; the values stay unknown until they are checked below.
    // A stored null parses, then throws at the first field and ends in the catch.
    const stored: Record<keyof Appearance, unknown> = JSON.parse(text);
    // For example, {"ramp":"lin","accent":"red"} gives the ramp 'lin', the accent 'blue' and the
    // density 'compact'.
    return {
      ramp: pick_allowed(stored.ramp, APPEARANCE_RAMPS, DEFAULT_APPEARANCE.ramp),
      accent: pick_allowed(stored.accent, APPEARANCE_ACCENTS, DEFAULT_APPEARANCE.accent),
      density: pick_allowed(stored.density, APPEARANCE_DENSITIES, DEFAULT_APPEARANCE.density),
      dateFormat: sanitize_date_pattern(stored.dateFormat),
      tableDisplay: sanitize_table_display(stored.tableDisplay),
    };
  } catch {
    return DEFAULT_APPEARANCE;
  }
}

export function store_appearance(appearance: Appearance): void {
  try {
    window.localStorage.setItem(APPEARANCE_KEY, JSON.stringify(appearance));
  } catch {
    // Storage is full or blocked: the appearance still applies until the page is closed.
  }
}

/**
 * Returns the list's own entry, which has the narrow type without a cast. The match is exact, so
 * 'Lin' gives the fallback.
 */
function pick_allowed<T extends string>(value: unknown, allowed: readonly T[], fallback: T): T {
  return allowed.find((candidate) => candidate === value) ?? fallback;
}
