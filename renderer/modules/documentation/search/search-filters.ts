export type FacetKind = 'category' | 'tag';

export type SearchFilters = Record<FacetKind, readonly string[]> & {
  /** As typed in the date fields; empty when open-ended. */
  period_from: string;
  period_to: string;
  include_undated: boolean;
  expand_query: boolean;
  advanced_open: boolean;
};

export const DEFAULT_SEARCH_FILTERS: SearchFilters = {
  period_from: '',
  period_to: '',
  include_undated: true,
  category: [],
  tag: [],
  expand_query: false,
  advanced_open: false,
};

export const FACET_KINDS: readonly FacetKind[] = ['category', 'tag'];

/** Outlives the results on screen, so that coming back from a passage finds the same filters. */
export type SearchMemory = {
  filters: SearchFilters;
  /** The first hit has yet to take the focus. */
  awaits_focus: boolean;
};

export const new_search_memory = (): SearchMemory => ({ filters: DEFAULT_SEARCH_FILTERS, awaits_focus: true });

export function toggle_in_list(list: readonly string[], value: string): string[] {
  return list.includes(value) ? list.filter((item) => item !== value) : [...list, value];
}

export const has_period = ({ period_from, period_to }: SearchFilters) => period_from !== '' || period_to !== '';

export const includes_undated = (filters: SearchFilters) => !has_period(filters) || filters.include_undated;

export const is_period_inverted = ({ period_from, period_to }: SearchFilters) =>
  period_to !== '' && period_from > period_to;
