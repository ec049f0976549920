import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';

const ICONS = new Map<string, GlyphComponent>(Object.entries(Icon));

/** The icon that a declaration names, if the icon set has it. */
export function declared_icon(name: string): GlyphComponent | undefined {
  return ICONS.get(name);
}
