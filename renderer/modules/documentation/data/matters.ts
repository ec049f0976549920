import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { DOCUMENT_ROWS_MAX } from '#contract/documents/document-reads.ts';
import { MATTER_CREATE_PROCEDURE, SET_DOCUMENT_MATTERS_PROCEDURE } from '#contract/documents/matters.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_documentation_lists } from '#renderer/app/clients/documents-read.ts';
import { post_procedure } from '#renderer/app/clients/function-calls.ts';
import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import type { EnumOption } from '#renderer/core/views/model/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';

export type Matter = { id: string; label: string; noeud_id?: string };

export const MSG_DOSSIER_LIBELLE_PRIS = 'Un dossier porte déjà ce libellé.';
export const MSG_DOSSIER_CREATION_IMPOSSIBLE = 'Création du dossier impossible.';

const MATTERS_OFFSET_MAX = 100_000;
const UNIQUE_VIOLATION = '23505';

export const compare_matter_labels = (a: Matter, b: Matter) => compare_french(a.label, b.label);

/** By label. Throws rather than return a part of the list. */
export async function read_all_matters(signal?: AbortSignal): Promise<Matter[]> {
  const matters: Matter[] = [];
  for (let offset = 0; offset <= MATTERS_OFFSET_MAX; offset += DOCUMENT_ROWS_MAX) {
    const page = await read_documentation_lists({ projection: 'dossiers', offset, limit: DOCUMENT_ROWS_MAX }, signal);
    matters.push(...page.map((record) => ({ ...record, id: String(record.id), label: String(record.label) })));
    if (page.length < DOCUMENT_ROWS_MAX) return matters.sort(compare_matter_labels);
  }
  throw new Error('Liste des dossiers au-delà de la borne de lecture.');
}

export const matters_query = (keys: QueryKeys) => ({
  queryKey: keys.dossiers,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: () => read_all_matters(),
});

export function useDossiers({ enabled = true }: { enabled?: boolean } = {}) {
  return useQuery({ ...matters_query(useQueryKeys()), enabled });
}

export async function rpc_creer_dossier(label: string): Promise<CallResult<Matter>> {
  const p_label = label.trim();
  const { data, error } = await post_procedure(MATTER_CREATE_PROCEDURE, { p_label });
  const row: unknown = is_list(data) ? data[0] : undefined;
  if (error || !is_record(row)) {
    const message = error?.message || translate('app.matters.create_failed');
    return { ok: false, error: { code: error?.code || 'network_error', message } };
  }
  return { ok: true, value: { id: String(row.dossier_id), label: p_label, noeud_id: String(row.noeud_id) } };
}

/** Replaces the document's matters as a whole. */
export async function rpc_set_document_dossiers(
  document_id: string,
  matter_ids: readonly string[],
  marks: RequestMarks,
): Promise<CallResult<void>> {
  const parameters = { p_document_id: document_id, p_dossier_ids: [...matter_ids] };
  const { error } = await post_procedure(SET_DOCUMENT_MATTERS_PROCEDURE, parameters, undefined, mark_headers(marks));
  if (!error) return { ok: true, value: undefined };
  // Without an answer there is no code, and the message is the browser's own English text.
  const message = error.code ? error.message : translate('core.entity_actions.menu_network');
  return { ok: false, error: { code: error.code || 'network_error', message } };
}

/** Labels are compared without case; those that name no matter come back as they were given. */
export function matter_ids_from_labels(labels: readonly string[], matters: readonly Matter[]) {
  const by_label = new Map(matters.map(({ id, label }) => [label.toLowerCase(), id]));
  const id_of = (label: string) => by_label.get(label.trim().toLowerCase());
  return {
    ids: [...new Set(labels.flatMap((label) => id_of(label) ?? []))],
    unknown: labels.filter((label) => id_of(label) === undefined),
  };
}

/** A label that the cached matters lack may name one that a colleague has created since, so they are read again. */
export async function resolve_matter_labels(client: QueryClient, keys: QueryKeys, labels: readonly string[]) {
  const resolved = matter_ids_from_labels(labels, client.getQueryData<Matter[]>(keys.dossiers) ?? []);
  if (resolved.unknown.length === 0) return resolved;
  return matter_ids_from_labels(labels, await client.fetchQuery({ ...matters_query(keys), staleTime: 0 }));
}

export function matter_options(matters: readonly Matter[] = []): EnumOption[] {
  return matters.map(({ label }) => ({ value: label, label }));
}

/** The new matter is in the cached list as soon as the promise resolves, so it can be linked at once. */
export function useCreateDossier(): (label: string) => Promise<Matter> {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return useCallback(
    async (label) => {
      const result = await rpc_creer_dossier(label);
      if (!result.ok) {
        // A first read that began before the creation would go on, and lack the matter.
        await client.cancelQueries({ queryKey: keys.dossiers });
        await client.invalidateQueries({ queryKey: keys.dossiers });
        // A colleague has created it: it can now be chosen.
        if (result.error.code === UNIQUE_VIOLATION) throw new Error(MSG_DOSSIER_LIBELLE_PRIS);
        // Only the answer may have been lost.
        const made = client.getQueryData<Matter[]>(keys.dossiers)?.find((matter) => matter.label === label.trim());
        if (!made) throw new Error(MSG_DOSSIER_CREATION_IMPOSSIBLE);
        return made;
      }
      const matter = result.value;
      // Before the others are read, it would seem to be the only one.
      if (!client.getQueryData(keys.dossiers)) await client.prefetchQuery(matters_query(keys));
      client.setQueryData<Matter[]>(keys.dossiers, (matters) =>
        matters?.every(({ id }) => id !== matter.id) ? [...matters, matter].sort(compare_matter_labels) : matters,
      );
      void client.invalidateQueries({ queryKey: keys.dossiers });
      return { id: matter.id, label: matter.label };
    },
    [client, keys],
  );
}

/** For a select that creates its missing option: null tells it that nothing was created. */
export function useCreateDossierLabel(): (label: string) => Promise<string | null> {
  const create = useCreateDossier();
  return useCallback(
    (label) =>
      create(label).then(
        (matter) => matter.label,
        () => null,
      ),
    [create],
  );
}
