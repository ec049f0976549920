/*
 * Renders a popover whose text field searches the firm's own records and lists public registry
 * proposals and a creation row below them. The trimmed text drives a debounced internal search,
 * and its outcome for exactly that term enables the other two. Whatever can be picked becomes one
 * entry in a flat list of actions, which clicks, arrow keys, Enter and the active-descendant
 * attribute address by index. The sections must therefore render their rows in the order in which
 * that list is built. Two local hooks load suggestions for a field that is still nearly empty and
 * run the creation.
 */
import { type KeyboardEvent, type ReactElement, useEffect, useId, useRef, useState } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type {
  EntityPickerItem,
  EntityPickerResults,
  EntityPickerSource,
} from '#renderer/core/views/model/entity-source.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { useHeldPress } from '#renderer/ui/use-held-press.ts';
import { EntityChip } from './entity-chip.tsx';
import {
  ENTITY_SEARCH_LIMIT,
  ENTITY_SEARCH_MIN_CHARS,
  nature_allows_open_data,
  type Outcome,
  outcome_of,
  useDebouncedSearch,
} from './entity-search.ts';
import { OpenDataSection, shown_proposals, useOpenDataSearch } from './open-data-proposals.tsx';
import { EntityPickerOption, PickerNote, PickerRow, type PickerRowBinding, PickerSection } from './picker-rows.tsx';

export type EntityPickerProps = {
  /** Keep it stable: a new object restarts the search. */
  source: EntityPickerSource;
  /** Rendered by the picker, which opens under it. It must accept a ref. */
  anchor: ReactElement;
  /**
   * Inserted into the accessible names of the panel, the field and the list.
   */
  label: string;
  /** Only decides whether public registries may be queried. */
  nature?: string | null;
  /**
   * Public proposals also need a source with `rechercherOpenData`; with either one missing,
   * neither the section nor the note about a forbidden nature appears.
   */
  openDataActif?: boolean;
  selection?: readonly EntityPickerItem[];
  onSelect: (item: EntityPickerItem) => void;
  onRemove?: (item: EntityPickerItem) => void;
  onClose: () => void;
};

/**
 * Chooses or creates an entity; open as long as it is mounted. Registries and creation are offered only after the
 * firm's own records were searched for the same term, so that nobody creates a duplicate without having seen it.
 */
