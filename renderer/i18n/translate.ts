import { CATALOG_EN } from './en/index.ts';
import { CATALOG_FR } from './fr/index.ts';
import { get_locale, type Locale, locale_fallback_chain } from './locale.ts';

/** The dotted paths of a catalog's texts. A text with plural forms has one key. */
type KeysOf<Tree> = {
  [Name in keyof Tree & (string | number)]: Tree[Name] extends string
    ? `${Name}`
    : keyof Tree[Name] extends PluralCategory
      ? Tree[Name] extends PluralEntry
        ? `${Name}`
        : never
      : `${Name}.${KeysOf<Tree[Name]>}`;
}[keyof Tree & (string | number)];

/** The key of a text. Write keys whole, never assembled, so that a search finds them. */
export type TextKey = KeysOf<typeof CATALOG_FR>;

/** `count` also selects the form of a plural text. */
export type MessageParameters = { readonly [name: string]: unknown };

/** A message to be translated when it is displayed. */
export type MessageDescriptor = { readonly cle: TextKey; readonly parametres?: MessageParameters };

export const PLURAL_CATEGORIES = ['zero', 'one', 'two', 'few', 'many', 'other'] as const;
type PluralCategory = (typeof PLURAL_CATEGORIES)[number];
export type PluralEntry = Readonly<Partial<Record<PluralCategory, string>> & { other: string }>;

type CatalogNode = string | { readonly [segment: string]: CatalogNode };
type ReportMissing = (key: string) => void;

export const CATALOGS: Record<Locale, CatalogNode> = { en: CATALOG_EN, fr: CATALOG_FR };

const PLACEHOLDER = /\{([a-z][a-z0-9_]*)\}/g;
const PLURAL_RULES = { en: new Intl.PluralRules('en'), fr: new Intl.PluralRules('fr') };
const number_formats = new Map<string, Intl.NumberFormat>();

export function describe_message(cle: TextKey, parametres?: MessageParameters): MessageDescriptor {
  return { cle, parametres };
}

/** The text of a key in the language current at the time of the call. */
export function translate(key: TextKey, parameters?: MessageParameters): string {
  return format_message(describe_message(key, parameters), get_locale());
}

export function format_message(message: MessageDescriptor, locale: string, report_missing?: ReportMissing): string {
  const text = lookup_message(message, locale, report_missing);
  return fill_placeholders(text, message.parametres, (value) =>
    typeof value === 'number' ? format_for_message(value, locale) : String(value),
  );
}

export function format_for_message(value: number, locale: string): string {
  let format = number_formats.get(locale);
  if (!format) {
    format = number_format(locale);
    number_formats.set(locale, format);
  }
  return format.format(value);
}

/** A tag that `Intl` rejects, such as "fr_CA", uses the first language of its fallback chain. */
function number_format(locale: string): Intl.NumberFormat {
  try {
    return new Intl.NumberFormat(locale);
  } catch {
    return new Intl.NumberFormat(locale_fallback_chain(locale));
  }
}

/** The text before its placeholders are filled; the key itself when no catalog holds it. */
export function lookup_message(message: MessageDescriptor, locale: string, report_missing?: ReportMissing): string {
  for (const catalog_locale of locale_fallback_chain(locale)) {
    const entry = lookup_entry(message.cle, catalog_locale);
    if (entry === undefined) continue;
    if (typeof entry === 'string') return entry;

    const count = message.parametres?.count;
    if (count === undefined || count === null) {
      report_missing?.(`${message.cle} : count manquant`);
      return entry.other;
    }
    return select_plural_form(entry, catalog_locale, Number(count));
  }
  report_missing?.(message.cle);
  return message.cle;
}

/** Whether a key that arrives as data (from the back end or a stored value) names a text. */
export function is_text_key(key: string): key is TextKey {
  return lookup_entry(key, 'fr') !== undefined;
}

/**
 * A key that a declaration of the manifest carries. The manifest sits below the catalogs and can't use their type, so
 * its own test checks that each of its keys has a text.
 */
export function declared_key(key: string): TextKey {
  return key as TextKey;
}

export function lookup_entry(key: string, locale: Locale): string | PluralEntry | undefined {
  let node: CatalogNode | undefined = CATALOGS[locale];
  for (const segment of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, segment)) return undefined;
    node = node[segment];
  }
  return typeof node === 'string' || is_plural_entry(node) ? node : undefined;
}

export function is_plural_entry(node: unknown): node is PluralEntry {
  if (typeof node !== 'object' || node === null) return false;
  const categories: readonly string[] = PLURAL_CATEGORIES;
  return (
    'other' in node && typeof node.other === 'string' && Object.keys(node).every((key) => categories.includes(key))
  );
}

export function select_plural_form(entry: PluralEntry, locale: Locale, count: number): string {
  return entry[PLURAL_RULES[locale].select(count)] ?? entry.other;
}

/** Placeholders without a parameter stay as they are written; inserted values are not searched again. */
export function fill_placeholders(
  text: string,
  parameters: MessageParameters | undefined,
  format: (value: unknown) => string = String,
): string {
  if (!parameters) return text;
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) ? format(parameters[name]) : placeholder,
  );
}

export type MessagePiece = { text: string } | { name: string; position: number };

/** Splits a text at its placeholders, so that they can be filled with elements. */
export function split_at_placeholders(text: string): MessagePiece[] {
  const pieces: MessagePiece[] = [];
  let end = 0;
  for (const match of text.matchAll(PLACEHOLDER)) {
    pieces.push({ text: text.slice(end, match.index) }, { name: match[1] ?? '', position: match.index });
    end = match.index + match[0].length;
  }
  pieces.push({ text: text.slice(end) });
  return pieces;
}
