import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import type { ViewTemplate } from '../model/types.ts';
import type { ViewSource } from '../saved/saved-views.ts';

/** The label is translated each time it is read. */
export type LabelledGlyph = { readonly label: string; icon: GlyphComponent };

export function labelled_glyph(label_key: TextKey, icon: GlyphComponent): LabelledGlyph {
  return {
    get label() {
      return translate(label_key);
    },
    icon,
  };
}

export const TEMPLATE_META: Readonly<Record<ViewTemplate, LabelledGlyph>> = {
  table: labelled_glyph('core.template_meta.table', Icon.Table),
  kanban: labelled_glyph('core.template_meta.kanban', Icon.Kanban),
  gallery: labelled_glyph('core.template_meta.gallery', Icon.Gallery),
  calendar: labelled_glyph('core.template_meta.calendar', Icon.Calendar),
  timeline: labelled_glyph('core.template_meta.timeline', Icon.Timeline),
  line: labelled_glyph('core.template_meta.line_chart', Icon.LineChart),
  bars: labelled_glyph('core.template_meta.bar_chart', Icon.BarChart),
  stat: labelled_glyph('core.template_meta.stat', Icon.Stat),
};

export const VIEW_SOURCE_META: Readonly<Record<ViewSource, LabelledGlyph>> = {
  system: labelled_glyph('core.template_meta.system_view', Icon.Sparkles),
  tenant: labelled_glyph('core.template_meta.firm_view', Icon.Users),
  perso: labelled_glyph('core.template_meta.private_view', Icon.User),
};

/** Ignores case and accents, and puts "Vue 2" before "Vue 10". */
export function sort_views_by_name<View extends { readonly name: string }>(views: readonly View[]): View[] {
  const { compare } = new Intl.Collator('fr', { sensitivity: 'base', numeric: true });
  return [...views].sort((a, b) => compare(a.name, b.name));
}