export function EntityPicker(props: EntityPickerProps) {
  const { source, anchor, label, nature = null, openDataActif = false, selection = [], onSelect, onRemove } = props;
  const t = useTranslate();
  const resolve = useResolveMessage();
  const id = useId();
  const panel = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  // The term at the time of the last choice. Text that has already led to a choice no longer
  // counts as unsaved input when a press outside is held.
  const chosen_with = useRef('');
  const [text, set_text] = useState('');
  /** The last text of which a press outside has said that it isn't added. */
  const [told_text, set_told_text] = useState('');
  // May point past the end once the list shrinks, so read `active` instead, which corrects it.
  const [stored_index, set_stored_index] = useState(0);

  // Searching, creating and comparing all use the trimmed text: "  ab " becomes "ab", which has
  // the two characters a search needs.
  const term = text.trim();
  const searchable = term.length >= ENTITY_SEARCH_MIN_CHARS;
  // A creation ends by calling the `select` of the render in which it started, so `chosen_with`
  // receives the term that was created even if the field has changed meanwhile.
  const creation = useCreation(source, select);
  // What could not be created may exist: a colleague has made it, or an earlier attempt whose answer was lost.
  const search = useDebouncedSearch(
    source,
    term,
    (from, words, signal) => from.rechercherInternes(words, signal),
    creation.failures,
  );
  const suggestions = useSuggestions(source);
  const open_data = useOpenDataSearch(source, term);

  const error_text = (error: unknown, fallback: TextKey) =>
    error instanceof Error ? resolve(error_user_message(error)) : t(fallback);
  // Suggestions stand in until the term is long enough. Undefined means that no outcome is there
  // yet, or that the source makes no suggestions.
  const firm = searchable ? search : suggestions;
  const results = firm?.ok ? firm.value : undefined;
  // Cut to 12 entries here, while `results` keeps the full array so that the note about too many
  // matches can still compare its length.
  const entries = results?.items.slice(0, ENTITY_SEARCH_LIMIT) ?? [];
  const firm_error =
    firm?.ok === false
      ? error_text(
          firm.error,
          searchable ? 'core.entity_picker.search_failed' : 'core.entity_picker.source_unavailable',
        )
      : null;
  const creation_error = creation.failure && error_text(creation.failure.error, 'core.entity_picker.creation_failed');

  // A failed search counts as answered too, so creation stays possible when the firm's records
  // can't be reached. It is false for a short term and until the outcome for the current term
  // arrives.
  const answered = search !== undefined;
  const open_data_wanted = openDataActif && source.rechercherOpenData !== undefined;
  // Kept apart from `open_data_wanted` because the difference between the two decides whether the
  // note about a forbidden nature is shown.
  const open_data_shown = open_data_wanted && nature_allows_open_data(nature);
  const can_search_open_data = answered && !open_data.running;
  const can_create = answered && source.creer !== undefined && !creation.running;

  function select(item: EntityPickerItem) {
    // Recorded before the parent is told. Neither the text nor the panel is changed here; that is
    // left to what `onSelect` does.
    chosen_with.current = term;
    onSelect(item);
  }

  // The press may be on the button that sends a form, which would go without what was typed.
  useHeldPress(panel, term !== '' && !creation.running, () => {
    if (term === chosen_with.current) return false;
    // The message is tied to this text: it disappears as soon as the term differs and shows again
    // if the same term is typed once more.
    set_told_text(term);
    input.current?.focus();
    return true;
  });

  // What each option does, in the order of the list.
  const selecting = (item: EntityPickerItem) => () => select(item);
  // With three records, no registry answer yet and a searchable term, indices 0 to 2 select
  // records, 3 asks the registries and 4 creates. If two proposals then arrive, they take 3 and 4,
  // and creation moves to 5.
  const actions = entries.map(selecting);
  // Must use the same `shown_proposals` as the section, or the indices of the rows and the actions
  // would drift apart. An answer without proposals adds no entry, since the search row is gone by
  // then.
  if (open_data_shown && open_data.answer) actions.push(...shown_proposals(open_data.answer).map(selecting));
  else if (open_data_shown) actions.push(() => void (can_search_open_data && open_data.search()));
  // A disabled row keeps its place in the list, and its action then does nothing. Creation has to
  // stay last, because its row is bound to `count - 1`.
  if (searchable) actions.push(() => void (can_create && creation.create(term)));

  const count = actions.length;
  // If index 5 was stored and only two options remain, the first one becomes active.
  const active = stored_index < count ? stored_index : 0;
  // Gives a row the id that the field's `aria-activedescendant` refers to, and the action of the
  // same index.
  const bind = (index: number): PickerRowBinding => ({
    id: `${id}-option-${index}`,
    actif: index === active,
    onClick: () => actions[index]?.(),
    onPointerMove: () => set_stored_index(index),
  });

  function handle_key(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to its own candidate list.
    if (event.nativeEvent.isComposing) return;
    // Backspace removes this item only if the raw text is empty, not just the trimmed term, so
    // that typed spaces can still be deleted.
    const last_selected = selection.at(-1);
    // Both arrows wrap around: with five options, down from 4 gives (4 + 1) % 5 = 0, and up from 0
    // gives (0 - 1 + 5) % 5 = 4. An empty list stores 0, as a remainder by zero would be NaN.
    if (event.key === 'ArrowDown') set_stored_index(count && (active + 1) % count);
    else if (event.key === 'ArrowUp') set_stored_index(count && (active - 1 + count) % count);
    else if (event.key === 'Enter') actions[active]?.();
    else if (event.key === 'Backspace' && text === '' && last_selected && onRemove) onRemove(last_selected);
    else return;
    // Reached only for keys handled above. Enter thus doesn't submit a surrounding form, and React
    // ancestors such as a grid cell don't act on the same key; other keys, Escape among them, pass
    // through.
    event.preventDefault();
    event.stopPropagation();
  }

  function firm_note() {
    const too_short = t('core.entity_picker.min_chars', { count: ENTITY_SEARCH_MIN_CHARS });
    // Has to come first: a source without suggestions leaves `firm` undefined for a short term,
    // which the next check would report as a search in progress.
    if (!searchable && !source.proposerSansSaisie) return too_short;
    if (!firm) return t('core.entity_picker.searching');
    if (firm.ok) return searchable ? t('core.entity_picker.no_match') : too_short;
    return (
      <>
        <span className="text-(--badge-text-error)">{t('core.entity_picker.search_failed')}</span> {firm_error}
      </>
    );
  }

  const create_text = answered
    ? t('core.entity_picker.create_named', { term })
    : t('core.entity_picker.checking_existing');
  // Spread onto the list only when there are options; without them the field drops its
  // `aria-controls` as well.
  const listbox = { role: 'listbox', 'aria-label': t('core.entity_picker.proposals_label', { label }) };

  return (
    <Popover.Root open onOpenChange={props.onClose}>
      <Popover.Anchor asChild>{anchor}</Popover.Anchor>
      <Popover.Content
        ref={panel}
        data-slot="entity-picker"
        aria-label={t('core.entity_picker.choose', { label })}
        align="start"
        sideOffset={2}
        // Proposals come later than the panel, which opens upwards where they would have no room below.
        className="flex min-h-[min(14rem,40vh)] w-(--cell-expand-width) max-w-[90vw] flex-col gap-2 p-2"
        onClick={(event) => event.stopPropagation()}
        onOpenAutoFocus={(event) => {
          // Replaces the popover's own choice of initial focus, since the chips' remove buttons
          // come before the field.
          event.preventDefault();
          input.current?.focus();
        }}
      >
        {selection.length > 0 && (
          <div data-slot="entity-picker-selection" className="flex flex-wrap gap-1">
            {selection.map((item) => (
              <EntityChip
                key={item.id}
                size="compact"
                nature={item.nature}
                designation={item.designation}
                statut={item.statut}
                onRemove={
                  onRemove &&
                  (() => {
                    // Focus moves first, because the chip may disappear with its item and take the
                    // focused button along.
                    input.current?.focus();
                    onRemove(item);
                  })
                }
              />
            ))}
          </div>
        )}
        <Input
          ref={input}
          data-slot="entity-picker-input"
          role="combobox"
          aria-label={t('core.entity_picker.search_label', { label })}
          aria-autocomplete="list"
          aria-expanded={count > 0}
          aria-controls={count > 0 ? `${id}-list` : undefined}
          aria-activedescendant={count > 0 ? bind(active).id : undefined}
          autoComplete="off"
          placeholder={t('core.entity_picker.search_placeholder')}
          value={text}
          onChange={(event) => set_text(event.target.value)}
          onKeyDown={handle_key}
          className="min-h-[calc(var(--row-h)+4px)] px-2 py-1 text-small -outline-offset-1"
        />
        {term !== '' && term === told_text && (
          <PickerNote role="alert" className="text-(--badge-text-error)">
            {t('core.chip_picker_editor.text_not_added', { term })}
          </PickerNote>
        )}
        <p role="alert" data-slot="entity-picker-alerte" className="sr-only">
          {firm_error === null ? creation_error : t('core.entity_picker.search_impossible', { reason: firm_error })}
        </p>
        <div id={`${id}-list`} {...(count > 0 && listbox)} tabIndex={-1} className="max-h-[18rem] overflow-y-auto">
          <PickerSection slot="entity-picker-section-internes" title={t('core.entity_picker.internal_records')}>
            {entries.length === 0 && <PickerNote>{firm_note()}</PickerNote>}
            {entries.map((item, index) => (
              <EntityPickerOption key={item.id} item={item} avecStatut {...bind(index)} />
            ))}
            {results && (results.tronque || results.items.length > ENTITY_SEARCH_LIMIT) && (
              <PickerNote data-slot="entity-picker-tronque">{t('core.entity_picker.too_many')}</PickerNote>
            )}
            {results && results.degradations.length > 0 && (
              <PickerNote data-slot="entity-picker-degradation">
                {t('core.entity_picker.partial_search', { details: results.degradations.map(resolve).join(', ') })}
              </PickerNote>
            )}
          </PickerSection>
          {open_data_shown && (
            <OpenDataSection
              answer={open_data.answer}
              running={open_data.running}
              waiting={searchable && !answered}
              canSearch={can_search_open_data}
              bind={(position) => bind(entries.length + position)}
            />
          )}
          {open_data_wanted && !open_data_shown && (
            <PickerNote data-slot="entity-picker-opendata-interdit">
              {t('core.entity_picker.public_forbidden_natural_person')}
            </PickerNote>
          )}
          {searchable && (
            <PickerSection slot="entity-picker-section-creer" title={t('core.entity_picker.create')}>
              <PickerRow {...bind(count - 1)} slot="entity-picker-creer" disabled={!can_create}>
                <Icon.Plus className="size-4" />
                <span className="truncate">{creation.running ? t('core.entity_picker.creating') : create_text}</span>
              </PickerRow>
              {!source.creer && (
                <PickerNote data-slot="entity-picker-creer-motif">
                  {source.creationIndisponibleMotif ?? t('core.entity_picker.creation_unavailable')}
                </PickerNote>
              )}
              {creation_error && (
                <PickerNote data-slot="entity-picker-creer-erreur" className="text-(--badge-text-error)">
                  {creation_error}
                </PickerNote>
              )}
            </PickerSection>
          )}
        </div>
      </Popover.Content>
    </Popover.Root>
  );
}

