import { useCallback } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';

type Read = { isPending: boolean; error: Error | null; refetch: () => unknown };

/** The loading and error props of a `ViewWidget` whose rows come from one query. */
export function useReadState({ isPending, error, refetch }: Read, fallback?: TextKey) {
  const t = useTranslate();
  const resolve_message = useResolveMessage();
  const onRetry = useCallback(() => void refetch(), [refetch]);
  const errorMessage = error && (resolve_message(error_user_message(error)) || (fallback && t(fallback)));
  return { isLoading: isPending, isError: error !== null, errorMessage, onRetry };
}
