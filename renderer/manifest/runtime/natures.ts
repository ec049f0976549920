import { translate } from '#renderer/i18n/translate.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { nature_icon_name } from '../nature-icons.ts';
import type { BadgeTone } from '../types/badge-tone.ts';
import { ENTITY_STATUS_PRESENTATION, ENTITY_STATUSES, type EntityStatus } from '../types/entity-statuses.ts';
import { declared_icon } from './declared-icon.ts';

/** The icon of a nature, else that of the table which holds it. */
export function nature_icon(code: string | null): GlyphComponent | null {
  const name = nature_icon_name(code);
  return name === null ? null : (declared_icon(name) ?? null);
}

/** `labels` are those that the firm's vocabulary gives; a nature without one shows its code. */
export function nature_label(code: string | null, labels?: ReadonlyMap<string, string>): string {
  if (!code) return translate('core.entity_natures.unknown');
  return labels?.get(code) ?? code;
}

export type EntityStatusOption = { value: EntityStatus; readonly label: string; tone: BadgeTone };

/** The values of every status column. */
export const ENTITY_STATUS_OPTIONS: readonly EntityStatusOption[] = ENTITY_STATUSES.map((value) => {
  const { label_key, tone } = ENTITY_STATUS_PRESENTATION[value];
  return {
    value,
    get label() {
      return translate(label_key);
    },
    tone,
  };
});
