/*
 * Shows a list of options as checkboxes and reports the whole new list of codes at every toggle.
 * The component holds no selection of its own: what is ticked comes from `valeurs`, so a tick
 * shows once the caller passes the changed list back.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Checkbox } from '#renderer/ui/checkbox.tsx';

export type Choice = { code: string; label: string };
/**
 * Renames `code` to `value`, the shape that the search selects of the profile take for their
 * options.
 */
export const search_options = (choices: readonly Choice[]) =>
  choices.map(({ code, label }) => ({ value: code, label }));

type Props = {
  idPrefixe: string;
  options: readonly Choice[];
  /** Codes that are no longer offered stay in the list and count toward the cap. */
  valeurs: readonly string[];
  onChange: (codes: string[]) => void;
  disabled: boolean;
  title?: string;
  vide: string;
  plafond: number;
};

export function ProfilCabinetChoixMultiple({
  idPrefixe,
  options,
  valeurs,
  onChange,
  disabled,
  title,
  vide,
  plafond,
}: Props) {
  const t = useTranslate();
  if (options.length === 0)
    return (
      <p data-slot="profil-cabinet-choix-vide" className="text-small text-text-secondary">
        {vide}
      </p>
    );
  // Counts codes without a checkbox too: with a cap of 3, two ticked boxes and one code no longer
  // offered already make the list full.
  const is_full = valeurs.length >= plafond;
  return (
    <div data-slot="profil-cabinet-choix-multiple" className="grid gap-2 sm:grid-cols-2 lg:grid-cols-3">
      {is_full && (
        <p data-slot="profil-cabinet-choix-plafond" className="col-span-full text-small text-text-secondary">
          {t('settings.firm_profile_settings.maximum_reached', { count: plafond })}
        </p>
      )}
      {options.map(({ code, label }) => {
        const id = `${idPrefixe}-${code}`;
        const checked = valeurs.includes(code);
        // A ticked box stays usable when the list is full; otherwise nobody could make room for
        // another choice.
        const capped = is_full && !checked;
        return (
          <label
            key={code}
            htmlFor={id}
            title={
              title ?? (capped ? t('settings.firm_profile_settings.maximum_values', { count: plafond }) : undefined)
            }
            className="flex items-center gap-2"
          >
            <Checkbox.Root
              id={id}
              checked={checked}
              disabled={disabled || capped}
              onCheckedChange={() => onChange(checked ? valeurs.filter((other) => other !== code) : [...valeurs, code])}
            />
            {label}
          </label>
        );
      })}
    </div>
  );
}
