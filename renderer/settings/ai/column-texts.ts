import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';

// The texts below are getters, so that they follow the language. Spreading these objects would freeze them.

export function badge_option(value: string, label: TextKey, tone: BadgeTone): EnumOption {
  return {
    value,
    tone,
    get label() {
      return translate(label);
    },
  };
}

/** The presentation of a column that can't be edited, with the reason that its lock shows. */
export function locked_column(reason: TextKey, rest: Partial<FieldDescriptor> = {}): Partial<FieldDescriptor> {
  return {
    ...rest,
    editable: false,
    get lockedReason() {
      return translate(reason);
    },
  };
}
