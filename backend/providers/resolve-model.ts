import {
  type ModelRef,
  PROCESS_USAGE_LINES,
  type ProcessModelChoice,
  provider_can_stream,
  STREAMING_PROCESSES,
} from '#contract/ai/process-models.ts';
import { platform_embeddings_provider, provider_models } from '#renderer/manifest/registries/ai-models.ts';
import {
  AI_PROVIDER_REGISTRY,
  type AiUsage,
  credential_usage_allowed,
  find_provider,
  provider_primary_usage,
} from '#renderer/manifest/registries/ai-providers.ts';
import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { type ModelSettings, type ProviderKey, read_model_settings } from './model-settings.ts';
import { KEY_GONE } from './provider-error.ts';

/** Which model a process runs with, with whose key, and why. `effective` is null when it has none. */
export type ModelResolution = Pick<
  ProcessModelChoice,
  'choix' | 'cle' | 'defaut' | 'effective' | 'verdict' | 'reason' | 'verrou' | 'fournisseurs_disponibles'
>;
type Outcome = Pick<ModelResolution, 'cle' | 'effective' | 'verdict' | 'reason'>;

const EMBEDDINGS_PROCESS = 'embeddings';

const OUTCOMES = {
  no_model:
    'Aucun modèle d’IA n’est disponible pour cet usage. Un administrateur peut ajouter une clé dans les réglages.',
  key_gone: KEY_GONE,
  optional: 'Facultatif : sans ce modèle, les résultats gardent l’ordre de la recherche.',
  chosen: 'Choisi par le cabinet.',
  own_key: 'Servi par la clé du cabinet, en l’absence d’un choix.',
  platform: 'Servi par la clé fournie par zelu.',
};

/** Resolves which model a process uses. The displayed plan and the actual runs both call this. */
export async function resoudre_modele(tx: FirmTransaction, process_id: string, usage: AiUsage) {
  return resolve_model(await read_model_settings(tx), process_id, usage);
}

export function resolve_model(settings: ModelSettings, process_id: string, usage: AiUsage): ModelResolution {
  const line = PROCESS_USAGE_LINES.find((known) => known.process_id === process_id && known.usage === usage);
  if (!line) throw new Error(`${process_id} calls no model for ${usage}`);
  // A locked line uses the library's model: passages and questions must be embedded by the same one.
  if (line.verrou !== null) {
    return { ...resolve_model(settings, EMBEDDINGS_PROCESS, usage), choix: null, verrou: line.verrou };
  }

  const choice = settings.choices.find((candidate) => candidate.process_id === process_id && candidate.usage === usage);
  const choix = choice ? { provider: choice.provider, model: choice.model } : null;
  const defaut = default_model(process_id, usage);
  const outcome = choix
    ? chosen_outcome(settings, choix, usage)
    : (own_key_outcome(settings, process_id, usage) ?? platform_outcome(settings, process_id, usage, defaut));
  const is_missing_option = line.optionnel && outcome.verdict === 'aucun';
  return {
    ...outcome,
    ...(is_missing_option && { reason: OUTCOMES.optional }),
    choix,
    defaut,
    verrou: null,
    fournisseurs_disponibles: available_providers(settings, process_id, usage),
  };
}

/** A chosen model without a key fails. There is no fallback, since the firm may not accept another model. */
function chosen_outcome(settings: ModelSettings, choix: ModelRef, usage: AiUsage): Outcome {
  const cle = key_kind(settings, choix.provider, usage);
  if (!cle) return { cle, effective: null, verdict: 'sans_cle', reason: OUTCOMES.key_gone };
  return { cle, effective: choix, verdict: 'choisi', reason: OUTCOMES.chosen };
}

/**
 * Without a choice the firm's oldest key is used, except for embeddings: changing their provider needs an explicit
 * choice.
 */
function own_key_outcome(settings: ModelSettings, process_id: string, usage: AiUsage): Outcome | undefined {
  for (const key of settings.keys) {
    const { provider } = key;
    const may_serve = credential_usage_allowed(provider, usage, platform_embeddings_provider());
    if (!may_serve || !serves(key, usage) || !fits(process_id, usage, provider)) continue;
    const named = provider_primary_usage(provider) === usage ? key.model : null;
    const model = named ?? provider_models(provider, usage)[0]?.id;
    if (model) return { cle: 'propre', effective: { provider, model }, verdict: 'byok', reason: OUTCOMES.own_key };
  }
  return undefined;
}

function platform_outcome(
  { platform_providers }: ModelSettings,
  process_id: string,
  usage: AiUsage,
  defaut: ModelRef | null,
): Outcome {
  const effective = [defaut, ...platform_models(process_id, usage)].find(
    (candidate) => candidate && platform_providers.includes(candidate.provider),
  );
  if (effective) return { cle: 'plateforme', effective, verdict: 'defaut', reason: OUTCOMES.platform };
  return { cle: null, effective: null, verdict: defaut ? 'sans_cle' : 'aucun', reason: OUTCOMES.no_model };
}

/** The process's own default model, else the first one that the platform offers. */
function default_model(process_id: string, usage: AiUsage): ModelRef | null {
  const declared = PROCESS_REGISTRY.find(({ id }) => id === process_id)?.modeles_par_defaut ?? [];
  const named = declared.find((candidate) => candidate.usage === usage);
  return named ? { provider: named.provider, model: named.model } : (platform_models(process_id, usage)[0] ?? null);
}

const platform_models = (process_id: string, usage: AiUsage): ModelRef[] =>
  AI_PROVIDER_REGISTRY.filter(({ id, cle_plateforme }) => cle_plateforme && fits(process_id, usage, id)).flatMap(
    ({ id }) => provider_models(id, usage).map((model) => ({ provider: id, model: model.id })),
  );

const available_providers = (settings: ModelSettings, process_id: string, usage: AiUsage) =>
  AI_PROVIDER_REGISTRY.flatMap(({ id }) => {
    const cle = fits(process_id, usage, id) && key_kind(settings, id, usage);
    return cle ? [{ id, cle }] : [];
  });

/** Which key would be used; the firm's own takes precedence. */
function key_kind(settings: ModelSettings, provider: string, usage: AiUsage): 'propre' | 'plateforme' | null {
  if (settings.keys.some((key) => key.provider === provider && serves(key, usage))) return 'propre';
  const is_lent = settings.platform_providers.includes(provider) && find_provider(provider)?.usages.includes(usage);
  return is_lent ? 'plateforme' : null;
}

/** A self-hosted reranker needs no key. */
function serves({ provider, has_secret, endpoint_url }: ProviderKey, usage: AiUsage): boolean {
  const is_declared = find_provider(provider)?.usages.includes(usage) === true;
  return is_declared && (has_secret || (usage === 'reranker' && endpoint_url !== null));
}

/** A conversation streams its answer, so its provider must support streaming. */
const fits = (process_id: string, usage: AiUsage, provider: string) =>
  usage !== 'llm' || !STREAMING_PROCESSES.includes(process_id) || provider_can_stream(provider);
