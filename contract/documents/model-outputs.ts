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
 * Language models keep to no bounds, so what they write is cut instead of refused. A character of two units that the
 * cut would halve is left out: no database stores the half.
 */
const shortened_text = (max: number) =>
  z
    .string()
    .trim()
    .overwrite((value) => cut_text(value, max));

/** From the model that expands a query. */
export const QueryExpansionOutput = stripping(() => ({
  hypothetical_document: shortened_text(EXPANSION_HYPOTHESIS_LENGTH_MAX).default(''),
  synonyms: z
    .array(shortened_text(EXPANSION_SYNONYM_LENGTH_MAX))
    .overwrite((synonyms) => synonyms.filter((synonym) => synonym !== '').slice(0, EXPANSION_SYNONYMS_MAX))
    .default([]),
}));
export type QueryExpansionOutput = z.infer<typeof QueryExpansionOutput>;

/** From the model that rewrites a follow-up question into one that stands alone. */
export const ConverseCondenseOutput = stripping(() => ({ query: shortened_text(SEARCH_QUERY_MAX).default('') }));
export type ConverseCondenseOutput = z.infer<typeof ConverseCondenseOutput>;

/** From the model that extracts the sentences quoted from the cited passages. */
export const ConverseQuotesOutput = stripping(() => ({
  quotes: z
    .array(stripping({ marker: z.int().min(1), quote: shortened_text(CONVERSE_QUOTE_LENGTH_MAX).default('') }))
    .overwrite((quotes) => quotes.slice(0, CONVERSE_QUOTES_MAX))
    .default([]),
}));
export type ConverseQuotesOutput = z.infer<typeof ConverseQuotesOutput>;
