/** A text written inline in a declaration, in both languages. */
export type LocalizedText = { readonly en: string; readonly fr: string };
