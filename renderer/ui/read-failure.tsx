import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { ErrorState } from './error-state.tsx';

type Props = { read: { error: Error | null; refetch?: () => unknown }; message: TextKey };

/** The error of a query, with a retry, or that of a mutation; nothing while there is none. */
export function ReadFailure({ read: { error, refetch }, message }: Props) {
  if (!error) return null;
  const retry = refetch && (() => void refetch());
  return <ErrorState message={describe_message(message)} detail={error_user_message(error)} retry={retry} />;
}
