import { country_name_fr } from '#contract/ai/data-residency.ts';
import { get_locale, normalise_locale } from '#renderer/i18n/locale.ts';
import { describe_message, format_message } from '#renderer/i18n/translate.ts';
import { type GlyphComponent, Icon } from './icons/icon.tsx';

/** One formatter of the platform per language, for the life of the page. */
export const COUNTRY_BADGE_REGION_NAMES = new Map<string, Intl.DisplayNames>();

/** The name of a country; `deduced` marks one inferred from the provider's headquarters. */
export function country_display_name(code: string, deduced = false, locale: string = get_locale()): string {
  const french_name = country_name_fr(code);
  const country = normalise_locale(locale) === 'fr' ? french_name : (platform_name(code, locale) ?? french_name);
  return deduced ? format_message(describe_message('ui.country_title.deduced', { country }), locale) : country;
}

function platform_name(code: string, locale: string): string | undefined {
  try {
    let names = COUNTRY_BADGE_REGION_NAMES.get(locale);
    if (!names) {
      names = new Intl.DisplayNames([locale], { type: 'region' });
      COUNTRY_BADGE_REGION_NAMES.set(locale, names);
    }
    return names.of(code);
  } catch (error) {
    // `Intl` throws this for a malformed code or an unknown language.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

export type CountryOption = { value: string; label: string; tone: 'neutral'; icon: GlyphComponent; title: string };

/** The values of a column of countries, which then looks like the badges. */
export function country_options(codes: readonly string[]): CountryOption[] {
  return codes.map((code) => ({
    value: code,
    label: code,
    tone: 'neutral',
    icon: Icon.Flag,
    title: country_name_fr(code),
  }));
}