/**
 * Loads what the source proposes without any input, once per source object. Stays undefined if the
 * source has no such method.
 */
function useSuggestions(source: EntityPickerSource): Outcome<EntityPickerResults> | undefined {
  const [last, set_last] = useState<{ source: EntityPickerSource; outcome: Outcome<EntityPickerResults> }>();
  useEffect(() => {
    const suggest = source.proposerSansSaisie?.bind(source);
    if (!suggest) return;
    const controller = new AbortController();
    // An effect that is undone at once, as in React's strict mode, is aborted before the microtask
    // runs, so no request is sent for it.
    queueMicrotask(async () => {
      if (controller.signal.aborted) return;
      const outcome = await outcome_of(() => suggest(controller.signal));
      if (!controller.signal.aborted) set_last({ source, outcome });
    });
    return () => controller.abort();
  }, [source]);
  // Right after a change of source the state still holds the former outcome, which must not be
  // shown for the new one.
  return last?.source === source ? last.outcome : undefined;
}

/**
 * Runs a creation and keeps its state. Changing the text doesn't abort one that has begun.
 */
function useCreation(source: EntityPickerSource, on_created: (item: EntityPickerItem) => void) {
  const [running, set_running] = useState(false);
  // The error is wrapped so that even a rejection with undefined counts as a failure.
  const [failure, set_failure] = useState<{ error: unknown } | null>(null);
  // A counter rather than a flag: each further failure changes the value, which makes the internal
  // search run again.
  const [failures, set_failures] = useState(0);

  async function create(term: string) {
    const create_entity = source.creer?.bind(source);
    if (!create_entity) return;
    set_running(true);
    set_failure(null);
    const outcome = await outcome_of(() => create_entity(term));
    set_running(false);
    if (outcome.ok) return on_created(outcome.value);
    set_failure(outcome);
    set_failures((count) => count + 1);
  }

  return { running, failure, failures, create };
}
