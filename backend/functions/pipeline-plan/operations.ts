import {
  PIPELINE_PLAN_CALL,
  type PipelineStageLine,
  PROCESS_USAGE_LINES,
  type ProcessModelChoice,
} from '#contract/ai/process-models.ts';
import { counted } from '#contract/kit/numbers.ts';
import { PIPELINE_STAGES, type PipelineStage, PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { read_corpus_vectors } from '../../providers/corpus-vectors.ts';
import { plan_line, read_line_context } from '../../providers/plan-lines.ts';

/** The dating and authors step is listed among the others, although it uses no model. */
const DATING = {
  process_id: 'datation_auteurs',
  parent: 'semantic',
  usage: null,
  reason: 'Les dates et les auteurs se lisent dans le texte, sans modèle.',
} as const;

/** These steps are skipped without a model; the others fall back on rules. */
const RUN_ONLY_WITH_A_MODEL = ['date_par_modele', 'themes_resume'];

const pipeline_plan = define_operation({
  ...PIPELINE_PLAN_CALL,
  rights: 'member',
}).run(async ({ tx }) => {
  const context = await read_line_context(tx);
  const lines = PROCESS_USAGE_LINES.map((line) => plan_line(context, line));
  const before_dating = lines.findIndex(({ process_id }) => process_id === 'structure') + 1;
  const vectors = lines.find(({ process_id }) => process_id === 'embeddings');
  // A choice that has lost its key is still the target.
  const fonds = await read_corpus_vectors(tx, vectors?.effective ?? vectors?.choix ?? null);
  return {
    stages: PIPELINE_STAGES.map((stage) => stage_line(stage, lines)),
    processus: [...lines.slice(0, before_dating), DATING, ...lines.slice(before_dating)],
    warnings: [...missing_steps(lines), ...left_behind(vectors, fonds.documents_restants)],
    fonds,
  };
});

/** A stage that runs several processes is shown with the model of the first that has one. */
function stage_line(stage: PipelineStage, lines: ProcessModelChoice[]): PipelineStageLine {
  const line = lines.find(({ process_id, parent }) => process_id === stage || parent === stage);
  if (!line) {
    return {
      stage,
      calls_provider: false,
      category: null,
      wired: false,
      default: null,
      override: null,
      effective: null,
      verdict: 'sans_modele',
      reason: 'Cette étape n’appelle aucun modèle.',
    };
  }
  const { usage, defaut, effective, verdict, reason } = line;
  const category = usage === 'embeddings' ? 'embeddings' : 'llm';
  return {
    stage,
    calls_provider: true,
    category,
    wired: true,
    default: defaut,
    override: null,
    effective,
    verdict,
    reason,
  };
}

function missing_steps(lines: ProcessModelChoice[]): string[] {
  const missing = lines.filter(({ process_id, effective }) => RUN_ONLY_WITH_A_MODEL.includes(process_id) && !effective);
  if (missing.length === 0) return [];
  const names = missing.map((line) => PROCESS_REGISTRY.find(({ id }) => id === line.process_id)?.libelle_court);
  return [`Faute de modèle d’IA, ces traitements ne s’exécutent pas : ${names.join(', ')}.`];
}

/** A key or a reset can change the embeddings model without a choice, and then no re-vectorising is offered. */
function left_behind(vectors: ProcessModelChoice | undefined, documents: number): string[] {
  if (!vectors?.effective || vectors.choix || documents === 0) return [];
  const [are_not, them] = documents > 1 ? ['ne sont pas vectorisés', 'les'] : ['n’est pas vectorisé', 'le'];
  return [
    `${counted(documents, 'document')} ${are_not} avec « ${vectors.effective.model} » : seule la recherche par les mots ${them} trouve. Sélectionnez-${them} dans Documents, puis relancez le processus « Vecteurs ».`,
  ];
}

export const PIPELINE_PLAN: Operation[] = [pipeline_plan];
