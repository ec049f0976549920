/*
 * Renders the state of a run as a badge, and the models it used as a list. The raw state is
 * normalized before a label or tone is chosen, except for pending, which is recognized as it
 * stands. For the models, the process is consulted first: one that calls no model itself gets a
 * text or nothing in place of the list, unless the models come from several processes.
 */
import { record_process_value_label } from '#renderer/core/processes/process-labels.ts';
import {
  PROCESS_STATE_LABELS,
  process_state_badge,
  process_state_tone,
  run_status_state,
} from '#renderer/core/processes/process-states.ts';
import { normalize_run_status } from '#renderer/core/processes/run-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { AI_MODEL_REGISTRY } from '#renderer/manifest/registries/ai-models.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { CountryBadge } from '#renderer/ui/country-badge.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { ProviderCountries } from '#renderer/ui/provider-countries.tsx';
import { modelless_texts, provider_model_text, type RunModel } from './run-models.ts';

export function RunStatusBadge({ state }: { state: unknown }) {
  const t = useTranslate();
  const status = normalize_run_status(state);
  // Pending is tested on the raw value, ahead of the normalized status. A state that normalizes to
  // nothing takes the tone and the label of not_recorded.
  const shown = state === 'pending' ? state : run_status_state(status ?? 'not_recorded');
  const label = status ? record_process_value_label(status) : t('core.record_processes.not_recorded');
  return (
    <Badge size="compact" tone={process_state_tone(shown)} processState={process_state_badge(shown)}>
      {state === 'pending' ? t(PROCESS_STATE_LABELS.pending) : label}
    </Badge>
  );
}

type ProcessModelsListProps = {
  models: readonly RunModel[];
  process_code: string;
  /** The models are those of several processes, so they are shown even if this one needs none. */
  aggregate?: boolean;
};

export function ProcessModelsList({ models, process_code, aggregate = false }: ProcessModelsListProps) {
  const t = useTranslate();
  const texts = aggregate ? undefined : modelless_texts(process_code);
  // An empty list of texts is still truthy, so an orchestrator that needs no model renders nothing
  // here. Only undefined goes on to the list of models.
  if (texts) return texts[0] ? t(texts[0]) : null;

  // An entry with a provider but a null model is dropped, and if no entry is left there is no list
  // at all.
  const named = models.filter(({ model }) => model !== null);
  if (named.length === 0) return null;
  // The index is part of the key because the same provider and model may occur twice in one run.
  return (
    <ListView
      virtualized={false}
      data-slot="process-models-list"
      items={named}
      getItemKey={({ provider, model }, index) => `${provider}:${model}:${index}`}
      renderItem={(item) => <ModelLine {...item} />}
    />
  );
}

function ModelLine({ provider, model }: RunModel) {
  // The provider must match as well as the id, since the same model id under another provider
  // would be a different entry. Without a match, the line still shows the names as recorded.
  const entry = AI_MODEL_REGISTRY.find(({ id, fournisseur }) => id === model && fournisseur === provider);
  return (
    <div className="flex min-w-0 flex-col gap-0_5 py-0_5">
      <span className="flex flex-wrap items-center gap-1 wrap-anywhere">
        {provider_model_text({ provider, model })}
        <CountryBadge code={entry?.editeur} />
      </span>
      {provider && (
        <ProviderCountries
          provider={provider}
          className="flex flex-wrap items-center gap-1 text-meta text-text-secondary"
        />
      )}
    </div>
  );
}
