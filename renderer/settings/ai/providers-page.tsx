/*
 * Puts together the page for provider keys: the table, the notices, the platform switch and the
 * deletion dialog. It runs the queries once and hands their results down, so that all parts judge
 * from the same credentials, switch, offer and plan. Key writes go through one `useKeyWrites`
 * object, and outcomes end up in one toast. A deletion takes two steps: the table sets
 * `candidate`, then the dialog confirms it and starts the mutation.
 */
import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_lock, role_query } from '#renderer/app/clients/auth-identity.ts';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useSettingsOverlay } from '#renderer/shell/state/shell-accessors.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { type Outcome, OutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import {
  pipeline_plan_query,
  platform_key_query,
  platform_providers_query,
  provider_credentials_query,
} from './ai-queries.ts';
import { DeleteKeyDialog } from './delete-key-dialog.tsx';
import { auto_applied_summary, model_lines } from './key-coverage.ts';
import { MissingVectorsAlert } from './missing-vectors-alert.tsx';
import { PlatformKeySwitch, platform_key_state } from './platform-key.tsx';
import { OpenModelsButton } from './provider-key-notices.tsx';
import { ProviderKeysTable } from './provider-keys-table.tsx';
import type { ProviderKeyRow } from './provider-rows.ts';
import { useKeyWrites } from './use-key-writes.ts';

/** The firm's keys for AI providers, and the switch of the platform's key. */
export function ProvidersSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const { openSettings } = useSettingsOverlay();
  const toast = useNotice<Outcome>();
  const writes = useKeyWrites(toast.show);
  // The row whose deletion awaits an answer; null when there is none.
  const [candidate, set_candidate] = useState<ProviderKeyRow | null>(null);

  const role = useQuery(role_query(keys));
  const lock = role_lock(role) ?? undefined;
  // Follows from the absence of a lock, so the notices for administrators appear exactly when
  // nothing is locked.
  const is_admin = lock === undefined;
  // An edit saves the whole row: from an old one it would send the current key back to a former endpoint.
  const credentials = useQuery({ ...provider_credentials_query(keys), refetchOnMount: 'always' });
  const flag = useQuery(platform_key_query(keys));
  const offer = useQuery(platform_providers_query(keys));
  // Null until the offer has been read. An empty list in its place would make the table show every
  // platform provider as unavailable.
  const served = offer.isSuccess ? offer.data : null;
  // Requested for an administrator, whose notices need it, and for anyone who has asked to delete
  // a key, since the dialog reads it too. Otherwise no request is made.
  const plan = useQuery({ ...pipeline_plan_query(keys), enabled: is_admin || candidate !== null });

  const open_models = () => openSettings('benchmarks');
  // Used when the dialog is dismissed and also when a deletion settles, so it closes after a
  // failure as well as after a success.
  const close_deletion = () => set_candidate(null);
  // The lock is passed on in two ways. The table gets it only once the role has been read, so keys
  // stay open to change until then. The platform switch gets it whenever there is one, even if the
  // role couldn't be read.
  return (
    <section data-slot="providers-settings" className="flex flex-col gap-4">
      <ProviderKeysTable
        // While the role isn't known, the back end decides.
        lock={role.isSuccess && lock ? t(lock) : undefined}
        credentials={credentials}
        platformKeyActive={platform_key_state(flag)}
        served={served}
        writes={writes}
        onDelete={set_candidate}
        onOpenModels={open_models}
      />
      {writes.key_error && (
        <InlineAlert tone="error" slot="provider-key-error">
          {error_text(writes.key_error)}
        </InlineAlert>
      )}
      {is_admin && <AutoAppliedNotice plan={plan} onOpenModels={open_models} />}
      {is_admin && <MissingVectorsAlert plan={plan.data} show={toast.show} />}
      {role.error && (
        <InlineAlert
          tone="error"
          slot="cle-propre-d-office-role-illisible"
          action={
            <Button variant="tertiary" size="sm" onClick={() => void role.refetch()}>
              {t('settings.providers_settings.retry')}
            </Button>
          }
        >
          {t('settings.providers_settings.role_unreadable', { motif: reason_of(role.error) })}
        </InlineAlert>
      )}
      <PlatformKeySwitch
        flag={flag}
        offer={offer}
        credentials={credentials.data}
        lock={lock && t(lock)}
        onOutcome={toast.show}
      />
      <DeleteKeyDialog
        candidate={candidate}
        plan={plan}
        platformKeyActive={platform_key_state(flag)}
        served={served}
        deleting={writes.deletion.isPending}
        onConfirm={(provider) => writes.deletion.mutate(provider, { onSettled: close_deletion })}
        onClose={close_deletion}
        onOpenModels={open_models}
      />
      <OutcomeToast {...toast} />
    </section>
  );
}

/**
 * An error can have an empty message, which would leave the sentence around it without a reason.
 */
const reason_of = (error: Error) => error.message || translate('settings.providers_settings.reason_unknown');

/** Names the processes that a firm key serves without having been chosen for them. */
function AutoAppliedNotice({ plan, onOpenModels }: { plan: UseQueryResult<PipelinePlan>; onOpenModels: () => void }) {
  const t = useTranslate();
  // Tested before the data, because a failed refetch keeps the earlier plan: the error then
  // replaces a summary that may be out of date.
  if (plan.error) {
    return (
      <InlineAlert tone="error" slot="cle-propre-d-office-illisible">
        {t('settings.providers_settings.plan_unreadable', { motif: reason_of(plan.error) })}
      </InlineAlert>
    );
  }
  // While the plan is loading, or for a user for whom it isn't requested, its data is undefined
  // and no notice appears.
  const summary = auto_applied_summary(model_lines(plan.data));
  if (summary === null) return null;
  // The summary goes into the message as an element, so each translation can place it where its
  // sentence needs it.
  return (
    <InlineAlert
      tone="warning"
      slot="cle-propre-d-office"
      title={t('settings.providers_settings.key_applies_automatically')}
      action={<OpenModelsButton onOpen={onOpenModels} />}
    >
      <Message
        value={describe_message('settings.providers_settings.automatic_key_notice', {
          processus: <span data-slot="cle-propre-d-office-processus">{summary}</span>,
        })}
      />
    </InlineAlert>
  );
}
