import { translate } from '#renderer/i18n/translate.ts';
import { field_value } from '../model/field-descriptor.ts';
import { family_icon, field_family } from '../model/field-families.ts';
import { field_editability, field_type_spec } from '../model/field-types.ts';
import type { FieldDescriptor, FieldFamily, ProcessState, Row, ValueChip } from '../model/types.ts';
import { is_blank_value } from '../model/unknown-values.ts';
import { value_chips } from '../model/value-chips.ts';

const IDENTITY_MAX_LENGTH = 120;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** Runs that need attention come first, then those that wait, then all others. */
const PROCESS_RANKS: Partial<Record<ProcessState, number>> = { running: 0, failed: 0, partial: 0, pending: 1 };
const process_rank = ({ processState }: ValueChip) => (processState && PROCESS_RANKS[processState]) ?? 2;

/** The values of all members as one list of chips. `members` are resolved for the row. */
export function family_chips(famille: FieldFamily, members: readonly FieldDescriptor[], row: Row): ValueChip[] {
  const options = { fallbackIcon: family_icon(famille), inclureOrigine: true, inclureNomChamp: true };
  const chips_of = (member: FieldDescriptor) => value_chips(member, field_value(member, row), options);
  if (famille !== 'processes') return members.flatMap(chips_of);
  return members
    .flatMap((member) => chips_of(member).map((chip) => process_chip(chip, member)))
    .sort((a, b) => process_rank(a) - process_rank(b));
}

/** Shows the name of the process; its state is told by the tone, and in words to screen readers. */
function process_chip(chip: ValueChip, member: FieldDescriptor): ValueChip {
  const prefix = `${member.label} — `;
  // A chip without a title of its own carries the field's label, which would not tell the state.
  const title = chip.title && chip.title !== member.label ? chip.title : prefix + chip.label;
  const srLabel = title.startsWith(prefix) ? title.slice(prefix.length) : title;
  return { ...chip, label: member.label, title, srLabel, iconOrigine: undefined };
}

/** Whether the add menu of a family cell offers this member. */
export function can_add_in_family(descriptor: FieldDescriptor, value: unknown, has_commit: boolean): boolean {
  if (!field_editability(descriptor, has_commit).editable) return false;
  const { inlineEditor } = field_type_spec(descriptor.type);
  if (inlineEditor === 'none' || inlineEditor === 'checkbox') return false;
  if (descriptor.type === 'enum' || descriptor.type === 'statut') return is_blank_value(value);
  if (descriptor.type !== 'text_array') return true;

  const { maxSelected, dynamicOptions, rechercheOptions, onCreateOption, ajoutRelation } = descriptor;
  if (maxSelected !== undefined && (Array.isArray(value) ? value.length : 0) >= maxSelected) return false;
  return dynamicOptions?.length !== 0 || Boolean(rechercheOptions || onCreateOption || ajoutRelation);
}

/** A text that names the row to screen readers; an identifier would tell them nothing. */
export function row_identity_label(
  row: Row,
  descriptors: readonly FieldDescriptor[],
  identity_label?: (row: Row) => string,
): string {
  const given = identity_text(identity_label?.(row));
  if (given) return given;
  for (const descriptor of descriptors) {
    const text = field_family(descriptor) ? '' : identity_text(field_value(descriptor, row));
    if (text) return text;
  }
  return translate('core.table_view.the_row');
}

function identity_text(value: unknown): string {
  const text = typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '';
  return UUID.test(text) ? '' : text.slice(0, IDENTITY_MAX_LENGTH);
}
