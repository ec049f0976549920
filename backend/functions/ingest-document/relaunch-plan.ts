import { PIPELINE_STAGE } from '#contract/documents/document-fields.ts';
import type { ReprocessItem, ReprocessRefusalCode, ReprocessSelector } from '#contract/documents/reprocessing.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type RefusalCode, refuse } from '../../http/refusals.ts';
import { forget_pages } from '../../processing/recognise/saved-pages.ts';
import { find_process, ORCHESTRATOR, planned_processes } from '../../processing/run-plan.ts';
import { documents_in_progress, HAS_WHOLE_PASSAGES, open_run } from '../../processing/runs.ts';
import { type ModelSettings, read_model_settings } from '../../providers/model-settings.ts';
import { resolve_model } from '../../providers/resolve-model.ts';

export type SelectedDocument = {
  id: string;
  status: string;
  is_trashed: boolean;
  has_text: boolean;
  has_whole_passages: boolean;
  characters: number;
  outline_characters: number;
  date_source: string | null;
  file_bytes: number | null;
};

export type RelaunchPlan = {
  selector: ReprocessSelector;
  processes: string[];
  widened: boolean;
  extended_by_data: boolean;
  plan_uncertain: boolean;
};

type Reason = keyof typeof REFUSALS;
type Refused = { status: 'refused'; reason_code: Reason; process_id?: string };
export type PlannedRelaunch = { document: SelectedDocument; requested: string[]; outcome: RelaunchPlan | Refused };

/** The message for each reason, when the request is about a single document. */
const REFUSALS = {
  DOCUMENT_IN_TRASH: ['RESSOURCE_EN_CORBEILLE', 'Ce document est dans la corbeille : restaurez-le d’abord.'],
  RELANCE_ENVOI_REQUIS: [
    'RELANCE_ENVOI_REQUIS',
    'Le fichier de ce document n’est pas encore lu, ou a été refusé : réessayez dans un instant, ou envoyez-le de nouveau.',
  ],
  RUN_IN_PROGRESS: ['RELANCE_RUN_CONCURRENT', 'Un traitement de ce document est déjà en cours.'],
  PROCESS_NOT_DECLARED: ['PROCESSUS_NON_DECLARE', 'Ce traitement n’existe pas.'],
  PROCESS_NOT_RELAUNCHABLE: ['PROCESSUS_NON_RELANÇABLE', 'Ce traitement ne se relance pas sur un document.'],
  DOCUMENT_NOT_PROCESSED: [
    'RELANCE_ENFANT_DOCUMENT_NON_TRAITE',
    'Ce document n’est pas traité : relancez son traitement complet.',
  ],
  MODEL_PROCESS_MEMBER_ONLY: ['RELANCE_MODELE_RESERVEE_MEMBRE', 'Ce traitement est réservé à l’administrateur.'],
} as const satisfies Partial<Record<ReprocessRefusalCode, [RefusalCode, string]>>;

export const relaunch_refusal = (reason: Reason) => refuse(REFUSALS[reason][0], REFUSALS[reason][1]);

/** The model that a process of the chain would call, if it calls one and the firm has one. */
export function model_of(settings: ModelSettings, process_id: string) {
  const [usage] = find_process(process_id)?.modeles_requis ?? [];
  return usage ? resolve_model(settings, process_id, usage).effective : null;
}

/** What a relaunch of each selected document would run, or why it is refused. Writes nothing. */
export async function plan_selection(tx: FirmTransaction, items: ReprocessItem[]) {
  const asked = new Map<string, string[]>();
  for (const { document_id, process_id } of items)
    asked.set(document_id, [...(asked.get(document_id) ?? []), process_id]);
  const ids = [...asked.keys()];
  const rows = await tx.rows<SelectedDocument>(
    `select id, status, deleted_at is not null as is_trashed, content_markdown is not null as has_text, characters,
       date_source, ${HAS_WHOLE_PASSAGES} as has_whole_passages,
       (select coalesce(sum(length(heading ->> 'title')), 0)::integer from jsonb_array_elements(structure_hn) as heading)
         as outline_characters,
       (select size_bytes from fichiers where document_id = documents.id) as file_bytes
     from documents where id = any ($1)`,
    [ids],
  );
  const documents = new Map(rows.map((document) => [document.id, document]));
  const in_progress = await documents_in_progress(tx, ids);
  const settings = await read_model_settings(tx);
  const may_call_models = tx.identity.role === 'admin';

  function outcome_of(document: SelectedDocument, requested: string[]): RelaunchPlan | Refused {
    const refused = (reason_code: Reason, process_id?: string): Refused => ({
      status: 'refused',
      reason_code,
      process_id,
    });
    if (document.is_trashed) return refused('DOCUMENT_IN_TRASH');
    if (!document.has_text) return refused('RELANCE_ENVOI_REQUIS');
    if (in_progress.has(document.id)) return refused('RUN_IN_PROGRESS');
    for (const process_id of requested) {
      const process = find_process(process_id);
      if (!process) return refused('PROCESS_NOT_DECLARED', process_id);
      if (!process.capacites.includes('reprocess_document_from_stage'))
        return refused('PROCESS_NOT_RELAUNCHABLE', process_id);
      if (process.parent === null) continue;
      if (!['processed', 'degraded'].includes(document.status)) return refused('DOCUMENT_NOT_PROCESSED', process_id);
      if (!may_call_models && model_of(settings, process_id)) return refused('MODEL_PROCESS_MEMBER_ONLY', process_id);
    }
    return plan_of(document, requested);
  }

  const planned: PlannedRelaunch[] = [...asked].flatMap(([id, requested]) => {
    const document = documents.get(id);
    return document ? [{ document, requested, outcome: outcome_of(document, requested) }] : [];
  });
  return { planned, not_found: ids.filter((id) => !documents.has(id)), settings };
}

/** A document without passages of its present text gets them with any relaunch, or it would end processed and unfindable. */
function plan_of({ has_whole_passages }: SelectedDocument, requested: string[]): RelaunchPlan {
  const declared = planned_processes(requested);
  const processes = has_whole_passages ? declared : planned_processes([...requested, 'chunking']);
  const family = (process_id: string) => {
    const process = find_process(process_id);
    return [process_id, process?.parent, ...(process?.enfants ?? [])];
  };
  const named = new Set(requested.flatMap(family));
  const [only] = requested.length === 1 ? requested : [];
  const is_sub_process = only !== undefined && find_process(only)?.parent;
  return {
    selector: is_sub_process ? { process_id: only } : { from_stage: PIPELINE_STAGE.parse(declared[0]) },
    processes,
    widened: !requested.includes(ORCHESTRATOR) && declared.some((process_id) => !named.has(process_id)),
    extended_by_data: processes.length > declared.length,
    plan_uncertain: false,
  };
}

/** Returns the id of the run. Scanned pages are recognised again only if the reading of the file itself was chosen. */
export async function launch(tx: FirmTransaction, document_id: string, { processes }: RelaunchPlan, chosen: string[]) {
  if (chosen.includes('hash')) await forget_pages(tx, document_id);
  return open_run(tx, document_id, { processes, chosen, reread_file: processes.includes('hash') });
}
