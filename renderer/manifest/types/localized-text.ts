/** A text that a declaration carries itself, in both languages of the interface. */
export type LocalizedText = { readonly en: string; readonly fr: string };
