import { useMemo } from 'react';
import { with_ordinal_first } from '#contract/kit/full-dates.ts';
import { get_locale, locale_fallback_chain } from '#renderer/i18n/locale.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { parse_instant } from './calendar-days.ts';
import { value_text } from './unknown-values.ts';

export type LocaleFormat = {
  format_date: (value: unknown, options?: Intl.DateTimeFormatOptions) => string;
  format_number: (number: number, options?: Intl.NumberFormatOptions) => string;
};

// Building a formatter costs far more than using one, and tables format thousands of values.
const date_formats = new Map<string, Intl.DateTimeFormat>();
const number_formats = new Map<string, Intl.NumberFormat>();

/** A value that is no date is returned as text. */
export function format_date(value: unknown, options: Intl.DateTimeFormatOptions = {}, locale = get_locale()): string {
  const ms = parse_instant(value);
  if (ms === null) return value_text(value);
  const text = formatter(date_formats, Intl.DateTimeFormat, locale, options).format(ms);
  return locale.startsWith('fr') ? with_ordinal_first(text) : text;
}

export function format_number(number: number, options: Intl.NumberFormatOptions = {}, locale = get_locale()): string {
  return number_format(options, locale).format(number);
}

/** For thousands of numbers in one go: finding their format takes longer than using it. */
export function number_format(options: Intl.NumberFormatOptions, locale = get_locale()): Intl.NumberFormat {
  return formatter(number_formats, Intl.NumberFormat, locale, options);
}

/** Both formatters in the current language; the component renders again when it changes. */
export function useLocaleFormat(): LocaleFormat {
  const locale = useLocale();
  return useMemo(
    () => ({
      format_date: (value, options) => format_date(value, options, locale),
      format_number: (number, options) => format_number(number, options, locale),
    }),
    [locale],
  );
}

/** A tag that `Intl` accepts. A malformed one, such as "fr_CA", gives the language in which its texts are shown. */
export function intl_locales(locale = get_locale()): string[] {
  try {
    return Intl.getCanonicalLocales(locale);
  } catch {
    return locale_fallback_chain(locale);
  }
}

function formatter<Format, Options>(
  cache: Map<string, Format>,
  Formatter: new (locales: string[], options: Options) => Format,
  locale: string,
  options: Options,
): Format {
  const key = locale + JSON.stringify(options);
  let format = cache.get(key);
  if (!format) {
    format = new Formatter(intl_locales(locale), options);
    cache.set(key, format);
  }
  return format;
}
