import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';

type Props = { read: { error: Error | null; refetch: () => unknown }; message: TextKey };

/** The error of a query, with a retry; nothing while it has none. */
export function ReadFailure({ read: { error, refetch }, message }: Props) {
  if (!error) return null;
  return (
    <ErrorState message={describe_message(message)} detail={error_user_message(error)} retry={() => void refetch()} />
  );
}
