import { translate } from '#renderer/i18n/translate.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { has_builtin_nature_icon, NATURE_ICONS } from '../nature-icons.ts';

/** Maximum number of relation types that a form searches at once; it lists those that it skips. */
export const RELATION_SEARCH_PARALLEL_TYPES = 8;

export function join_relation_key(type_code: string, node_id: string): string {
  return `${type_code}:${node_id}`;
}

/** The identity of a relation: its type, its target and, if set, its direction. */
export type KeyedRelation = { type_code: string; cible: { noeud_id: string }; sens?: string | null };

export function relation_value_key({ type_code, cible, sens }: KeyedRelation): string {
  const key = join_relation_key(type_code, cible.noeud_id);
  return sens ? `${key}:${sens}` : key;
}

export function relation_option_label(
  label: string | null | undefined,
  type_code: string,
  designation?: string | null,
): string {
  return translate('core.common.label_detail', {
    label: label?.trim() || type_code,
    detail: designation?.trim() || translate('core.process_relations.unnamed'),
  });
}

export function relation_option_title(label: string | null | undefined, type_code: string, nature: string): string {
  return `${label?.trim() || type_code} · ${nature}`;
}

export function nature_icon_or_help(nature: string): GlyphComponent {
  return has_builtin_nature_icon(nature) ? Icon[NATURE_ICONS[nature]] : Icon.Help;
}
