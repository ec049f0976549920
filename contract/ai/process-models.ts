import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, type Fault, stripping, type ValueRule, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { process_usage_key } from '#contract/kit/text-patterns.ts';
import {
  AI_PROVIDER_IDS,
  AI_USAGES,
  type AiProviderId,
  type AiUsage,
  find_provider,
} from '#renderer/manifest/registries/ai-providers.ts';
import { MODEL_TEXT_REFUSED, ModelName, model_text_allowed } from '#renderer/manifest/registries/model-names.ts';
import { PIPELINE_STAGES, PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

/** Why a process runs with the model it has, or with none. */
export const PROCESS_MODEL_VERDICTS = [
  'sans_modele',
  'defaut',
  'admis',
  'refuse',
  'sans_effet',
  'byok',
  'sans_cle',
  'choisi',
  'aucun',
] as const;

export const PROCESS_MODEL_LIMITS = {
  provider: 64,
  /** In Unicode characters. */
  model: 200,
  reason: 2000,
  warning: 2000,
  warnings_count: 50,
  verrou: 300,
} as const;

const LIMITS = PROCESS_MODEL_LIMITS;

/** One kind of model that a process calls. */
export type ProcessUsageLine = {
  process_id: string;
  usage: AiUsage;
  /** Why the firm can't choose this model; null when it can. */
  verrou: string | null;
  reglable: boolean;
  /** The process can run without this model. */
  optionnel: boolean;
};

const LOCKED_LINES: Readonly<Record<string, string>> = {
  [process_usage_key('recherche', 'embeddings')]: 'suit le modèle de vectorisation du fonds — un seul espace vectoriel',
  [process_usage_key('seo_gate', 'embeddings')]:
    'suit le modèle de vectorisation du fonds — la cible se compare aux passages dans leur espace',
};
const OPTIONAL_LINES = [process_usage_key('recherche', 'reranker')];

/** Page and back end must derive the same lines: the plan holds one entry for each. */
export const PROCESS_USAGE_LINES: readonly ProcessUsageLine[] = PROCESS_REGISTRY.flatMap(({ id, modeles_requis }) =>
  modeles_requis.map((usage) => {
    const key = process_usage_key(id, usage);
    const verrou = LOCKED_LINES[key] ?? null;
    return { process_id: id, usage, verrou, reglable: verrou === null, optionnel: OPTIONAL_LINES.includes(key) };
  }),
);

/** The processes that call a model. */
export const MODEL_PROCESSES = PROCESS_REGISTRY.filter(({ modeles_requis }) => modeles_requis.length > 0).map(
  ({ id }) => id,
);

/** The processes that stream their response. */
export const STREAMING_PROCESSES: readonly string[] = ['converse'];

export function provider_can_stream(provider_id: string): boolean {
  const provider = find_provider(provider_id);
  return provider?.adaptateur === 'openai_compatible' && !provider.cantonnement;
}

const PROVIDER_NAME = text({ min: 1, max: LIMITS.provider });
const MODEL_NAME = text({ min: 1, max: LIMITS.model, unit: 'characters' });
const VECTOR_VERSION = text({ min: 1, max: 300, unit: 'characters' }).nullable();
const REASON = text({ min: 1, max: LIMITS.reason });
/** The firm's own key, or the platform's. */
export const KEY_KIND = z.enum(['propre', 'plateforme']);

export const ModelRef = stripping(() => ({ provider: PROVIDER_NAME, model: MODEL_NAME }));
export type ModelRef = z.infer<typeof ModelRef>;

export const PipelineStageLine = stripping(() => ({
  stage: z.enum(PIPELINE_STAGES),
  calls_provider: z.boolean(),
  category: z.enum(['llm', 'embeddings']).nullable(),
  wired: z.boolean(),
  default: ModelRef.nullable(),
  override: ModelRef.nullable(),
  effective: ModelRef.nullable(),
  verdict: z.enum(PROCESS_MODEL_VERDICTS),
  reason: REASON,
}));
export type PipelineStageLine = z.infer<typeof PipelineStageLine>;

export const ProcessModelChoice = stripping(() => ({
  process_id: z.enum(MODEL_PROCESSES),
  parent: text({ pattern: /^[a-z][a-z0-9_]{0,63}$/ })
    .nullable()
    .default(null),
  usage: z.enum(AI_USAGES),
  /** What the firm chose. */
  choix: ModelRef.nullable(),
  cle: KEY_KIND.nullable(),
  surcharge_plateforme: ModelRef.nullable(),
  defaut: ModelRef.nullable(),
  effective: ModelRef.nullable(),
  verdict: z.enum(PROCESS_MODEL_VERDICTS),
  reason: REASON,
  verrou: text({ min: 1, max: LIMITS.verrou }).nullable(),
  fournisseurs_disponibles: z
    .array(stripping({ id: z.enum(AI_PROVIDER_IDS), cle: KEY_KIND }))
    .max(AI_PROVIDER_IDS.length),
  /** The model that the last run used. */
  dernier_passage: stripping({
    provider: PROVIDER_NAME.nullable(),
    model: MODEL_NAME,
    observed_at: text({ min: 1, max: 64 }),
  }).nullable(),
}));
export type ProcessModelChoice = z.infer<typeof ProcessModelChoice>;

/** The process that finds a document's date and authors. It has no model of its own. */
export const DatingLine = stripping(() => ({
  process_id: z.literal('datation_auteurs'),
  parent: z.literal('semantic'),
  usage: z.null(),
  reason: REASON,
}));
export type DatingLine = z.infer<typeof DatingLine>;

/** The library's current vector space, the expected one, and how much remains to be recomputed. */
export const CorpusVectorState = closed(() => ({
  version_courante: VECTOR_VERSION,
  version_cible: VECTOR_VERSION,
  dimension_courante: z.int().min(1).max(16_000).nullable(),
  dimension_cible: z.int().min(1).max(16_000).nullable(),
  documents_restants: COUNT,
  passages_restants: COUNT,
  caracteres_restants: COUNT,
}));
export type CorpusVectorState = z.infer<typeof CorpusVectorState>;

export const PipelinePlanRequest = closed(() => ({}));
export type PipelinePlanRequest = z.infer<typeof PipelinePlanRequest>;

export const PipelinePlan = stripping(() => ({
  stages: z.array(PipelineStageLine).length(PIPELINE_STAGES.length),
  processus: z.array(z.union([ProcessModelChoice, DatingLine])).length(PROCESS_USAGE_LINES.length + 1),
  warnings: z.array(text({ min: 1, max: LIMITS.warning })).max(LIMITS.warnings_count),
  fonds: CorpusVectorState.nullish(),
}));
export type PipelinePlan = z.infer<typeof PipelinePlan>;

export const PIPELINE_PLAN_CALL = define_call({
  path: 'pipeline-plan',
  request: PipelinePlanRequest,
  response: PipelinePlan,
});

const USAGE_LINE = { process_id: z.enum(MODEL_PROCESSES), usage: z.enum(AI_USAGES) };
const MODEL_CHOICE = {
  ...USAGE_LINE,
  provider: z.enum(AI_PROVIDER_IDS),
  model: ModelName,
  /** Also recomputes the library's vectors. */
  revectoriser: z.literal(true).optional(),
};

type UsageLine = { process_id: string; usage: AiUsage };
type ModelChoice = UsageLine & { provider: AiProviderId; model: string };

const LINE_IS_OPEN: ValueRule<UsageLine> = { path: ['process_id'], fault_of: line_fault };
const MODEL_IS_NO_KEY: ValueRule<ModelChoice> = {
  path: ['model'],
  holds: ({ model, provider }) => model_text_allowed(model, provider),
  message: MODEL_TEXT_REFUSED,
};

function line_fault({ process_id, usage }: UsageLine): Fault | undefined {
  const line = PROCESS_USAGE_LINES.find((known) => known.process_id === process_id && known.usage === usage);
  if (!line) return { message: `le processus « ${process_id} » n'appelle pas l'usage « ${usage} »` };
  if (line.verrou === null) return undefined;
  return { message: `la ligne ${process_usage_key(process_id, usage)} est verrouillée : ${line.verrou}` };
}

function usage_fault({ provider, usage }: ModelChoice, list_usages: boolean): Fault | undefined {
  const usages = find_provider(provider)?.usages;
  if (!usages || usages.includes(usage)) return undefined;
  const message = `le fournisseur « ${provider} » ne déclare pas l'usage « ${usage} »`;
  return { message: list_usages ? `${message} (registre : ${usages.join(', ')})` : message };
}

function streaming_fault({ process_id, usage, provider }: ModelChoice): Fault | undefined {
  if (usage !== 'llm' || !STREAMING_PROCESSES.includes(process_id) || provider_can_stream(provider)) return undefined;
  return {
    message: `le fournisseur « ${provider} » ne sait pas produire une réponse au fil de l'eau, et « ${process_id} » streame la sienne — la choisir rendrait l'assistant muet`,
  };
}

export const ProcessModelSetRequest = with_rules(closed(MODEL_CHOICE), [
  MODEL_IS_NO_KEY,
  LINE_IS_OPEN,
  { path: ['provider'], fault_of: (choice) => usage_fault(choice, true) },
  { path: ['provider'], fault_of: streaming_fault },
]);
export type ProcessModelSetRequest = z.infer<typeof ProcessModelSetRequest>;

export const PROCESS_MODEL_SET_CALL = define_call({
  path: 'process-models',
  body_action: 'set',
  request: ProcessModelSetRequest,
  response: ProcessModelChoice,
  replaces: true,
});

export const ProcessModelResetRequest = with_rules(closed(USAGE_LINE), [LINE_IS_OPEN]);
export type ProcessModelResetRequest = z.infer<typeof ProcessModelResetRequest>;

export const PROCESS_MODEL_RESET_CALL = define_call({
  path: 'process-models',
  body_action: 'reset',
  request: ProcessModelResetRequest,
  response: ProcessModelChoice,
});

export const REVECTORISATION_PAGE_DEFAULT = 25;
const PAGE_SIZE = z.int().min(1).max(200);

/** How many documents one call queues. */
export const RevectorisationRequest = closed(() => ({ page_size: PAGE_SIZE.default(REVECTORISATION_PAGE_DEFAULT) }));
export type RevectorisationRequest = z.infer<typeof RevectorisationRequest>;

/** The body of the function `process-models`. */
export const ProcessModelsRequest = z.discriminatedUnion('action', [
  with_rules(
    closed(() => ({ action: z.literal('set'), ...MODEL_CHOICE })),
    [LINE_IS_OPEN, MODEL_IS_NO_KEY, { path: ['provider'], fault_of: (choice) => usage_fault(choice, false) }],
  ),
  with_rules(
    closed(() => ({ action: z.literal('reset'), ...USAGE_LINE })),
    [LINE_IS_OPEN],
  ),
  closed(() => ({ action: z.literal('revectoriser'), page_size: PAGE_SIZE.optional() })),
  closed(() => ({ action: z.literal('chat_modele'), actif: z.boolean() })),
  closed(() => ({ action: z.literal('member_notice_read') })),
  closed(() => ({ action: z.literal('member_notice_confirm') })),
]);
export type ProcessModelsRequest = z.infer<typeof ProcessModelsRequest>;

export const RevectorisationProgress = closed(() => ({
  enfiles: COUNT,
  restants: COUNT,
  echecs: COUNT,
  version_cible: VECTOR_VERSION,
}));
export type RevectorisationProgress = z.infer<typeof RevectorisationProgress>;

export const REVECTORISATION_CALL = define_call({
  path: 'process-models',
  body_action: 'revectoriser',
  request: RevectorisationRequest,
  response: RevectorisationProgress,
});

/** Whether members may change the model of the conversation. */
export const ChatModelPermission = closed(() => ({ actif: z.boolean() }));
export type ChatModelPermission = z.infer<typeof ChatModelPermission>;

export const CHAT_MODEL_PERMISSION_CALL = define_call({
  path: 'process-models',
  body_action: 'chat_modele',
  request: ChatModelPermission,
  response: ChatModelPermission,
});

/** When the firm declared that its members were informed of the read log; null until then. */
export const MemberNoticeState = closed(() => ({ read_journal_information_at: text({ min: 1 }).nullable() }));
export type MemberNoticeState = z.infer<typeof MemberNoticeState>;

export const MEMBER_NOTICE_READ_CALL = define_call({
  path: 'process-models',
  body_action: 'member_notice_read',
  request: closed(() => ({})),
  response: MemberNoticeState,
});

export const MEMBER_NOTICE_CONFIRM_CALL = define_call({
  path: 'process-models',
  body_action: 'member_notice_confirm',
  request: closed(() => ({})),
  response: MemberNoticeState,
});
