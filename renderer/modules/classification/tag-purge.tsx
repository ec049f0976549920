/*
 * Shows how many tags are unused and runs their permanent deletion behind a typed phrase. The
 * count query decides whether the button can be pressed; the button only opens the dialog, and the
 * dialog's confirmation starts the mutation. On success a notice gives the number deleted, the
 * dialog closes and the classification reads are refreshed, which updates the count. On failure
 * the dialog stays open with the error, ready for another attempt.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { compter_etiquettes_purgeables, purger_etiquettes } from '#renderer/app/clients/tag-merges.ts';
import { format_for_message } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { type Outcome, OutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { ConfirmationFailure } from './tag-controls.tsx';

/** The same in every language. */
const PURGE_PHRASE = 'PURGER';

const purgeable_count_query = (keys: QueryKeys, code: string) => ({
  queryKey: keys.valeursClassification.purgeables(code),
  queryFn: compter_etiquettes_purgeables,
});

/** Counts the tags that nothing uses, and lets an administrator delete them. */
export function TagPurge({ code }: { code: string }) {
  const t = useTranslate();
  const locale = useLocale();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const refusal_id = useId();
  const [is_confirming, set_confirming] = useState(false);
  const purged = useNotice<Outcome>();
  const count = useQuery(purgeable_count_query(keys, code));
  // Only success closes the dialog. After a failure is_confirming stays true, and purge.error
  // feeds both the dialog details and the message on the page.
  const purge = useMutation({
    mutationFn: purger_etiquettes,
    onSuccess({ nombre }) {
      // The number comes from the purge's own answer, not from the count on screen, which may have
      // gone out of date in the meantime.
      purged.show({ tone: 'success', title: t('settings.tags_settings.purged', { count: nombre }) });
      set_confirming(false);
      // A deleted tag also takes its equivalences with it.
      void client.invalidateQueries({ queryKey: keys.valeursClassification.root });
    },
  });

  // A failed read gives a dash, so it can't be mistaken for a count of zero. This holds after a
  // failed refetch too, even if an earlier number is still cached.
  function count_text(): string {
    if (count.isPending) return t('settings.tags_settings.loading');
    return count.isSuccess ? format_for_message(count.data.nombre, locale) : '—';
  }

  // Returns why purging is impossible, or undefined when nothing forbids it. The error is tested
  // first because a failed refetch can leave old data behind. While the first read is pending the
  // result is also undefined, so the button has to test isPending itself.
  function refusal_text(): string | undefined {
    if (count.isError) return t('settings.tags_settings.purge_count_unavailable');
    return count.data?.nombre === 0 ? t('settings.tags_settings.purge_nothing') : undefined;
  }

  const refusal = refusal_text();
  // The refusal text disables the button and serves as its tooltip and its accessible description.
  // While a purge runs, onOpenChange short-circuits on isPending, so the dialog can't be dismissed
  // before the outcome is known. The toast has an infinite duration and doesn't time out.
  return (
    <div data-slot="tag-purge" className="flex flex-col gap-2">
      <p className="text-body text-text-primary">
        {t('settings.tags_settings.unused_purgeable')} <strong className="font-semibold">{count_text()}</strong>
      </p>
      <ReadFailure message="settings.tags_settings.purgeable_count_error" read={count} />
      <div className="flex flex-wrap items-center gap-2">
        <Button
          variant="destructive"
          disabled={refusal !== undefined || count.isPending}
          title={refusal}
          aria-describedby={refusal && refusal_id}
          onClick={() => set_confirming(true)}
        >
          {t('settings.tags_settings.purge_unused')}
        </Button>
        {refusal && (
          <span id={refusal_id} className="text-small text-text-secondary">
            {refusal}
          </span>
        )}
      </div>
      <ReadFailure message="settings.tags_settings.purge_error" read={{ error: purge.error }} />
      <DestructiveConfirmDialog
        open={is_confirming}
        onOpenChange={(open) => purge.isPending || set_confirming(open)}
        title={t('settings.tags_settings.purge_confirm')}
        description={t('settings.tags_settings.purge_description')}
        details={
          purge.error && <ConfirmationFailure message="settings.tags_settings.purge_error" error={purge.error} />
        }
        confirmLabel={t('settings.tags_settings.purge_permanently')}
        confirmPhrase={PURGE_PHRASE}
        pending={purge.isPending}
        onConfirm={() => purge.mutate()}
      />
      <OutcomeToast {...purged} duration={Number.POSITIVE_INFINITY} />
    </div>
  );
}
