/*
 * Shows the toggle for the platform key, together with the alerts that follow from its state.
 * Switching on runs a mutation at once, while switching off only opens a confirmation dialog,
 * whose process does the work. A boolean answer is written by `keep` into the cached setting, and
 * the related queries are then marked stale, so the row is drawn from the query cache and holds no
 * copy of its own. Coverage of the firm's keys is worked out separately from `credentials` and
 * decides which usages the alerts name.
 */
import { type UseQueryResult, useMutation, useQueryClient } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { type ProviderCredential, set_cle_plateforme_ia } from '#renderer/app/clients/ai-providers.ts';
import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { failure, type Outcome } from '#renderer/ui/outcome-toast.tsx';
import { SettingToggleRow } from '#renderer/ui/setting-toggle-row.tsx';
import { uncovered_usages, usages_not_served } from './key-coverage.ts';
import { usage_labels } from './provider-rows.ts';

/** On until it is read; null when it could not be read. */
export const platform_key_state = ({ data, isError }: UseQueryResult<boolean>) => (isError ? null : (data ?? true));

type PlatformKeySwitchProps = {
  /**
   * Has to be the query stored under `keys.clePlateformeIa`, because `keep` writes there and the
   * new position shows only through this prop.
   */
  flag: UseQueryResult<boolean>;
  /** The providers that the server offers. */
  offer: UseQueryResult<string[]>;
  /** Undefined while they are not read. */
  credentials: readonly ProviderCredential[] | undefined;
  /** Why the user may not change it; absent for an administrator. */
  lock?: string;
  /**
   * Called here with failures only; a success shows through the toggle itself.
   */
  onOutcome: (outcome: Outcome) => void;
};

/** Whether processes without a firm key may borrow the platform's. Switching it off asks for a confirmation. */
export function PlatformKeySwitch({ flag, offer, credentials, lock, onOutcome }: PlatformKeySwitchProps) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const [is_confirming, set_confirming] = useState(false);
  // Set by the dialog while its process runs. It disables the toggle and stops the check below
  // from closing the dialog too early.
  const [is_disabling, set_disabling] = useState(false);

  // Takes `unknown` because the value may come from the mutation or from the dialog. Anything but
  // a boolean, such as the `null` given after a failed switch-off, leaves the cached value alone
  // and only starts a new read.
  function keep(stored: unknown) {
    if (typeof stored === 'boolean') client.setQueryData(keys.clePlateformeIa, stored);
    for (const queryKey of [keys.clePlateformeIa, keys.pipelinePlan, keys.processPageRoot]) {
      // Not awaited, so the mutation counts as finished before these reads are.
      void client.invalidateQueries({ queryKey });
    }
  }
  const report = (error: Error) => onOutcome(failure('settings.providers_settings.setting_rejected', error));
  const switch_on = useMutation({
    mutationFn: async () => value_or_throw(await set_cle_plateforme_ia(true)),
    onSuccess: keep,
    onError: report,
  });

  // Three values: while loading it is true, but the toggle is disabled; after a failed read it is
  // null, which draws the toggle unchecked yet shows no "switched off" alert, since that one tests
  // for `=== false`. A failed refetch also gives null, even with older data in the cache.
  const is_active = platform_key_state(flag);
  // Only the answer was lost, or a colleague has done it: there is nothing left to ask.
  if (is_confirming && is_active === false && !is_disabling) set_confirming(false);
  // `isSuccess` is false both during the first read and after a failed one, so a setting of
  // unknown value can't be switched.
  const is_locked = switch_on.isPending || !flag.isSuccess;
  // Until the credentials are read this runs on an empty list, which looks like a firm without
  // keys. `unserved` and the "switched off" alert therefore test `credentials` first. The `?? []`
  // stays inside the callback so that a new array doesn't defeat the memo.
  const { usagesSansCle, usagesParChoixSeulement } = useMemo(() => uncovered_usages(credentials ?? []), [credentials]);
  const usages = usage_labels(usagesSansCle).join(', ');
  const choice_usages = usage_labels(usagesParChoixSeulement).join(', ');
  const unserved = offer.isSuccess && credentials ? usages_not_served(usagesSansCle, offer.data) : [];
  // Both reads share one alert. If both fail, it shows the message of `flag`, and a retry
  // refetches both; if only `offer` failed, the general text appears and `flag` is left alone.
  const failed_reads = [flag, offer].filter(({ isError }) => isError);

  return (
    <>
      <ul>
        <SettingToggleRow
          slot="cle-plateforme-row"
          dataAttributes={{ 'data-active': is_active ?? undefined }}
          icon={Icon.Sparkles}
          label={t('settings.providers_settings.use_platform_key')}
          description={
            <>
              {t('settings.providers_settings.platform_key_help')} {lock && <strong>{lock}</strong>}
            </>
          }
          checked={is_active === true}
          onCheckedChange={(on) => (on ? switch_on.mutate() : set_confirming(true))}
          disabled={is_locked || is_disabling}
          reason={flag.error?.message ?? lock}
        />
      </ul>
      {failed_reads.length > 0 && (
        <InlineAlert
          tone="error"
          slot="cle-plateforme-illisible"
          action={
            <Button
              variant="tertiary"
              size="sm"
              onClick={() => void Promise.all(failed_reads.map((read) => read.refetch()))}
            >
              {t('settings.providers_settings.retry')}
            </Button>
          }
        >
          {flag.error?.message ?? t('settings.providers_settings.platform_offer_unreadable')}
        </InlineAlert>
      )}
      {is_active && unserved.length > 0 && (
        <InlineAlert tone="warning" slot="cle-plateforme-absente">
          {t('settings.providers_settings.platform_key_absent', { usages: usage_labels(unserved).join(', ') })}
        </InlineAlert>
      )}
      {is_active === false && credentials && usages && (
        <InlineAlert tone="error" slot="cle-plateforme-alerte">
          {t('settings.providers_settings.platform_key_disabled', { usages })}
          {choice_usages && (
            <span data-slot="cle-plateforme-alerte-sur-choix">
              {t('settings.providers_settings.choice_missing', { usages: choice_usages })}
            </span>
          )}
        </InlineAlert>
      )}
      {switch_on.error && !is_active && !asks_sign_in(switch_on.error) && (
        <InlineAlert tone="error" slot="cle-plateforme-error">
          {switch_on.error.message}
        </InlineAlert>
      )}
      <ProcessusConfirmeDeclare
        process_id="platform_key_disable"
        slot="cle-plateforme-confirmation"
        open={is_confirming}
        onOpenChange={set_confirming}
        disabled={lock !== undefined || is_locked || is_disabling}
        disabled_reason={lock}
        context={{
          actif: false,
          role: lock ? null : 'admin',
          requirement: t('settings.providers_settings.each_use_needs_key'),
          usages: usages || t('settings.providers_settings.no_use_missing'),
          choice_usages,
        }}
        onPendingChange={set_disabling}
        onSuccess={({ value, step_error }) => (step_error ? report(step_error) : keep(value))}
        onError={(error) => {
          // The failure is shown first, then the setting is read again. If that read returns
          // false, the check during render closes the dialog, as the switch-off did take place.
          report(error);
          // Only the answer may have been lost.
          keep(null);
        }}
      />
    </>
  );
}
