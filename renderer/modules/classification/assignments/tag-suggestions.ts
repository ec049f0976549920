import { useQuery } from '@tanstack/react-query';
import { z } from 'zod';
import { CLASSIFICATIONS_PAGE_SIZE } from '#contract/classification/assignments.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_classification_data } from '#renderer/app/clients/document-classifications.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';

const Tags = z.array(z.object({ label: z.string() }));

/** More would not help anybody to choose. */
const SUGGESTED_PAGES_MAX = 20;

/** To read again once a record may have got a new tag. */
export const firm_tags_key = (keys: QueryKeys) => [...keys.taxonomie, 'tags'];

/** The tags that the firm uses, on whatever record: every tag field suggests them. */
export const useTagSuggestions = (enabled = true): readonly string[] | undefined =>
  useQuery({
    queryKey: firm_tags_key(useQueryKeys()),
    staleTime: QUERY_FRESHNESS.liste,
    enabled,
    queryFn: async ({ signal }) => {
      const tags: string[] = [];
      for (let page = 0; page < SUGGESTED_PAGES_MAX; page++) {
        signal.throwIfAborted();
        const offset = page * CLASSIFICATIONS_PAGE_SIZE;
        const rows = Tags.parse(await read_classification_data({ projection: 'tags', offset }));
        tags.push(...rows.map(({ label }) => label));
        if (rows.length < CLASSIFICATIONS_PAGE_SIZE) break;
      }
      return tags.sort(compare_french);
    },
  }).data;
