import { get_locale, normalise_locale } from '#renderer/i18n/locale.ts';

/** What a declaration carries itself in both languages, such as its `labels`, in the current one. */
export function localized<T>({ en, fr }: { readonly en: T; readonly fr: T }): T {
  return normalise_locale(get_locale()) === 'en' ? en : fr;
}
