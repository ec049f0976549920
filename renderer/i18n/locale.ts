/** The languages of the interface. */
export const LOCALES = ['en', 'fr'] as const;
export type Locale = (typeof LOCALES)[number];

export const LOCALE_NAMES: Record<Locale, string> = { en: 'English', fr: 'Français' };
export const DEFAULT_LOCALE: Locale = 'fr';

let current: string = DEFAULT_LOCALE;
const listeners = new Set<() => void>();

export function get_locale(): string {
  return current;
}

/** The main process reads the page's `lang` attribute to choose the title of its folder dialog. */
export function set_locale(locale: string): void {
  const changed = locale !== current;
  current = locale;
  if (typeof document !== 'undefined') document.documentElement.lang = locale;
  if (changed) for (const listener of [...listeners]) listener();
}

export function subscribe_locale(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The supported language that a tag such as "fr-CA" means. */
export function normalise_locale(tag: string | null | undefined): Locale | undefined {
  const language = tag?.trim().toLowerCase().split('-')[0];
  return LOCALES.find((locale) => locale === language);
}

/** English never falls back to French; every other tag, an unknown one too, reads French first. */
export function locale_fallback_chain(tag: string | null | undefined): Locale[] {
  return normalise_locale(tag) === 'en' ? ['en'] : ['fr', 'en'];
}
