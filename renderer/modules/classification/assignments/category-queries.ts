import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { list_categories, list_category_relations } from '#renderer/app/clients/classification.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';

const fetch_taxonomy = async () => value_or_throw(await list_categories());
const fetch_taxonomy_relations = async () => value_or_throw(await list_category_relations());

/** The firm's categories. */
export const categories_query = (keys: QueryKeys) => ({
  queryKey: keys.taxonomie,
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: fetch_taxonomy,
});

/** Every link from a category to one below it. */
export const category_links_query = (keys: QueryKeys) => ({
  queryKey: keys.taxonomieRelations,
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: fetch_taxonomy_relations,
});
