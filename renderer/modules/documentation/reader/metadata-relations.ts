/*
 * Supplies the dialog inputs for linking a document to something else, and splits each search,
 * write and creation by target table. Matters go through a link service that works with labels and
 * ends in the panel's own matters writer, so they get the same check and refresh as an edit made
 * in the panel. Other entities are searched on the backend and written as edges between two graph
 * nodes. The service is built once per mounted component, so it reaches the current record through
 * a ref and the current matters through the query cache.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useLayoutEffect, useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { apply_list_edit } from '#renderer/app/clients/list-edits.ts';
import { relations_cibles_table } from '#renderer/app/clients/relations.ts';
import { ENTITY_SEARCH_LIMIT } from '#renderer/core/entities/entity-search.ts';
import { field_writer_projection, write_projection_field } from '#renderer/core/processes/field-writers.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type {
  RelationAddInputs,
  RelationAddRequest,
  RelationAddSearchResult,
  RelationRemovalResult,
  RelationWriteResult,
} from '#renderer/core/records/relations/relation-add-state.ts';
import { add_relation } from '#renderer/core/records/relations/relation-writes.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { relation_candidate } from '#renderer/modules/tables/columns/relation-adder.ts';
import { DOCUMENT_FALLBACK_TITLE } from '#renderer/shell/state/document-tabs.ts';
import {
  DOCUMENTATION_MODULE_ID,
  DOCUMENTS_TABLE_ID,
  DOSSIERS_TABLE_ID,
  MATTERS_RELATION_KEY,
  RELATION_TABLES,
} from '../data/document-tables.ts';
import { dossier_link_service, dossiers_of } from '../data/matter-links.ts';
import { type Matter, matters_query, resolve_matter_labels, useCreateDossier } from '../data/matters.ts';
import { document_title_of, row_identifier } from '../views/screen-rules.ts';
import { DOCUMENT_PROJECTION, type MetadataWrites } from './metadata-writes.ts';

const DEGRADATION_NOTICES: Readonly<Record<string, TextKey>> = {
  TERME_TROP_COURT: 'documentation.document_meta_panel.search_term_too_short',
  RELATIONS_TYPES_PAR_CIBLE_MAX: 'documentation.document_meta_panel.relation_types_limited',
};

/** Adds a relation to one document: a matter through the link service, any other entity as an edge of the graph. */
export function useDocumentRelationAdd(
  row: Row,
  reachable: readonly { id: string }[],
  writes: MetadataWrites,
): RelationAddInputs {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const creer_dossier = useCreateDossier();
  // The link service keeps the closures of the first render. Without this ref its writes would
  // start from the record and the checks of that render, however often the panel has been
  // refreshed since.
  const latest_writes = useRef(writes);
  // Updated after the commit and before the browser paints, so an action on the visible panel
  // finds the writes of that same render.
  useLayoutEffect(() => {
    latest_writes.current = writes;
  });
  // The lazy initializer runs once. The client, the keys and the creation function are therefore
  // those of the first render; only what is read through the cache or the ref stays current.
  const [matter_links] = useState(() =>
    dossier_link_service({
      get dossiers() {
        // Read at each access, and empty as long as the matters have not been loaded.
        // `lire_dossiers` is the way to wait for them.
        return client.getQueryData<Matter[]>(keys.dossiers) ?? [];
      },
      lire_dossiers: () => client.ensureQueryData(matters_query(keys)),
      identifiant: row_identifier,
      async ecrire_liaison(_document_id, labels, edited) {
        // Brings the cached matters up to date. If that fails, a label that the write doesn't know may well exist.
        const read = await resolve_matter_labels(client, keys, labels).catch(as_error);
        // The edit is the change from the matters of the edited row to `labels`. It is replayed on
        // what the panel shows now instead of writing `labels` outright: if the row had A, the
        // user adds B and C has appeared since, C must not be lost.
        const shown = latest_writes.current.record.dossiers.map(({ label }) => label);
        const after = apply_list_edit(shown, { before: dossiers_of(edited), after: labels });
        const written = await write_matters(latest_writes.current, after);
        // A successful write counts even when the refresh of the matters failed. When both fail,
        // the refresh error is reported, because the refusal may only come from an outdated list.
        return written.ok || !(read instanceof Error) ? written : { ok: false, message: read };
      },
      creer_dossier,
    }),
  );

  async function write_edge(choice: RelationAddRequest): Promise<RelationWriteResult> {
    const { ligne_noeud_id: own_node, candidat, option } = choice;
    // An edge needs a node at both ends. A document or candidate that is not in the graph gets a
    // refusal with a reason, and nothing is sent.
    if (!own_node || !candidat.noeud_id) {
      return { ok: false, message: t('documentation.document_meta_panel.relation_unavailable_off_graph') };
    }
    return add_relation(client, keys, own_node, candidat.noeud_id, option);
  }

  const created_elsewhere = t('documentation.document_meta_panel.entity_created_in_module');
  // Matters are offered for every document, the other tables only when they are among the
  // reachable ones.
  return {
    libelleLigne: document_title_of(row).trim() || DOCUMENT_FALLBACK_TITLE,
    tables: RELATION_TABLES.filter(({ id }) => id === DOSSIERS_TABLE_ID || reachable.some((table) => table.id === id)),
    // The abort signal goes to the entity search only; the matter search is called without it.
    rechercher: (search, signal) =>
      search.table === DOSSIERS_TABLE_ID
        ? matter_links.rechercher(search)
        : search_entities(row_identifier(row), search, signal),
    ecrire: (choice) => (choice.table === DOSSIERS_TABLE_ID ? matter_links.ecrire(row, choice) : write_edge(choice)),
    async creer(creation) {
      // Only matters can be created here, as `creation_tables` announces. A request for another
      // table rejects with the same text that is given as the reason creation is unavailable.
      if (creation.table !== DOSSIERS_TABLE_ID) throw new Error(created_elsewhere);
      return matter_links.creer(creation);
    },
    creation_tables: [DOSSIERS_TABLE_ID],
    creationIndisponibleMotif: created_elsewhere,
  };
}

