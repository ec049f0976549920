import { IngestDocumentResult } from '#contract/documents/ingest.ts';
import { type CallResult, CapabilityError } from '#renderer/app/errors/capability-error.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { dispatch_writer_source, value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import { DOSSIER_NATURE, DOSSIERS_TABLE_ID } from './document-tables.ts';
import { type IngestPayload, ingest_with_reservation, post_republish_document } from './ingest-client.ts';
import { rpc_creer_dossier } from './matters.ts';

const with_title = (entry: unknown, title: unknown): Row => ({ ...Object(entry), title: String(title).trim() });

async function ingest_document({ entry, title, relations, decision }: Row) {
  const { relations: _, ...body } = with_title(entry, title);
  if (!decision_agrees(Object(decision), body.doublon_acquitte)) throw new Error("Décision d'ingestion incohérente");
  const has_relations = is_list(relations) && relations.length > 0;
  return value_or_throw(await ingest_with_reservation(has_relations ? { ...body, relations } : body));
}

/** A duplicate is sent only with the user's acknowledgement, and nothing else carries one. */
function decision_agrees({ state, choice }: Partial<RowDecision>, acknowledgement: unknown): boolean {
  if (state === 'ready') return acknowledgement === undefined && choice !== 'skip';
  const set_aside = is_record(acknowledgement) ? acknowledgement.documents_ecartes : undefined;
  return state === 'duplicate' && choice === 'import_anyway' && is_list(set_aside) && set_aside.length > 0;
}

/** `publish` sends the whole text; the wizard has its own, which replaces nobody's. */
export const republish_with =
  (publish: (payload: object) => Promise<CallResult<unknown>>) =>
  async ({ entry, title, document_id }: Row) => {
    const body = with_title(entry, title);
    if (body.document_id !== document_id) throw new Error('Cible de republication incohérente');
    return value_or_throw(await publish(body));
  };

async function create_dossier({ table, term }: Row) {
  if (table !== DOSSIERS_TABLE_ID || typeof term !== 'string') throw new Error('Création de relation non déclarée');
  const created = await rpc_creer_dossier(term);
  if (!created.ok) throw new Error(created.error.message);
  const { id, noeud_id, label } = created.value;
  return { ref_id: id, dossier_id: id, noeud_id, nature_code: DOSSIER_NATURE, designation: label };
}

/** The writers that the declared import processes name. */
export const DOCUMENT_CAPACITY_ADAPTERS = {
  ingest_document,
  republish_document: republish_with((payload) => post_republish_document(payload)),
  create_dossier,
} satisfies WriterAdapters;

const ACKNOWLEDGED_DUPLICATE: RowDecision = {
  state: 'duplicate',
  reason_code: 'duplicate',
  choices: ['import_anyway'],
  choice: 'import_anyway',
};

/** Sends one prepared payload through the declared writer, outside any dialog. */
export async function write_ingest_entry(entry: IngestPayload): Promise<CallResult<IngestDocumentResult>> {
  const { steps, row_writers } = confirmed_process_by_id('document_ingest_single');
  const source = steps.find(({ id }) => id === row_writers?.create)?.source;
  if (source?.kind !== 'capacity') throw new Error('Écrivain documentaire non déclaré');

  const decision = entry.doublon_acquitte ? ACKNOWLEDGED_DUPLICATE : { state: 'ready' };
  const inputs = { entry, title: entry.title, relations: entry.relations ?? [], decision };
  try {
    const value = await dispatch_writer_source(source, inputs, { ingest_document });
    return { ok: true, value: IngestDocumentResult.parse(value) };
  } catch (error) {
    if (error instanceof CapabilityError) return { ok: false, error: error.capability_error };
    throw error;
  }
}
