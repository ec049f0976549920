import { capitalized } from '#contract/kit/letter-forms.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { MODULE_ENTRIES } from '#renderer/manifest/runtime/module-entries.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';

/** The kebab-case name under which tabs and the journal keep an icon: `Icon.FileText` is "file-text". */
export function icon_name(glyph: GlyphComponent | undefined): string | undefined {
  const [key] = Object.entries(Icon).find(([, candidate]) => candidate === glyph) ?? [];
  return key?.replace(/([a-z0-9])([A-Z])/g, '$1-$2').toLowerCase();
}

/** A missing or unknown name gives the document icon. */
export function icon_from_name(name: string | null | undefined): GlyphComponent {
  const parts = (name ?? '').split('-').map(capitalized);
  return declared_icon(parts.join('')) ?? Icon.FileText;
}

export function module_icon_name(module_id: string): string | undefined {
  return icon_name(MODULE_ENTRIES.find(({ id }) => id === module_id)?.icon);
}
