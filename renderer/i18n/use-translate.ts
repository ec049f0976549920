import { useCallback, useSyncExternalStore } from 'react';
import { get_locale, subscribe_locale } from './locale.ts';
import {
  describe_message,
  format_message,
  type MessageDescriptor,
  type MessageParameters,
  type TextKey,
} from './translate.ts';

export type Translate = (key: TextKey, parameters?: MessageParameters) => string;

/** The current language; the component renders again when it changes. */
export function useLocale(): string {
  return useSyncExternalStore(subscribe_locale, get_locale, get_locale);
}

/** Keeps its identity as long as the language does not change. */
export function useTranslate(): Translate {
  const locale = useLocale();
  return useCallback((key, parameters) => format_message(describe_message(key, parameters), locale), [locale]);
}

/** A string stays as it is, a descriptor becomes its text. */
export function useResolveMessage(): (message: string | MessageDescriptor) => string {
  const locale = useLocale();
  return useCallback((message) => (typeof message === 'string' ? message : format_message(message, locale)), [locale]);
}