/**
 * Runs the panel's input check first, since it turns labels into the ids that the writer takes,
 * then writes through the panel's adapters. A refusal by the check comes back as a result before
 * any writer is called.
 */
async function write_matters(writes: MetadataWrites, labels: readonly string[]): Promise<RelationRemovalResult> {
  const check = writes.check_input(MATTERS_RELATION_KEY, labels);
  if (!check.ok) return { ok: false, message: check.motif ?? '' };
  const writer = field_writer_projection(DOCUMENTATION_MODULE_ID, DOCUMENT_PROJECTION, MATTERS_RELATION_KEY);
  const { context, adapters } = writes;
  try {
    await write_projection_field(
      DOCUMENTATION_MODULE_ID,
      writer,
      context,
      MATTERS_RELATION_KEY,
      check.valeur,
      adapters,
    );
    return { ok: true };
  } catch (thrown) {
    // A rejected write becomes a result as well, so the caller has one shape to test for both
    // kinds of failure.
    return { ok: false, message: as_error(thrown) };
  }
}

/**
 * Returns the document's own node id next to the candidates, under the field name that
 * `write_edge` requires in a request. When there is no such id, the banner says so already at the
 * search, before a choice can be refused.
 */
async function search_entities(
  document_id: string,
  { table, terme }: { table: string; terme: string },
  signal: AbortSignal,
): Promise<RelationAddSearchResult> {
  const search = { ressource: DOCUMENTS_TABLE_ID, ligne_id: document_id, table, terme: terme.trim() };
  const { cibles, tronque, degradations, ligne } = value_or_throw(
    await relations_cibles_table({ ...search, limite: ENTITY_SEARCH_LIMIT }, signal),
  );
  // The set holds text keys, so a limit reported twice gives one notice. A code without an entry
  // maps to an empty list, which `flatMap` drops: two TERME_TROP_COURT and one unknown code leave
  // a single notice.
  const notices = new Set(degradations.flatMap(({ code }) => own_entry(DEGRADATION_NOTICES, code) ?? []));
  return {
    candidats: cibles.map(relation_candidate),
    tronque,
    degradations: [...notices].map((key) => describe_message(key)),
    ligne_noeud_id: ligne.noeud_id,
    bandeau: ligne.noeud_id ? null : describe_message('documentation.document_meta_panel.relation_unavailable_no_node'),
  };
}
