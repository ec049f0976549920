/*
 * Describes what a search takes and returns, for the combined search, the full-text search and the
 * search by date. The three requests share the period fields, and the first two also share the
 * query, the limit and the facet labels. `SearchHit` is the base shape of a found passage, and
 * `passages.ts` derives its chunk shapes from it. That module also builds the calls for the
 * full-text and date requests, while the call for the combined search is made here.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { listed_name, trimmed_text } from '#contract/kit/text-limits.ts';
import { DATE, UUID } from '#contract/kit/text-patterns.ts';
import { DATE_PRECISION } from './document-edits.ts';

/**
 * Also the length to which the question rewritten by a model is cut in `model-outputs.ts`, so
 * raising or lowering it moves both together and a rewritten question never exceeds what a search
 * accepts.
 */
export const SEARCH_QUERY_MAX = 2000;
export const SEARCH_LIMIT_MAX = 100;
export const SEARCH_LIMIT_DEFAULT = 20;
export const DUPLICATE_SOURCES_MAX = 20;
export const DATE_SEARCH_LIMIT_MAX = 100;
const DATE_SEARCH_LIMIT_DEFAULT = 30;

export const SEARCH_QUERY = trimmed_text(1, SEARCH_QUERY_MAX);
/**
 * Left without a default, which the two requests that use it add themselves.
 */
const SEARCH_LIMIT = z.int().min(1).max(SEARCH_LIMIT_MAX);
/**
 * At most 50 labels per facet. An empty list passes as well as a missing one.
 */
const FACET_LABELS = z.array(listed_name(120)).max(50);

/** A range of document dates, and whether undated documents are included. */
const PERIOD = {
  period_from: DATE.nullish(),
  period_to: DATE.nullish(),
  include_undated: z.boolean().nullish(),
};

/** The passages that repeat a hit, listed under it. */
export const DuplicateSources = stripping(() => ({
  sources: z
    .array(
      stripping({
        chunk_id: UUID,
        document_id: UUID,
        title: z.string().nullable(),
        index_chunk: COUNT,
        rrf_score: z.number(),
      }),
    )
    .min(1)
    .max(DUPLICATE_SOURCES_MAX),
  liste_complete: z.boolean(),
}));
export type DuplicateSources = z.infer<typeof DuplicateSources>;

/** A passage that was found. */
export const SearchHit = stripping(() => ({
  chunk_id: UUID,
  document_id: UUID,
  /** The headings above the passage. */
  heading_path: z.array(z.string()),
  /** Its position in the document. */
  index_chunk: COUNT,
  page: z.int().nullable(),
  validity_date: z.string().nullable(),
  /** How precisely that date is known. */
  validity_precision: DATE_PRECISION.nullish(),
  content: z.string(),
  /** The document's title. */
  title: z.string(),
  score: z.number(),
  /** Reciprocal rank fusion of the vector search and the word search. */
  rrf_score: z.number(),
  reranked: z.boolean().optional(),
  doublons: DuplicateSources.optional(),
}));
export type SearchHit = z.infer<typeof SearchHit>;

export const SearchRequest = closed(() => ({
  query: SEARCH_QUERY,
  limit: SEARCH_LIMIT.default(SEARCH_LIMIT_DEFAULT),
  min_score: z.number().min(0).max(1).optional(),
  ...PERIOD,
  facet_categories: FACET_LABELS.optional(),
  facet_themes: FACET_LABELS.optional(),
  facet_tags: FACET_LABELS.optional(),
  /** Lets a language model expand the query. */
  expand_query: z.boolean().nullish(),
}));
export type SearchRequest = z.infer<typeof SearchRequest>;

export const SearchResponse = z.array(SearchHit);
export type SearchResponse = z.infer<typeof SearchResponse>;

export const SEARCH_CALL = define_call({ path: 'search-rag', request: SearchRequest, response: SearchResponse });

const SearchFacetBucket = stripping(() => ({
  dimension: z.enum(['category', 'theme', 'tag']),
  value: z.string(),
  doc_count: COUNT,
}));

/** The labels that the search can be narrowed to. */
export const SearchFacets = z.array(SearchFacetBucket).max(1000);
export type SearchFacets = z.infer<typeof SearchFacets>;

/**
 * Narrower than `SearchRequest`: it takes no themes, minimum score or query expansion, but adds
 * `search_in`, which covers title and content when left out.
 */
export const FullTextSearchRequest = closed(() => ({
  query: SEARCH_QUERY,
  search_in: z.enum(['title', 'content', 'all']).default('all'),
  limit: SEARCH_LIMIT.default(SEARCH_LIMIT_DEFAULT),
  ...PERIOD,
  facet_categories: FACET_LABELS.optional(),
  facet_tags: FACET_LABELS.optional(),
}));
export type FullTextSearchRequest = z.infer<typeof FullTextSearchRequest>;

/**
 * With no query to narrow the results, a date bound is required here, whereas the other two
 * requests leave the whole period optional.
 */
export const DateSearchRequest = with_rules(
  closed(() => ({
    ...PERIOD,
    limit: z.int().min(1).max(DATE_SEARCH_LIMIT_MAX).default(DATE_SEARCH_LIMIT_DEFAULT),
  })),
  [
    {
      // One bound is enough and leaves the other side open. `include_undated` doesn't count as
      // one: sent alone, it leaves both bounds undefined, which gives false, and the request is
      // refused.
      holds: ({ period_from, period_to }) => Boolean(period_from || period_to),
      message:
        "Fournir au moins une borne de date (`period_from` ou `period_to`) — un filtre par date sans borne n'a pas de sens.",
    },
  ],
);
export type DateSearchRequest = z.infer<typeof DateSearchRequest>;
