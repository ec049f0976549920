/*
 * Renders an inline error when the quota check accepts the run, and nothing otherwise. The result
 * of the check also goes to the identity hook, whose answer decides whether the help sentence
 * follows the message.
 */
import type { ProvenanceRun } from '#contract/workspace/process-runs.ts';
import { is_provider_quota_exhausted } from '#renderer/core/processes/run-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useAuthIdentity } from './process-reads.ts';

/** Shown for a run that an exhausted provider quota stopped. Only an administrator is told what to do about it. */
export function ProviderQuotaNotice({ run }: { run: ProvenanceRun | undefined }) {
  const t = useTranslate();
  const is_exhausted = is_provider_quota_exhausted(run);
  // Stays above the early return, because React needs the same hooks in the same order at each
  // render.
  const identity = useAuthIdentity(is_exhausted);
  if (!is_exhausted) return null;

  // While the identity is loading or has failed this is false, so the notice appears without the
  // help.
  const is_admin = identity.isSuccess && identity.data.role === 'admin';
  return (
    <InlineAlert
      tone="error"
      density="inline"
      icon={false}
      slot="process-run-quota"
      className="p-2 text-error text-small"
    >
      <span className="font-semibold">{t('core.record_processes.provider_limit')}</span>
      {is_admin && ` ${t('core.record_processes.provider_limit_admin_help')}`}
    </InlineAlert>
  );
}
