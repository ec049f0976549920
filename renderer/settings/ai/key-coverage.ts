import type { PipelinePlan, ProcessModelChoice } from '#contract/ai/process-models.ts';
import type { ProviderCredential } from '#renderer/app/clients/ai-providers.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { platform_embeddings_provider } from '#renderer/manifest/registries/ai-models.ts';
import {
  AI_PROVIDER_REGISTRY,
  credential_usage_allowed,
  credential_usages,
} from '#renderer/manifest/registries/ai-providers.ts';
import { credential_row_usages, credential_usable, provider_label, usage_label } from './provider-rows.ts';

/** How many processes the notice names before it only counts the others. */
export const AUTO_KEY_PROCESSES_SHOWN = 5;

export const PLATFORM_KEY_USAGES = [
  ...new Set(AI_PROVIDER_REGISTRY.flatMap(({ cle_plateforme, usages }) => (cle_plateforme ? usages : []))),
];

/** False for the embeddings of another provider than the library's: they apply only once they are chosen. */
export const serves_without_choice = (provider: string, usage: string) =>
  credential_usage_allowed(provider, usage, platform_embeddings_provider());

/** One entry for each usage of each usable key. */
const key_usages = (credentials: readonly ProviderCredential[]) =>
  credentials
    .filter(credential_usable)
    .flatMap((credential) => credential_row_usages(credential).map((usage) => ({ ...credential, usage })));

export type UncoveredUsages = { usagesSansCle: string[]; usagesParChoixSeulement: string[] };

/** The usages that would have no key without the platform's, and which of them a firm key could serve once chosen. */
export function uncovered_usages(credentials: readonly ProviderCredential[]): UncoveredUsages {
  const keys = key_usages(credentials);
  const usagesSansCle = PLATFORM_KEY_USAGES.filter(
    (usage) => !keys.some((key) => key.usage === usage && serves_without_choice(key.provider, usage)),
  );
  const usagesParChoixSeulement = usagesSansCle.filter((usage) => keys.some((key) => key.usage === usage));
  return { usagesSansCle, usagesParChoixSeulement };
}

/** Those of the usages that none of the server's own providers offers. */
export const usages_not_served = (usages: readonly string[], served: readonly string[]) =>
  usages.filter(
    (usage) => !served.some((provider) => credential_usages(provider).some((offered) => offered === usage)),
  );

export type ServedGroup = { usages: string[]; fournisseurs: string[] };
/** Between two keys for one usage, either the older one wins or only a choice decides. */
export type AlreadyServed = { regle_anciennete: ServedGroup; sur_choix: ServedGroup };

/** The usages of a provider that other keys of the firm serve too. */
export function already_served(credentials: readonly ProviderCredential[], provider: string): AlreadyServed {
  const usages = credential_usages(provider);
  const shared = key_usages(credentials).filter((key) => key.provider !== provider && usages.includes(key.usage));
  const group = (by_seniority: boolean): ServedGroup => {
    const keys = shared.filter(
      (key) =>
        (serves_without_choice(provider, key.usage) && serves_without_choice(key.provider, key.usage)) === by_seniority,
    );
    return {
      usages: [...new Set(keys.map((key) => key.usage))],
      fournisseurs: [...new Set(keys.map((key) => provider_label(key.provider)))],
    };
  };
  return { regle_anciennete: group(true), sur_choix: group(false) };
}

export const key_exists = (credentials: readonly ProviderCredential[], provider: string) =>
  credentials.some((credential) => credential.provider === provider);

/** The lines of the plan that call a model. */
export const model_lines = (plan: Pick<PipelinePlan, 'processus'> | undefined) =>
  (plan?.processus ?? []).filter((line) => line.usage !== null);

/** A firm key serves this line although nobody chose it. */
export const is_auto_applied_line = ({ choix, cle, effective }: ProcessModelChoice) =>
  choix === null && cle === 'propre' && effective !== null;

export const dependant_line_text = ({ process_id, usage }: ProcessModelChoice) =>
  `${process_label(process_id)} (${usage_label(usage)})`;

export const auto_applied_line_text = (line: ProcessModelChoice) =>
  `${dependant_line_text(line)} → ${provider_label(line.effective?.provider ?? '')}`;

export function auto_applied_summary(lines: readonly ProcessModelChoice[]): string | null {
  const applied = lines.filter(is_auto_applied_line);
  if (applied.length === 0) return null;
  const processus = applied.slice(0, AUTO_KEY_PROCESSES_SHOWN).map(auto_applied_line_text).join(', ');
  const count = applied.length - AUTO_KEY_PROCESSES_SHOWN;
  return count > 0 ? translate('settings.providers_settings.more_processes', { processus, count }) : processus;
}
