/*
 * Ties each field type to what the interface can do with it: its icon, the views it opens, its
 * inline editor and whether its values can be edited. Two builders fill the table of types, and
 * some entries then override a member. `field_editability` combines a type's entry with the flags
 * of one descriptor and the caller's ability to commit. The sort labels and the badge depend on
 * the type alone.
 */
import { translate } from '#renderer/i18n/translate.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import type { FieldDescriptor, ViewTemplate } from './types.ts';

export type { FieldType };

export type InlineEditor =
  'text' | 'textarea' | 'chips' | 'select' | 'number' | 'checkbox' | 'date' | 'date_precision' | 'none';

type UnlockedView = ViewTemplate | 'graph';

export type FieldTypeSpec = {
  icon: GlyphComponent;
  /** The views that a visible field of this type makes available. */
  unlockedViews: readonly UnlockedView[];
  hoverAffordance: 'edit' | 'none';
  inlineEditor: InlineEditor;
  /**
   * `field_editability` sets only `computed` apart; the two other values take the same path
   * through it.
   */
  editability: 'editable' | 'lockable' | 'computed';
  /** A computed type that is read-only without showing a lock. */
  sansVerrou?: true;
};

/**
 * The members typed as undefined let a caller read `kind` or `reason` without narrowing first. A
 * reason exists exactly when `locked` is true.
 */
export type FieldEditability =
  | { editable: true; locked?: undefined; kind?: undefined; reason?: undefined }
  | { editable: false; locked: false; kind?: undefined; reason?: undefined }
  | { editable: false; locked: true; kind: 'computed' | 'restricted'; reason: string };

function editable(icon: GlyphComponent, inlineEditor: InlineEditor, ...views: UnlockedView[]): FieldTypeSpec {
  return { icon, unlockedViews: ['table', ...views], hoverAffordance: 'edit', inlineEditor, editability: 'editable' };
}

/**
 * The overrides must follow the spread, or the values of `editable` would win. The `table` view
 * stays available.
 */
function computed(icon: GlyphComponent, ...views: UnlockedView[]): FieldTypeSpec {
  return { ...editable(icon, 'none', ...views), hoverAffordance: 'none', editability: 'computed' };
}

/**
 * The full record type makes the compiler ask for an entry when a field type is added. In `enum`
 * and `record_ref`, the override comes after the spread for it to take effect.
 */
export const FIELD_TYPES: Readonly<Record<FieldType, FieldTypeSpec>> = {
  text: editable(Icon.Text, 'text'),
  text_multiline: editable(Icon.TextLines, 'textarea'),
  long_text: computed(Icon.TextLines),
  link: computed(Icon.ExternalLink),
  record_ref: { ...computed(Icon.ExternalLink), sansVerrou: true },
  text_array: editable(Icon.Tag, 'chips', 'gallery', 'bars'),
  enum: { ...editable(Icon.List, 'select', 'kanban', 'bars'), editability: 'lockable' },
  number: editable(Icon.Hash, 'number', 'stat'),
  boolean: editable(Icon.CheckSquare, 'checkbox'),
  date: editable(Icon.Calendar, 'date', 'calendar', 'timeline', 'line'),
  timestamp: computed(Icon.CalendarClock, 'calendar', 'timeline', 'line'),
  uuid: computed(Icon.IdCard),
  relation: computed(Icon.Link, 'graph'),
  jsonb: computed(Icon.Braces),
  adresse: computed(Icon.MapPin),
  identifiant: computed(Icon.IdCard),
  role: computed(Icon.Link),
  provenance: computed(Icon.Origin),
  statut: computed(Icon.List),
  date_precision: editable(Icon.Calendar, 'date_precision'),
};

const TYPE_WORDS: Partial<Record<FieldType, string>> = {
  number: 'nombre',
  date: 'date',
  date_precision: 'date',
  timestamp: 'date',
  boolean: 'oui/non',
  enum: 'choix',
  text_array: 'multi',
  relation: 'relation',
  jsonb: 'objet',
};

export function field_type_spec(type: FieldType): FieldTypeSpec {
  return FIELD_TYPES[type];
}

export function field_type_icon(type: FieldType): GlyphComponent {
  return FIELD_TYPES[type].icon;
}

/** Expects a descriptor that is already resolved for its row. */
export function field_editability(descriptor: FieldDescriptor, can_commit: boolean): FieldEditability {
  // Comes first so that an explicit read-only flag shows no lock, even on a computed type: a
  // `link` with `readOnly` gives no reason, a plain one does.
  if (descriptor.readOnly === true) return { editable: false, locked: false };

  const spec = FIELD_TYPES[descriptor.type];
  if (spec.editability === 'computed') {
    if (spec.sansVerrou) return { editable: false, locked: false };
    const reason = descriptor.lockedReason ?? translate('core.field_contract.computed_locked');
    return { editable: false, locked: true, kind: 'computed', reason };
  }
  // Checked before `can_commit`, so a restricted field still explains its lock where nothing could
  // be committed.
  if (descriptor.editable === false) {
    const reason = descriptor.lockedReason ?? translate('core.field_contract.locked');
    return { editable: false, locked: true, kind: 'restricted', reason };
  }
  // A `text_array` with an `ajoutRelation` stays editable without a commit handler.
  const writes_by_itself = descriptor.type === 'text_array' && Boolean(descriptor.ajoutRelation);
  return can_commit || writes_by_itself ? { editable: true } : { editable: false, locked: false };
}

export function is_date_type(type: FieldType): boolean {
  return type === 'date' || type === 'date_precision' || type === 'timestamp';
}

/**
 * Numbers and letters use signs that need no translation; dates and booleans get words in the
 * current language. Types without a case of their own, such as `enum`, read as alphabetical.
 */
export function sort_direction_labels(type: FieldType): { asc: string; desc: string } {
  if (type === 'number') return { asc: '0 → 9', desc: '9 → 0' };
  if (is_date_type(type)) {
    return { asc: translate('core.sort_model.oldest_first'), desc: translate('core.sort_model.newest_first') };
  }
  if (type === 'boolean') {
    return { asc: translate('core.sort_model.false_first'), desc: translate('core.sort_model.true_first') };
  }
  return { asc: 'A → Z', desc: 'Z → A' };
}

/** The short word that the sort menu shows beside a field. It is the same in every language. */
export function type_badge_label(type: FieldType): string {
  // Types absent from `TYPE_WORDS`, such as `uuid` or `link`, share this word.
  return TYPE_WORDS[type] ?? 'texte';
}
