/*
 * A search box for picking one tag of a merge. Typed text is trimmed and debounced before it
 * becomes a query; the results, less the excluded tag, become the options, and a chosen id is
 * turned back into its tag for the parent. The parent owns the selection, while only the typed
 * text is held here.
 */
import { useQuery } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { SearchSelect } from '#renderer/ui/search-select.tsx';
import { useDebouncedValue } from '#renderer/ui/use-debounced-value.ts';
import { type TagChoice, tag_search_query } from './tag-merge-reads.ts';
import { tag_search_error_message } from './tag-merge-texts.ts';

const TAG_SEARCH_DEBOUNCE_MS = 250;

type TagSearchFieldProps = {
  code: string;
  label: string;
  slot: 'source' | 'cible';
  valeur: TagChoice | null;
  /** The id of a tag to leave out: the other side's choice. */
  exclure?: string;
  onChange: (tag: TagChoice | null) => void;
};

export function TagSearchField({ code, label, slot, valeur, exclure, onChange }: TagSearchFieldProps) {
  const t = useTranslate();
  const id = useId();
  const [typed, set_typed] = useState('');
  // Trimming comes before the delay, so a trailing space causes no new search.
  const searched = useDebouncedValue(typed.trim(), TAG_SEARCH_DEBOUNCE_MS);
  const { data = [], error, isFetching } = useQuery(tag_search_query(useQueryKeys(), code, searched));
  // The exclusion is applied to the results rather than the query, so changing the other side's
  // choice needs no new request.
  const tags = data.filter((tag) => tag.id !== exclure);

  // The field counts as searching during the delay as well, when typed is bail but searched is
  // still bai; otherwise old results would look final. The label of the current value comes from
  // valeur, because that tag may be absent from the latest results. An id not found among the
  // options is reported as null.
  return (
    <div data-slot={`tag-merge-${slot}`} className="flex min-w-0 grow basis-48 flex-col gap-1">
      <Label.Root htmlFor={id}>{label}</Label.Root>
      <SearchSelect
        id={id}
        label={label}
        placeholder={t('settings.tags_merge.search_tag')}
        value={valeur?.id ?? null}
        valueLabel={valeur?.label}
        options={tags.map((tag) => ({ value: tag.id, label: tag.label }))}
        searching={typed.trim() !== searched || isFetching}
        onSearchChange={set_typed}
        onValueChange={(chosen) => onChange(tags.find((tag) => tag.id === chosen) ?? null)}
        className="w-full"
      />
      {error && (
        <InlineAlert tone="error" slot="tag-search-error">
          {tag_search_error_message(error, t)}
        </InlineAlert>
      )}
    </div>
  );
}
