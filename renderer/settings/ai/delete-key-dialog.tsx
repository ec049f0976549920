import type { UseQueryResult } from '@tanstack/react-query';
import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { dependant_line_text, model_lines, usages_not_served } from './key-coverage.ts';
import { key_name } from './provider-actions.ts';
import { OpenModelsButton } from './provider-key-notices.tsx';
import type { ProviderKeyRow } from './provider-rows.ts';

type DeleteKeyDialogProps = {
  candidate: ProviderKeyRow | null;
  plan: UseQueryResult<PipelinePlan>;
  /** Null when the switch could not be read. */
  platformKeyActive: boolean | null;
  /** The providers that the server offers; null while they are not read. */
  served: readonly string[] | null;
  deleting: boolean;
  onConfirm: (provider: string) => void;
  onClose: () => void;
  onOpenModels: () => void;
};

/** Names the processes that will fail without the key. It waits for the plan, so that the list is current. */
export function DeleteKeyDialog(props: DeleteKeyDialogProps) {
  const { candidate, plan, onClose } = props;
  const t = useTranslate();
  const provider = candidate?.state?.provider;
  const dependants = model_lines(plan.error ? undefined : plan.data)
    .filter(({ choix }) => choix !== null && choix.provider === provider)
    .map(dependant_line_text);

  function open_models() {
    onClose();
    props.onOpenModels();
  }
  return (
    <DestructiveConfirmDialog
      open={candidate !== null}
      onOpenChange={(open) => open || onClose()}
      title={t('settings.providers_settings.delete_key_title')}
      description={
        <>
          {t(consequence_key(props), { nom: candidate ? key_name(candidate) : '' })}{' '}
          {plan.error ? (
            <span data-slot="provider-key-dependants-illisible">
              {t('settings.providers_settings.dependencies_unreadable', { motif: plan.error.message })}
            </span>
          ) : (
            plan.data && <Dependants names={dependants} />
          )}
        </>
      }
      confirmLabel={t('settings.providers_settings.delete')}
      pending={props.deleting || plan.isFetching}
      extraAction={dependants.length > 0 && <OpenModelsButton onOpen={open_models} />}
      onConfirm={() => provider && props.onConfirm(provider)}
    />
  );
}

/** The platform's key is promised as a replacement only when it is known to serve every usage of this one. */
function consequence_key({ candidate, platformKeyActive, served }: DeleteKeyDialogProps): TextKey {
  if (platformKeyActive === false) return 'settings.providers_settings.delete_key_no_fallback';
  return platformKeyActive && served && usages_not_served(candidate?.usages_codes ?? [], served).length === 0
    ? 'settings.providers_settings.delete_key_platform_fallback'
    : 'settings.providers_settings.delete_key_unknown_fallback';
}

function Dependants({ names }: { names: readonly string[] }) {
  const t = useTranslate();
  if (names.length === 0) return t('settings.providers_settings.no_explicit_process');
  return (
    <span data-slot="provider-key-processus-dependants">
      <Message
        value={describe_message('settings.providers_settings.explicit_processes_fail', {
          failure: <strong className="font-semibold">{t('settings.providers_settings.will_fail')}</strong>,
          processus: <strong className="font-semibold">{names.join(', ')}</strong>,
        })}
      />
    </span>
  );
}
