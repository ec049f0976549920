import { BENCHMARK_METRICS } from '#contract/ai/benchmarks-and-costs.ts';
import type { CorpusVectorState, ProcessModelChoice } from '#contract/ai/process-models.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { model_publisher_country } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { parse_collection_state } from '#renderer/modules/dashboard/library-answers.ts';
import { benchmark_stage_label, PROCESS_BENCHMARK_STAGE, type ScoresByScope } from './benchmark-verdicts.ts';

/** The chat assistant: it has a line in the plan, but is shown apart from the processes. */
export const CHAT_PROCESS_ID = 'converse';

type LibraryState = ReturnType<typeof parse_collection_state>;

/** A provider that was chosen for a row whose model must still be typed. */
export type PendingChoice = { id: string; process_id: string; usage: string; provider: string };

export type UsedModelInputs = {
  fonds?: CorpusVectorState | null;
  library?: LibraryState;
  /** Why the library's state could not be read. */
  library_error?: string;
  pending?: PendingChoice | null;
  scores?: ScoresByScope;
};

/** Which model a process calls for one usage, and why. */
export type UsedModelRow = ReturnType<typeof build_used_model_row>;

export const line_id = ({ process_id, usage }: { process_id: string; usage: string }) => `${process_id}:${usage}`;

export function build_used_model_row(line: ProcessModelChoice, inputs: UsedModelInputs) {
  const { process_id, usage, effective, choix, surcharge_plateforme, defaut, dernier_passage } = line;
  const id = line_id(line);
  const est_vectorisation = process_id === 'embeddings' && usage === 'embeddings';
  return {
    id,
    process_id,
    usage,
    processus: process_label(process_id),
    fournisseur: effective?.provider ?? null,
    modele: effective?.model ?? null,
    cle: line.cle,
    etat: line.verdict,
    siege: find_provider(effective?.provider)?.siege ?? null,
    editeur: model_publisher_country(effective?.model ?? null, null)?.code ?? null,
    demande_fournisseur: choix?.provider ?? null,
    demande_modele: choix?.model ?? null,
    surcharge_fournisseur: surcharge_plateforme?.provider ?? null,
    surcharge_modele: surcharge_plateforme?.model ?? null,
    defaut_fournisseur: defaut?.provider ?? null,
    defaut_modele: defaut?.model ?? null,
    motif: line.reason,
    passage_fournisseur: dernier_passage?.provider ?? null,
    passage_modele: dernier_passage?.model ?? null,
    passage_date: dernier_passage && local_time(dernier_passage.observed_at),
    est_vectorisation,
    ...library_values(est_vectorisation ? inputs : {}),
    verrou: line.verrou,
    fournisseurs_disponibles: line.fournisseurs_disponibles,
    fournisseur_en_attente: inputs.pending?.id === id ? inputs.pending.provider : null,
    ...benchmark_values(process_id, inputs.scores),
  };
}

function library_values({ fonds, library, library_error }: UsedModelInputs) {
  // After a failed read the cache may still hold an older state, whose count of 0 must not skip the confirmation.
  const state = library_error === undefined ? library : undefined;
  return {
    fonds_documents: state?.documents ?? null,
    fonds_passages: state?.passages ?? null,
    fonds_caracteres: state?.caracteres ?? null,
    fonds_versions:
      library_error === undefined
        ? library_versions_text(state?.versions ?? [])
        : translate('settings.benchmarks_settings.library_state_unavailable', { error: library_error }),
    fonds_version_cible: fonds?.version_cible ?? null,
    fonds_dimension_cible: fonds?.dimension_cible ?? null,
    fonds_dimension_courante: fonds?.dimension_courante ?? null,
    fonds_documents_restants: fonds?.documents_restants ?? null,
    fonds_passages_restants: fonds?.passages_restants ?? null,
    fonds_caracteres_restants: fonds?.caracteres_restants ?? null,
  };
}

export function library_versions_text(versions: LibraryState['versions']): string | null {
  const texts = versions.map(({ version, passages }) =>
    passages === null ? version : `${version} — ${passages} passages`,
  );
  return texts.join(' · ') || null;
}

/** A process's own verdicts win over those of its stage. */
function benchmark_values(process_id: string, scores: ScoresByScope | undefined) {
  const stage = own_entry(PROCESS_BENCHMARK_STAGE, process_id);
  const own_scores = scores?.get(`p:${process_id}`);
  const benchmarks_scores = (stage && (own_scores ?? scores?.get(`s:${stage}`))) ?? {};
  if (own_scores) {
    const benchmarks_metrique = translate('settings.benchmarks_settings.average_score_attempted');
    return { benchmarks_scores, benchmarks_metrique, benchmarks_etape: process_label(process_id) };
  }
  return {
    benchmarks_scores,
    benchmarks_metrique: stage ? BENCHMARK_METRICS[stage].libelle_score : null,
    benchmarks_etape: stage ? benchmark_stage_label(stage) : null,
  };
}

export const row_provider = (row: UsedModelRow) => row.fournisseur_en_attente || row.fournisseur || null;
