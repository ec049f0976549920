/*
 * Edits the firm's identifiers as rows of type, number and country, and saves the list when a
 * select changes, a row is removed or a number field loses the focus. The rows are a local copy of
 * `valeur`, and `commit` sends the difference between that copy and the list it started from.
 * Three pieces of state guard the copy: `former_text` while somebody types, `unsaved` while a sent
 * list has no confirmed save, and `start` as the base of the next difference. A stored list that
 * arrives from outside is taken over once nobody is typing and nothing is unsaved.
 */
import { useState } from 'react';
import type { FirmIdentifier } from '#contract/firm/firm-profile.ts';
import { apply_list_edit } from '#renderer/app/clients/list-edits.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { put_back_text } from '#renderer/ui/put-back-text.ts';
import { SearchSelect } from '#renderer/ui/search-select.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { type Choice, search_options } from './profile-choices.tsx';

/**
 * `cle` is a local React key. Two rows may hold the same type and number, and the position shifts
 * on removal, so neither would identify a row.
 */
type IdentifierRow = FirmIdentifier & { cle: string };

const identifier_row = (identifier: FirmIdentifier): IdentifierRow => ({ ...identifier, cle: crypto.randomUUID() });
/**
 * The country is optional. A row with just a type or just a number stays on screen but isn't sent.
 */
const is_complete = ({ type, valeur }: FirmIdentifier) => type !== '' && valeur.trim() !== '';
/**
 * The form in which rows are sent and compared: complete rows, trimmed numbers, null for a missing
 * country and no `cle`.
 */
const savable = (rows: readonly FirmIdentifier[]) =>
  rows.filter(is_complete).map(({ type, valeur, pays }) => ({ type, valeur: valeur.trim(), pays: pays ?? null }));
/**
 * Compares lists by content, in order. `'552 '` and `'552'` give the same text, and so do a
 * missing and a null country, but spaces inside a number count as a difference.
 */
const fingerprint = (rows: readonly FirmIdentifier[]) => JSON.stringify(savable(rows));

type Props = {
  idPrefixe: string;
  valeur: readonly FirmIdentifier[];
  types: readonly Choice[];
  /** Why there are no types. */
  vide?: string;
  pays: readonly Choice[];
  /** The countries are being read. */
  searching?: boolean;
  disabled: boolean;
  title?: string;
  /** Resolves to whether the list was saved. */
  onCommit: (identifiers: FirmIdentifier[]) => Promise<boolean>;
};

