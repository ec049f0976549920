import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import type { Outcome } from '#renderer/ui/outcome-toast.tsx';
import { model_lines } from './key-coverage.ts';
import { provider_label } from './provider-rows.ts';
import { useModelChoices } from './use-model-choices.ts';

type MissingVectorsAlertProps = { plan: PipelinePlan | undefined; show: (outcome: Outcome) => void };

/** A new key serves new documents at once. The others are found by their words only until their vectors are computed. */
export function MissingVectorsAlert({ plan, show }: MissingVectorsAlertProps) {
  const t = useTranslate();
  const { resume, is_resuming } = useModelChoices(show);
  const model = model_lines(plan).find(({ process_id }) => process_id === 'embeddings')?.effective;
  const count = plan?.fonds?.documents_restants ?? 0;
  if (!model || count === 0) return null;
  return (
    <InlineAlert
      tone="warning"
      slot="documents-sans-vecteurs"
      action={
        <Button variant="tertiary" size="sm" disabled={is_resuming} onClick={() => resume()}>
          {t('settings.providers_settings.compute_vectors')}
        </Button>
      }
    >
      {t('settings.providers_settings.missing_vectors', { count, fournisseur: provider_label(model.provider) })}
    </InlineAlert>
  );
}
