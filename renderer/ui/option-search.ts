import { comparable } from '#contract/kit/letter-forms.ts';

export type SearchSelectOption = { value: string; label: string };

/** The form in which texts are searched. */
export const normalise_search_text = comparable;

/** The options whose label or value contains the query; all of them for a blank query. */
export function filter_options(options: readonly SearchSelectOption[], query: string): readonly SearchSelectOption[] {
  const wanted = normalise_search_text(query.trim());
  if (wanted === '') return options;
  return options.filter(
    ({ label, value }) =>
      normalise_search_text(label).includes(wanted) || normalise_search_text(value).includes(wanted),
  );
}
