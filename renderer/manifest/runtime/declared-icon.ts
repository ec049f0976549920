import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';

const ICONS = new Map<string, GlyphComponent>(Object.entries(Icon));

/** The pictogram that a declaration names; nothing when the set lacks it. */
export function declared_icon(name: string): GlyphComponent | undefined {
  return ICONS.get(name);
}
