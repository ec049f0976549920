/**
 * Holds the English texts placed under `ui` in the catalog. Names in braces, such as `{country}`,
 * are placeholders and must be the same as in the French text of the same key, though their order
 * may differ. `as const` keeps each text as a read-only literal type.
 */
export const CATALOG_EN_UI = {
  error_state: {
    retry: 'Retry',
    technical_detail: 'Technical detail',
  },
  country_badge: {
    aria: 'Country: {country}',
  },
  country_title: {
    deduced: '{country} (deduced from the provider headquarters)',
  },
  dropdown_menu: {
    search_placeholder: 'Search…',
  },
  editable_title: {
    rename: 'Rename',
  },
  expandable_content: {
    show_more: 'Show more',
    show_less: 'Show less',
  },
  label: {
    required: '(required)',
  },
  provider_countries: {
    headquarters: 'Headquarters {country}',
    inference: 'inference {country}',
    line: 'Headquarters {headquarters} · inference {inference}',
    self_hosted: 'at the given address',
  },
  search_select: {
    placeholder: 'Choose…',
    empty_typed: 'Enter a text to search.',
    searching: 'Searching…',
    empty_result: 'No result for “{query}”.',
    empty_source: 'No value available.',
    search_label: 'Search — {label}',
  },
  tag: {
    remove_default: 'Remove tag',
  },
} as const;
