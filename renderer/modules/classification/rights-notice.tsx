/*
 * Turns the role query into what the reader sees: an error with a retry when the read failed, a
 * sentence when `classification_limits_rights_message` gives a reason, and otherwise nothing.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import { classification_limits_rights_message } from '#renderer/app/clients/classification-limits.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';

type RightsNoticeProps = {
  role: UseQueryResult<FirmRole | null>;
  /** Shown when the role could not be read. */
  errorMessage: string;
};

/** Says why a classification screen is read-only. Administrators see nothing. */
export function RightsNotice({ role, errorMessage }: RightsNoticeProps) {
  const t = useTranslate();
  // Tested first, so a failed read ends here and is not explained as a restriction of rights.
  if (role.isError) return <ErrorState message={errorMessage} detail={role.error.message} retry={role.refetch} />;
  const reason = classification_limits_rights_message(role);
  if (!reason) return null;
  return (
    <p data-slot="read-only-notice" className="text-small text-text-secondary">
      {t('settings.categories_settings.read_only_prefix')} {reason}
    </p>
  );
}
