/*
 * Shows the notice about the audit log and lets the firm declare that its members were informed.
 * The query reads the time of that declaration, and null means that none was made, which brings up
 * the confirm button. Confirming writes the returned time into the cache entry of the same query,
 * so the button gives way to the recorded date without another read. Both requests return a result
 * object, and the two functions below turn a failed one into a thrown error, as the query library
 * expects.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { confirm_member_notice, read_member_notice } from '#renderer/app/clients/process-models.ts';
import { capability_refusal } from '#renderer/app/errors/capability-error.ts';
import { useLocaleFormat } from '#renderer/core/views/model/locale-formats.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Widget } from '#renderer/ui/widget.tsx';

/**
 * The paragraphs are shown in this order. The keys also serve as React keys, so none may appear
 * twice.
 */
const NOTICE_PARAGRAPHS: readonly TextKey[] = [
  'settings.member_notice.reason',
  'settings.member_notice.access',
  'settings.member_notice.duration',
  'settings.member_notice.coverage',
  'settings.member_notice.excluded',
  'settings.member_notice.firm_actions',
  'settings.member_notice.statement_limit',
];

/**
 * A result that isn't ok has to be thrown: returned as a value it would count as a successful
 * read.
 */
async function lire_declaration_information() {
  const result = await read_member_notice();
  // Passes the error code on, with a message key for this read.
  if (!result.ok) throw capability_refusal(result.error.code, 'settings.member_notice.load_error');
  return result.value.read_journal_information_at;
}

/**
 * Resolves to the time of the declaration, the same value that the read gives, so it can stand in
 * for the read's data.
 */
async function declarer_membres_informes() {
  const result = await confirm_member_notice();
  if (result.ok) return result.value.read_journal_information_at;
  // `no_tenant` is reported as a matter for administrators. Every other code is folded into
  // `internal_error` with the general save message, so the original code doesn't reach the page.
  throw result.error.code === 'no_tenant'
    ? capability_refusal('no_tenant', 'settings.member_notice.admin_only')
    : capability_refusal('internal_error', 'settings.member_notice.save_error');
}

/** The notice that the firm owes its members about the audit log, and its declaration that they were informed. */
export function ReadJournalInformationSettings() {
  const t = useTranslate();
  const { format_date } = useLocaleFormat();
  const client = useQueryClient();
  // Shared by the query and the cache update. With two different keys the confirmed time would
  // land in an entry that this page doesn't read.
  const queryKey = useQueryKeys().readJournalInformation;
  // Before the first answer `read.data` is undefined, not null. That is why the button and the
  // date wait for `isSuccess`; a test for null alone would take an unread state for a recorded
  // one.
  const read = useQuery({ queryKey, queryFn: lire_declaration_information });
  const confirm = useMutation({
    mutationFn: declarer_membres_informes,
    // Once the time is in the cache, `read.data` is set, which removes the button and also hides
    // an error left from an earlier attempt.
    onSuccess: (time) => client.setQueryData(queryKey, time),
  });
  return (
    <section className="flex flex-col gap-4">
      <InlineAlert tone="info" slot="read-journal-collection-active">
        {t('settings.member_notice.collection_active')}
      </InlineAlert>
      <Widget title={t('settings.member_notice.notice_title')} headingLevel="h4">
        <div className="flex flex-col gap-2">
          {NOTICE_PARAGRAPHS.map((key) => (
            <p key={key}>{t(key)}</p>
          ))}
        </div>
      </Widget>
      {read.isPending && <PendingState label={t('settings.member_notice.loading')} />}
      {read.isError && (
        <ErrorState message={t('settings.member_notice.load_error')} retry={() => void read.refetch()} />
      )}
      {read.isSuccess &&
        (read.data === null ? (
          <Button
            variant="primary"
            className="self-start"
            disabled={confirm.isPending}
            onClick={() => confirm.mutate()}
          >
            {t('settings.member_notice.confirm')}
          </Button>
        ) : (
          <InlineAlert tone="info" slot="read-journal-information-recorded">
            {t('settings.member_notice.recorded_at', {
              date: format_date(read.data, { dateStyle: 'long', timeStyle: 'short' }),
            })}
          </InlineAlert>
        ))}
      {/* Its answer alone may have been lost. */}
      {confirm.error && !read.data && (
        <InlineAlert tone="error" slot="read-journal-information-error">
          {confirm.error.message}
        </InlineAlert>
      )}
    </section>
  );
}
