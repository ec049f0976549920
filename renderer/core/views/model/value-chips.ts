import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import type { EnumOption, FieldDescriptor, ValueChip } from './types.ts';
import { is_list, own_entry } from './unknown-values.ts';

export type { ValueChip };

export type ValueChipOptions = {
  fallbackIcon?: GlyphComponent;
  /** Adds what a chip needs away from its own column: icon, tooltip, tone and the field that it comes from. */
  inclureOrigine?: boolean;
  /** Screen readers hear the field's name before each value. Defaults to `inclureOrigine`. */
  inclureNomChamp?: boolean;
};

/** One chip per value that is a text, a number or a boolean. */
export function value_chips(descriptor: FieldDescriptor, value: unknown, options: ValueChipOptions = {}): ValueChip[] {
  const { fallbackIcon, inclureOrigine = false, inclureNomChamp = inclureOrigine } = options;
  const field_name = inclureNomChamp ? `${descriptor.label} :` : undefined;
  const occurrences = new Map<string, number>();

  return chip_texts(descriptor, value).map((text) => {
    const occurrence = occurrences.get(text) ?? 0;
    occurrences.set(text, occurrence + 1);
    const option = find_option(descriptor, text, occurrence);
    const chip: ValueChip = {
      key: option?.key === undefined ? undefined : `${descriptor.key}:${option.key}`,
      label: option?.label ?? text,
      prefixe: option?.prefixe,
      processState: option?.processState,
      provenance: option?.provenance ?? own_entry(descriptor.provenance_valeurs, text),
      srLabel: (descriptor.group === 'processes' ? option?.title : undefined) ?? field_name,
    };
    return inclureOrigine ? { ...chip, ...chip_origin(descriptor, option, fallbackIcon) } : chip;
  });
}

function chip_texts(descriptor: FieldDescriptor, value: unknown): string[] {
  if (descriptor.type === 'text_array' && !is_list(value)) return [];
  return (is_list(value) ? value : [value])
    .filter((item) => typeof item === 'string' || typeof item === 'number' || typeof item === 'boolean')
    .map(String)
    .filter((text) => text.trim() !== '');
}

/** Two related records can share a name: the second such value takes the second option. */
function find_option(descriptor: FieldDescriptor, text: string, occurrence: number): EnumOption | undefined {
  const matching = (options: readonly EnumOption[] = []) => options.filter((option) => option.value === text);
  const declared = matching(descriptor.enumValues);
  const matches = declared.length > 0 ? declared : matching(descriptor.dynamicOptions);
  return matches[occurrence] ?? matches[0];
}

function chip_origin(
  descriptor: FieldDescriptor,
  option: EnumOption | undefined,
  fallback_icon: GlyphComponent | undefined,
): Partial<ValueChip> {
  const field_icon = descriptor.icon ?? fallback_icon;
  return {
    icon: option?.icon ?? (option?.tone ? null : field_icon),
    title: option?.title ?? descriptor.chipTitle ?? descriptor.label,
    tone: descriptor.type === 'enum' || descriptor.type === 'statut' ? option?.tone : undefined,
    origine: descriptor.key,
    origineLabel: descriptor.label,
    iconOrigine: field_icon,
  };
}
