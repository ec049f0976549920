import { z } from 'zod';
import { stripping } from '#contract/kit/object-modes.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { SEARCH_QUERY_MAX } from './search.ts';

export const EXPANSION_SYNONYMS_MAX = 12;
export const EXPANSION_SYNONYM_LENGTH_MAX = 120;
export const EXPANSION_HYPOTHESIS_LENGTH_MAX = 1200;
export const CONVERSE_QUOTES_MAX = 20;
export const CONVERSE_QUOTE_LENGTH_MAX = 600;

/**
 * Models ignore length limits, so their text is truncated instead of refused. A surrogate pair is never split, since
 * the database can't store half of one.
 */
const shortened_text = (max: number) =>
  z
    .string()
    .trim()
    .overwrite((value) => cut_text(value, max));

/** Output of the model that expands a query. */
export const QueryExpansionOutput = stripping(() => ({
  hypothetical_document: shortened_text(EXPANSION_HYPOTHESIS_LENGTH_MAX).default(''),
  synonyms: z
    .array(shortened_text(EXPANSION_SYNONYM_LENGTH_MAX))
    .overwrite((synonyms) => synonyms.filter((synonym) => synonym !== '').slice(0, EXPANSION_SYNONYMS_MAX))
    .default([]),
}));
export type QueryExpansionOutput = z.infer<typeof QueryExpansionOutput>;

/** Output of the model that rewrites a follow-up question as a standalone one. */
export const ConverseCondenseOutput = stripping(() => ({ query: shortened_text(SEARCH_QUERY_MAX).default('') }));
export type ConverseCondenseOutput = z.infer<typeof ConverseCondenseOutput>;

/** Output of the model that extracts quotations from the cited passages. */
export const ConverseQuotesOutput = stripping(() => ({
  quotes: z
    .array(stripping({ marker: z.int().min(1), quote: shortened_text(CONVERSE_QUOTE_LENGTH_MAX).default('') }))
    .overwrite((quotes) => quotes.slice(0, CONVERSE_QUOTES_MAX))
    .default([]),
}));
export type ConverseQuotesOutput = z.infer<typeof ConverseQuotesOutput>;