export function ProfilCabinetIdentifiants({
  idPrefixe,
  valeur,
  types,
  vide,
  pays,
  searching,
  disabled,
  title,
  onCommit,
}: Props) {
  const t = useTranslate();
  const [rows, set_rows] = useState(() => valeur.map(identifier_row));
  // Rows with changes of their own (being typed, being saved, or refused) are never replaced by a list that arrives.
  /** What stood in the field before somebody began to type there. */
  const [former_text, set_former_text] = useState<string | null>(null);
  // Tested against null, not for truth, because a field that was empty before typing has `''` as
  // its former text.
  const typing = former_text !== null;
  // The fingerprint of the last list that was sent and not confirmed; null when nothing is
  // outstanding. It stays set after a refusal.
  const [unsaved, set_unsaved] = useState<string | null>(null);
  // Without a type, a number isn't saved.
  useUnsavedInput(typing || unsaved !== null || rows.some((row) => !is_complete(row) && row.valeur.trim() !== ''));
  /** The stored list from which the rows started. */
  const [start, set_start] = useState(valeur);
  // State is set during render here, which React allows under a condition that ends. It ends
  // because `start` becomes `valeur`, and the two fingerprints are then equal.
  if (!typing && unsaved === null && fingerprint(valeur) !== fingerprint(start)) {
    set_start(valeur);
    // When the rows already show the arriving list, as after one's own save, they are left alone:
    // new rows would get new keys, and their inputs would lose the focus.
    if (fingerprint(valeur) !== fingerprint(rows)) {
      // Rows that aren't complete exist nowhere but here, so they are put back behind the new
      // list.
      set_rows([...valeur.map(identifier_row), ...rows.filter((row) => !is_complete(row))]);
    }
  }

  // Shows `next` at once, then saves it if it differs from the base. Adding an empty row doesn't
  // come through here, since there is nothing to save yet.
  async function commit(next: IdentifierRow[]) {
    set_rows(next);
    set_former_text(null);
    const sent = fingerprint(next);
    // What was sent without an answer may have been stored all the same.
    const base = fingerprint(valeur) === unsaved ? valeur : start;
    // Also true when a field is left while the same list is still being saved, because `start`
    // already holds that list. `unsaved` then equals `sent` and is kept until the answer comes;
    // any other value is cleared.
    if (sent === fingerprint(base)) {
      // The user has taken a refused change back: nothing is left to save.
      return set_unsaved((current) => (current === sent ? current : null));
    }
    set_unsaved(sent);
    // Kept in a variable because the last line compares `start` with this very array, not with its
    // content.
    const after = savable(next);
    // Set before the answer, so that a second change made meanwhile is measured from this list and
    // not from the older one.
    set_start(after);
    // Sends the edit from `base` to `after`, applied to the newest `valeur`, rather than the rows
    // as they stand. After the answer, `unsaved` and `start` are changed only if no later commit
    // has replaced them; a refusal puts `start` back to `base`.
    if (await onCommit(apply_list_edit(valeur, { before: savable(base), after }))) {
      set_unsaved((current) => (current === sent ? null : current));
    } else set_start((current) => (current === after ? base : current));
  }
  // Finds the row by identity, so it must be an object of the current `rows`, as the ones handed
  // out by the map below are.
  const changed = (row: IdentifierRow, change: Partial<FirmIdentifier>) =>
    rows.map((other) => (other === row ? { ...row, ...change } : other));

  return (
    <div data-slot="profil-cabinet-identifiants" className="flex flex-col gap-2">
      {rows.map((row, index) => {
        const number = index + 1;
        return (
          <div
            key={row.cle}
            data-slot="profil-cabinet-identifiant-ligne"
            className="grid grid-cols-[1fr_1fr_1fr_auto] items-center gap-2 *:min-w-0"
          >
            <Select.Root
              value={row.type}
              disabled={disabled || types.length === 0}
              onValueChange={(type) => void commit(changed(row, { type }))}
            >
              <Select.Trigger
                aria-label={t('settings.firm_profile_settings.identifier_type_number', { number })}
                title={title ?? (types.length === 0 ? vide : undefined)}
              >
                <Select.Value placeholder={t('settings.firm_profile_settings.type')} />
                <Icon.ChevronDown className="size-4 shrink-0 text-text-secondary" />
              </Select.Trigger>
              <Select.Content>
                {types.map(({ code, label }) => (
                  <Select.Item key={code} value={code}>
                    {label}
                  </Select.Item>
                ))}
              </Select.Content>
            </Select.Root>
            <Input
              id={`${idPrefixe}-${number}`}
              aria-label={t('settings.firm_profile_settings.identifier_value_number', { number })}
              placeholder={t('settings.firm_profile_settings.value')}
              value={row.valeur}
              disabled={disabled}
              title={title}
              data-captures-escape={typing ? '' : undefined}
              onChange={(event) => {
                // Keeps the text from before the first keystroke; later keystrokes find it set and
                // leave it.
                set_former_text(former_text ?? row.valeur);
                set_rows(changed(row, { valeur: event.target.value }));
              }}
              onKeyDown={({ key, nativeEvent, currentTarget }) => {
                // During text composition Escape belongs to the input method, and without typing
                // there is nothing to put back.
                if (key !== 'Escape' || nativeEvent.isComposing || !typing) return;
                // Must come before `former_text` is cleared: a change event raised by putting the
                // text back runs `onChange`, which would mark the field as being typed in again.
                put_back_text(currentTarget, former_text);
                set_former_text(null);
              }}
              onBlur={() => void commit(rows)}
            />
            <SearchSelect
              data-slot="profil-cabinet-identifiant-pays"
              label={t('settings.firm_profile_settings.identifier_country_number', { number })}
              placeholder={t('settings.firm_profile_settings.country')}
              clearLabel={t('settings.firm_profile_settings.no_country')}
              options={search_options(pays)}
              searching={searching}
              value={row.pays ?? null}
              disabled={disabled}
              title={title}
              onValueChange={(code) => void commit(changed(row, { pays: code }))}
            />
            <Button
              variant="icon"
              aria-label={t('settings.firm_profile_settings.remove_identifier_number', { number })}
              tooltip={title ?? t('settings.firm_profile_settings.remove')}
              disabled={disabled}
              onClick={() => void commit(rows.filter((other) => other !== row))}
            >
              <Icon.Trash />
            </Button>
          </div>
        );
      })}
      <Button
        data-slot="profil-cabinet-identifiant-ajouter"
        variant="tertiary"
        size="sm"
        className="self-start"
        disabled={disabled}
        title={title}
        onClick={() => set_rows([...rows, identifier_row({ type: '', valeur: '', pays: null })])}
      >
        <Icon.Plus />
        {t('settings.firm_profile_settings.add_identifier')}
      </Button>
    </div>
  );
}
