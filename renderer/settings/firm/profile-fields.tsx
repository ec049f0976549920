/*
 * Draws one field of the firm profile and saves it as soon as its control reports a change.
 * `ProfilCabinetChamp` lays out label, control and help, and hands over to `AddressControl` or to
 * `Control`, which picks the input by the kind of the field. Both get their lock and their save
 * functions from `useFieldWriter`, which wraps a value in a patch and passes it to `form.save`.
 * Selects and checkboxes go through `save`, which catches a `ValueConflict`; the text cells go
 * through `on_patch`, which lets it pass on to the cell.
 */
import { useState } from 'react';
import {
  FIRM_PROFILE_LIMITS,
  type FirmProfile,
  type FirmProfileField,
  type FirmProfileFieldKind,
} from '#contract/firm/firm-profile.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { json_patch_inputs } from '#renderer/core/processes/field-writers.ts';
import { ProjectionPatchField } from '#renderer/core/records/sheet/projection-controls.tsx';
import { ValueChoice } from '#renderer/core/views/cells/value-choice.tsx';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { trim_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { SearchSelect } from '#renderer/ui/search-select.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { ProfilCabinetChoixMultiple, search_options } from './profile-choices.tsx';
import { ProfilCabinetIdentifiants } from './profile-identifiers.tsx';
import type { FirmProfileForm } from './use-firm-profile.ts';

/**
 * The same pair addresses the text cells and the patches built in `useFieldWriter`, so that both
 * write to one projection.
 */
export const FIRM_PROFILE_PROJECTION = { module_id: projection_owner('firm_profile'), projection_id: 'firm_profile' };
/**
 * Stands for null in the select of a `referentiel` field. It is put in when the stored value is
 * missing or blank and turned back into null before saving, so no real code may equal it.
 */
const NO_VALUE_ITEM = '__aucun__';
/** Controls made of several inputs: their label names a group. */
const GROUP_KINDS: readonly FirmProfileFieldKind[] = [
  'referentiel_multi',
  'classification_hierarchique',
  'adresse',
  'identifiants',
];
/**
 * Kinds that are missing here fall back to `text` where the table is read.
 */
const INPUT_TYPES: Partial<Record<FirmProfileFieldKind, string>> = { courriel: 'email', url: 'url', telephone: 'tel' };

type FieldProps = { field: FirmProfileField; descriptor: FieldDescriptor; form: FirmProfileForm };
/**
 * `id` is the base of every id in the field: the controls add a code or a number to it, and the
 * help text has the suffix `-aide`.
 */
type ControlProps = FieldProps & { id: string };

/** One field of the profile: its label, its control and its help. */
export function ProfilCabinetChamp(props: FieldProps) {
  const { field, descriptor } = props;
  // Built from the field's key, so the keys must be unique on the page for labels and help texts
  // to point to the right control.
  const id = `profil-cabinet-${field.key}`;
  const is_group = GROUP_KINDS.includes(field.kind);
  // For a kind with a single input this is `false`, and spreading `false` adds no attributes. A
  // group is named through `aria-labelledby` instead, because `htmlFor` can point to one input
  // only.
  const group = is_group && { role: 'group', 'aria-labelledby': `${id}-label`, 'aria-describedby': `${id}-aide` };
  return (
    <div
      data-slot="profil-cabinet-champ"
      {...group}
      className={merge_classes('flex min-w-0 flex-col gap-1', field.large && 'col-span-full')}
    >
      <Label.Root id={`${id}-label`} htmlFor={is_group ? undefined : id}>
        {descriptor.label}
      </Label.Root>
      {field.kind === 'adresse' ? <AddressControl {...props} id={id} /> : <Control {...props} id={id} />}
      <p id={`${id}-aide`} data-slot="profil-cabinet-aide" className="text-small text-text-secondary">
        {descriptor.aide}
      </p>
    </div>
  );
}

/**
 * Gives a control its lock, its two ways of saving and the choice shown after a conflict. The
 * state belongs to the component that calls it, so a conflict in one field leaves the other fields
 * alone.
 */
function useFieldWriter({ field, form }: FieldProps) {
  const t = useTranslate();
  const { module_id, projection_id } = FIRM_PROFILE_PROJECTION;
  /** The choice of a control that is no cell, and what was stored in its place. */
  const [contested, set_contested] = useState<{ mine: unknown; stored: unknown } | null>(null);
  // Takes the `p_champs` part of the patch inputs and passes it to `form.save` with the values the
  // person had seen. Without that part nothing is sent and the result is `false`, the same answer
  // as for a save that didn't happen.
  const on_patch = async ({ p_champs }: Record<string, Row>, seen?: Partial<FirmProfile>) =>
    p_champs !== undefined && form.save(p_champs, seen);
  // Saves a value for the whole field. `seen` is left out for an ordinary change and given when
  // the person has decided to replace a value that was shown to them.
  async function save(value: unknown, seen?: Partial<FirmProfile>) {
    // An earlier conflict is dropped before the new attempt, so its two values can't be offered
    // beside a newer choice.
    set_contested(null);
    try {
      // The `await` matters: a bare `return` of the promise would leave this `try` before the save
      // is rejected, and the conflict would never reach the `catch`.
      return await on_patch(json_patch_inputs(module_id, projection_id, { [field.key]: value }), seen);
    } catch (error) {
      // A conflict is the one failure that is settled in the field itself. Other errors go on to
      // the caller.
      if (!(error instanceof ValueConflict)) throw error;
      // Keeps both values, so that `choice` can offer them. Keeping the stored one just clears
      // this state; keeping one's own saves again with the stored value as `seen`.
      set_contested({ mine: value, stored: error.value });
      return false;
    }
  }
  // `form.lock` is a message key or null. The key both disables the controls and, once translated,
  // tells why in their title.
  const lock = { disabled: form.lock !== null, title: form.lock ? t(form.lock) : undefined };
  return {
    lock,
    save,
    text_props: { ...FIRM_PROFILE_PROJECTION, ...lock, field_key: field.key },
    on_patch,
    /** `label_of` names the values as the control does. */
    choice: (label_of: (value: unknown) => string | undefined) =>
      contested && (
        <ValueChoice
          values={[{ stored: label_of(contested.stored) ?? '—', mine: label_of(contested.mine) ?? '—' }]}
          onKeepStored={() => set_contested(null)}
          onKeepMine={() => void save(contested.mine, { [field.key]: contested.stored })}
        />
      ),
  };
}

/**
 * Picks the control by `field.kind`. A kind without a case of its own becomes a text cell, so a
 * new kind that needs a list has to be added to the switch.
 */
function Control(props: ControlProps) {
  const { id, field, descriptor, form } = props;
  const t = useTranslate();
  const locale = useLocale();
  const { lock, save, text_props, on_patch, choice } = useFieldWriter(props);
  const choices = form.choices(field.referentiel);
  // `lists` is used for its error state alone; the choices themselves come through `form.choices`.
  const { lists, categories } = form.reads;
  // A list that could not be read isn't empty.
  const no_choice = t(`settings.firm_profile_settings.${lists.isError ? 'reference_lists_error' : 'reference_empty'}`);

  switch (field.kind) {
    case 'referentiel_obligatoire': {
      // While the systems are missing the list is empty and the select is disabled. Its `disabled`
      // stands after the spread of `lock`, since the later prop wins and has to include the lock
      // itself.
      const systems = form.reads.systems.data ?? [];
      return (
        <>
          <SearchSelect
            {...lock}
            id={id}
            label={descriptor.label}
            placeholder={descriptor.label}
            options={search_options(systems)}
            searching={form.reads.systems.isLoading}
            value={form.latest.country}
            disabled={lock.disabled || systems.length === 0}
            onValueChange={(code) => code && void save(code)}
          />
          {choice((value) => systems.find(({ code }) => code === value)?.label)}
        </>
      );
    }
    // An optional single choice. A null, missing or blank value selects the item for "not
    // declared", and choosing that item saves null. When there are no choices the select is
    // disabled, and its title says whether the list is empty or could not be read, unless the lock
    // has a title to show first.
    case 'referentiel':
      return (
        <>
          <Select.Root
            value={trim_or_null(form.latest[field.key]) ?? NO_VALUE_ITEM}
            disabled={lock.disabled || choices.length === 0}
            onValueChange={(code) => void save(code === NO_VALUE_ITEM ? null : code)}
          >
            <Select.Trigger
              id={id}
              aria-describedby={`${id}-aide`}
              title={lock.title ?? (choices.length === 0 ? no_choice : undefined)}
            >
              <Select.Value />
              <Icon.ChevronDown className="size-4 shrink-0 text-text-secondary" />
            </Select.Trigger>
            <Select.Content>
              <Select.Item value={NO_VALUE_ITEM}>{t('settings.firm_profile_settings.not_declared')}</Select.Item>
              {choices.map(({ code, label }) => (
                <Select.Item key={code} value={code}>
                  {label}
                </Select.Item>
              ))}
            </Select.Content>
          </Select.Root>
          {choice((value) => choices.find(({ code }) => code === value)?.label)}
        </>
      );
    // The ticked codes come from `langues_travail` whatever the field's key is, while `save`
    // writes under that key. This case therefore fits that one field; another list needs its own
    // values and cap.
    case 'referentiel_multi':
      return (
        <ProfilCabinetChoixMultiple
          {...lock}
          idPrefixe={id}
          options={choices}
          valeurs={form.latest.langues_travail}
          plafond={FIRM_PROFILE_LIMITS.langues}
          vide={no_choice}
          onChange={save}
        />
      );
    // Tied in the same way to `domaines_specialite`. The categories are mapped to new objects
    // before sorting, because `sort` changes its array in place and would otherwise reorder the
    // data held by the query.
    case 'classification_hierarchique':
      return (
        <ProfilCabinetChoixMultiple
          {...lock}
          idPrefixe={id}
          options={(categories.data ?? [])
            .map(({ id: code, label }) => ({ code, label }))
            .sort((a, b) => compare_french(a.label, b.label))}
          valeurs={form.latest.domaines_specialite}
          plafond={FIRM_PROFILE_LIMITS.domaines}
          vide={t(
            categories.isError
              ? 'settings.firm_profile_settings.categories_error'
              : 'settings.firm_profile_settings.no_categories',
          )}
          onChange={save}
        />
      );
    // `save` resolves to `false` on a conflict, which the list of identifiers takes as "not
    // saved": it then keeps the rows as the person left them.
    case 'identifiants':
      return (
        <ProfilCabinetIdentifiants
          {...lock}
          idPrefixe={id}
          valeur={form.latest.identifiants}
          types={form.choices('types_identifiants')}
          vide={no_choice}
          pays={form.choices('pays')}
          searching={form.reads_choices}
          onCommit={save}
        />
      );
    // Every remaining kind is a text cell. `transformer` turns blank text into null, and
    // `on_patch` puts the value the cell had seen under the field's key; when the cell gives none,
    // `undefined` is passed on rather than an object holding `undefined`.
    default:
      // Given the stored value, so that the input keeps what was typed when the save fails.
      return (
        <ProjectionPatchField
          {...text_props}
          id={id}
          // The cell of a link is no input, and has no label.
          descriptor={field.kind === 'url' ? { ...descriptor, type: 'text' } : descriptor}
          value={form.stored[field.key]}
          input_type={INPUT_TYPES[field.kind] ?? 'text'}
          rows={field.kind === 'texte_long' ? 4 : undefined}
          described_by={`${id}-aide`}
          placeholder={locale.startsWith('fr') ? field.placeholder : descriptor.label}
          transformer={trim_or_null}
          on_patch={(patch, seen) => on_patch(patch, seen === undefined ? undefined : { [field.key]: seen })}
        />
      );
  }
}

/**
 * The address is stored as one object, so changing one part saves all of them. The parts, their
 * labels and their kinds come from `form.address_fields`; those of type `enum` with a reference
 * list are selects, the others text cells.
 */
function AddressControl(props: ControlProps) {
  const { id, form } = props;
  const t = useTranslate();
  const { lock, save, text_props, on_patch } = useFieldWriter(props);

  // Returns the whole address with one part replaced. Null parts are left out, and an address
  // without parts becomes null: from `{ city: 'Lyon', zip: '69001' }`, clearing `zip` gives `{
  // city: 'Lyon' }`, and clearing `city` after that gives null. The other parts are taken from
  // `form.latest`, so a part saved just before isn't lost.
  function address_with(code: string, value: string | null) {
    const entries = Object.entries({ ...form.latest.adresse_siege, [code]: value }).filter(
      (entry): entry is [string, string] => entry[1] !== null,
    );
    return entries.length > 0 ? Object.fromEntries(entries) : null;
  }

  return (
    <div data-slot="profil-cabinet-adresse" className="grid gap-x-4 gap-y-2 sm:grid-cols-2">
      {form.address_fields.length === 0 && (
        <p className="text-small text-text-secondary">{t('settings.firm_profile_settings.address_format_error')}</p>
      )}
      {form.address_fields.map(({ code, label, type_champ, referentiel }) => (
        <div key={code} className="flex min-w-0 flex-col gap-1">
          <Label.Root htmlFor={`${id}-${code}`} className="font-normal text-text-secondary">
            {label}
          </Label.Root>
          {type_champ === 'enum' && referentiel ? (
            <SearchSelect
              {...lock}
              id={`${id}-${code}`}
              data-slot={`profil-cabinet-adresse-${code}`}
              label={label}
              placeholder={t('settings.firm_profile_settings.not_declared')}
              clearLabel={t('settings.firm_profile_settings.not_declared')}
              options={search_options(form.choices(referentiel))}
              searching={form.reads_choices}
              value={form.latest.adresse_siege?.[code] ?? null}
              onValueChange={(value) => void save(address_with(code, value))}
            />
          ) : (
            <ProjectionPatchField
              {...text_props}
              id={`${id}-${code}`}
              descriptor={{ key: code, label, type: 'text', editable: true }}
              value={form.stored.adresse_siege?.[code] ?? null}
              transformer={(entered) => address_with(code, trim_or_null(entered))}
              on_patch={(patch, seen) => on_patch(patch, { adresse_siege: address_with(code, trim_or_null(seen)) })}
            />
          )}
        </div>
      ))}
    </div>
  );
}
