import { get_locale, normalise_locale } from '#renderer/i18n/locale.ts';

/** Picks the current language from an inline bilingual value, such as `labels`. */
export function localized<T>({ en, fr }: { readonly en: T; readonly fr: T }): T {
  return normalise_locale(get_locale()) === 'en' ? en : fr;
}
