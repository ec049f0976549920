import { VOCABULARY_CATALOGUE_CALL, type VocabularyCatalogue } from '#contract/directory/vocabulary-catalogue.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { DEFAULT_LOCALE, normalise_locale } from '#renderer/i18n/locale.ts';
import type { ProjectionSource } from '#renderer/manifest/types/projection.ts';
import { graph_projection_rows, type ProjectionRows } from './graph-projection-rows.ts';

export const GRAPH_CONTRACT_SOURCE = 'graph_contract.describe';

/** The vocabulary of the firm's graph, with its labels in the given language. */
export function graph_contract_describe(language: string, signal?: AbortSignal): Promise<VocabularyCatalogue> {
  return invoke_function(VOCABULARY_CATALOGUE_CALL, { language: normalise_locale(language) ?? DEFAULT_LOCALE }, signal);
}

type ProjectionSourceReader = {
  read: (language: string, signal?: AbortSignal) => Promise<unknown>;
  /** Throws when `data` is not what `read` should have returned. */
  rows: (data: unknown, selector: string, language: string) => ProjectionRows;
};

/** By the name of the capability that a projection declares as its source. */
export const PROJECTION_SOURCE_READERS: Readonly<Record<string, ProjectionSourceReader>> = {
  [GRAPH_CONTRACT_SOURCE]: { read: graph_contract_describe, rows: graph_projection_rows },
};

/** Undefined for a source that no settings table can show. */
export function projection_source_reader(source: ProjectionSource): ProjectionSourceReader | undefined {
  return source.kind === 'capacity' && source.selector ? own_entry(PROJECTION_SOURCE_READERS, source.name) : undefined;
}

export function read_projection_source(source: ProjectionSource, language: string, signal?: AbortSignal) {
  return required_reader(source).read(language, signal);
}

export function projection_source_rows(source: ProjectionSource, data: unknown, language: string): ProjectionRows {
  const selector = 'selector' in source ? source.selector : undefined;
  return required_reader(source).rows(data, selector ?? '', language);
}

function required_reader(source: ProjectionSource): ProjectionSourceReader {
  const reader = projection_source_reader(source);
  if (!reader) throw new Error('PROJECTION_SOURCE_UNAVAILABLE');
  return reader;
}
