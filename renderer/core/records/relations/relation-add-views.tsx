/*
 * Draws the steps of the panel as popovers on the anchor: the list of tables, the choice of a
 * relation type, and a failure that ends the search. They share one popover shell, and both lists
 * of choices share one list box. The progress of the addition is not held here: choices and
 * requests to close go out through callbacks, and the parent answers by rendering another view.
 * Local state covers just the active option and whether the warning about an unfinished addition
 * has been shown.
 */
import { type KeyboardEvent, type ReactElement, type ReactNode, type RefObject, useId, useRef, useState } from 'react';
import { user_message_of } from '#renderer/app/errors/capability-error.ts';
import { EntityChip } from '#renderer/core/entities/entity-chip.tsx';
import { PickerRow } from '#renderer/core/entities/picker-rows.tsx';
import { EXPANDED_CELL_WIDTH, KEEP_EVENTS_INSIDE } from '#renderer/core/views/cells/cell-popover.tsx';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { useHeldPress } from '#renderer/ui/use-held-press.ts';
import {
  candidate_designation,
  type RelationAddCandidate,
  type RelationAddMessage,
  type RelationAddOption,
  type RelationAddTable,
} from './relation-add-state.ts';

type ViewProps = { anchor: ReactElement; libelleLigne: string };

export type RelationAddPopoverProps = {
  anchor: ReactElement;
  ariaLabel: string;
  /**
   * Called when the popover asks to close. Without it the request has no effect.
   */
  onFermer?: () => void;
  /** Takes the focus when the popover opens. */
  focusRef?: RefObject<HTMLElement | null>;
  /** What the person has begun to add. The first press outside only says that it isn't, since it may send a form. */
  unfinished?: string | null;
  children: ReactNode;
};

/** Open as long as it is mounted. */
export function RelationAddPopover(props: RelationAddPopoverProps) {
  const { anchor, ariaLabel, onFermer, focusRef, unfinished = null, children } = props;
  const t = useTranslate();
  const panel = useRef<HTMLDivElement>(null);
  // Stays true once set, so the warning also depends on `unfinished`: it disappears as soon as
  // nothing is pending, for instance when the write begins.
  const [told, set_told] = useState(false);
  // Active only while something is unfinished. The callback records that the warning must show.
  useHeldPress(panel, unfinished !== null, () => {
    set_told(true);
    return true;
  });
  // `open` is constant, so Escape or a press outside does not close the popover by itself: it
  // calls `onFermer`, and the popover goes when the parent stops rendering it.
  return (
    <Popover.Root open onOpenChange={() => onFermer?.()}>
      <Popover.Anchor asChild>{anchor}</Popover.Anchor>
      <Popover.Content
        ref={panel}
        data-slot="relation-ajout-panneau"
        aria-label={ariaLabel}
        align="start"
        sideOffset={2}
        className={`flex flex-col gap-2 p-2 text-small ${EXPANDED_CELL_WIDTH}`}
        {...KEEP_EVENTS_INSIDE}
        onOpenAutoFocus={(event) => {
          // Without a target, as when the list is not drawn, the popover places the focus in its
          // usual way.
          if (!focusRef?.current) return;
          // Needed before the focus call, or the popover's own choice of focus would replace it.
          event.preventDefault();
          focusRef.current.focus();
        }}
      >
        {children}
        {told && unfinished !== null && (
          <InlineAlert tone="error" slot="relation-ajout-inacheve" className="px-3 py-2">
            {t('core.chip_picker_editor.text_not_added', { term: unfinished })}
          </InlineAlert>
        )}
      </Popover.Content>
    </Popover.Root>
  );
}

export type RelationAddTableListProps = ViewProps & {
  tables: readonly RelationAddTable[];
  onChoisir: (table_id: string) => void;
  onFermer: () => void;
};

export function RelationAddTableList({
  anchor,
  libelleLigne: label,
  tables,
  onChoisir,
  onFermer,
}: RelationAddTableListProps) {
  const t = useTranslate();
  // Shared by the popover, which focuses it at opening, and the list, which then receives the
  // arrow keys.
  const list = useRef<HTMLDivElement>(null);
  const name = t('core.relation_add.choose_table', { label });
  return (
    <RelationAddPopover anchor={anchor} ariaLabel={name} onFermer={onFermer} focusRef={list}>
      <Title>{t('core.relation_add.choose_table_title', { label })}</Title>
      <ChoiceList
        ref={list}
        slot="relation-ajout-tables"
        optionSlot="relation-ajout-option-table"
        label={t('core.relation_add.tables', { label })}
        choices={tables.map(({ id, label: text }) => ({ key: id, text, choose: () => onChoisir(id) }))}
      />
    </RelationAddPopover>
  );
}

export type RelationAddTypeStepProps = ViewProps & {
  candidat?: RelationAddCandidate | null;
  selection?: readonly RelationAddCandidate[];
  /**
   * When empty, no list is drawn and the view serves to show the message.
   */
  options: readonly RelationAddOption[];
  message?: RelationAddMessage | null;
  /**
   * True while the write runs: the choices are disabled and the progress text shows.
   */
  enregistrement?: boolean;
  onChoisir?: (option: RelationAddOption) => void;
  onRetourEntite?: () => void;
  /**
   * For the view that only shows a message. It is called by the button and also by a request to
   * close, where it goes before `onRetourEntite`.
   */
  onAcquitter?: () => void;
};

/** The choice of the relation type; without options it shows a message of the search step. */
export function RelationAddTypeStep(props: RelationAddTypeStepProps) {
  const { anchor, libelleLigne: label, candidat, selection = [], options, message, enregistrement = false } = props;
  const { onChoisir, onRetourEntite, onAcquitter } = props;
  const t = useTranslate();
  const resolve = useResolveMessage();
  const list = useRef<HTMLDivElement>(null);
  const title = t('core.relation_add.relation_type', { label });
  // Shows the candidate being linked, or else the relations already selected. Just the candidate's
  // chip can be removed, which means going back to the search.
  const chips = candidat ? [candidat] : selection;

  // The candidate counts as unfinished until its write begins, since picking it has not yet added
  // a relation. The key of an option joins code and direction, because one type may be offered
  // both ways, as `x|sortant` and `x|entrant`.
  return (
    <RelationAddPopover
      anchor={anchor}
      ariaLabel={title}
      onFermer={onAcquitter ?? onRetourEntite}
      focusRef={list}
      unfinished={candidat && !enregistrement ? candidate_designation(candidat) : null}
    >
      <Title>{title}</Title>
      {chips.length > 0 && (
        <div data-slot="relation-ajout-selection" className="flex flex-wrap items-center gap-1 px-2">
          {chips.map((chip) => (
            <EntityChip
              key={chip.id}
              size="compact"
              nature={chip.nature_code}
              designation={candidate_designation(chip)}
              statut={chip.statut}
              onRemove={candidat ? onRetourEntite : undefined}
            />
          ))}
          {candidat?.detail && <span className="text-meta text-text-secondary">{candidat.detail}</span>}
        </div>
      )}
      <p className="px-2 text-text-secondary">{t('core.relation_add.which_relation')}</p>
      {options.length > 0 && (
        <ChoiceList
          ref={list}
          slot="relation-ajout-types"
          optionSlot="relation-ajout-option-type"
          label={t('core.relation_add.relation_types', { label })}
          disabled={enregistrement}
          choices={options.map((option) => ({
            key: `${option.type_code}|${option.sens}`,
            text: option.libelle,
            choose: () => onChoisir?.(option),
          }))}
        />
      )}
      {message && (
        <InlineAlert tone="error" slot="relation-ajout-alerte" className="px-3 py-2">
          {resolve(user_message_of(message))}
        </InlineAlert>
      )}
      {/* Present while empty, so that screen readers hear the write begin. */}
      <InlineAlert
        tone="info"
        density="inline"
        icon={false}
        slot="relation-ajout-enregistrement"
        className={enregistrement ? 'px-2 text-text-secondary' : 'sr-only'}
      >
        {enregistrement && t('core.relation_add.registering')}
      </InlineAlert>
      {options.length === 0 && onAcquitter && (
        <Button size="sm" data-slot="relation-ajout-retour-recherche" className="self-end" onClick={onAcquitter}>
          {t('core.relation_add.back_to_search')}
        </Button>
      )}
    </RelationAddPopover>
  );
}

export type RelationAddFailureProps = ViewProps & { bandeau: RelationAddMessage; onFermer: () => void };

/**
 * Gives the popover no focus target, so its default applies. The button and a request to close do
 * the same thing.
 */
export function RelationAddFailure({ anchor, libelleLigne: label, bandeau, onFermer }: RelationAddFailureProps) {
  const t = useTranslate();
  const resolve = useResolveMessage();
  const title = t('core.relation_add.add_failed', { label });
  return (
    <RelationAddPopover anchor={anchor} ariaLabel={title} onFermer={onFermer}>
      <Title>{title}</Title>
      <InlineAlert
        tone="error"
        density="inline"
        icon={false}
        slot="relation-ajout-bandeau"
        className="px-2 text-(--badge-text-error)"
      >
        {resolve(user_message_of(bandeau))}
      </InlineAlert>
      <Button size="sm" className="self-end" onClick={onFermer}>
        {t('core.common.close')}
      </Button>
    </RelationAddPopover>
  );
}

function Title({ children }: { children: string }) {
  return (
    <p data-slot="relation-ajout-titre" className="px-2 pt-1 font-semibold wrap-anywhere">
      {children}
    </p>
  );
}

type ChoiceListProps = {
  ref: RefObject<HTMLDivElement | null>;
  slot: string;
  optionSlot: string;
  label: string;
  /**
   * `key` must be unique in the list, as React uses it to tell the rows apart.
   */
  choices: readonly { key: string; text: string; choose: () => void }[];
  disabled?: boolean;
};

/** A list box that keeps the focus and points at its active option. */
function ChoiceList({ ref, slot, optionSlot, label, choices, disabled = false }: ChoiceListProps) {
  // Prefixes the ids of the options, so that two lists on one page do not share ids and
  // `aria-activedescendant` points into its own list.
  const id = useId();
  const [stored_index, set_index] = useState(0);
  const count = choices.length;
  // The remainder makes the index wrap and keeps it in range if the list gets shorter. With three
  // choices, ArrowDown on the last one stores 3, which gives 0. The list needs at least one
  // choice, as a remainder by zero is NaN.
  const active = stored_index % count;
  const option_id = (index: number) => `${id}-${index}`;
  // The one guard for both click and Enter: while disabled, neither chooses, though the arrows
  // still move the active option.
  const choose = (index: number) => disabled || choices[index]?.choose();

  function handle_key(event: KeyboardEvent) {
    // Adding `count` keeps the stored index from going negative: with three choices, ArrowUp on
    // the first stores 2, the last.
    if (event.key === 'ArrowDown') set_index(active + 1);
    else if (event.key === 'ArrowUp') set_index(active - 1 + count);
    else if (event.key === 'Enter') choose(active);
    else return;
    // Reached for the three handled keys only. It stops the arrows from scrolling the list; other
    // keys keep their usual effect.
    event.preventDefault();
  }

  return (
    <div
      ref={ref}
      role="listbox"
      tabIndex={-1}
      data-slot={slot}
      aria-label={label}
      aria-activedescendant={option_id(active)}
      className="max-h-[min(28rem,60vh)] overflow-y-auto outline-none"
      onKeyDown={handle_key}
      onFocus={({ target }) => {
        // Focus events bubble in React, so the target may be an option, which then becomes active.
        // When the list itself takes the focus no id matches, and the active option stays.
        const focused = choices.findIndex((_, index) => option_id(index) === target.id);
        if (focused >= 0) set_index(focused);
      }}
    >
      {choices.map(({ key, text }, index) => (
        <PickerRow
          key={key}
          id={option_id(index)}
          slot={optionSlot}
          actif={index === active}
          disabled={disabled}
          onClick={() => choose(index)}
          onPointerMove={() => set_index(index)}
        >
          <span className="truncate">{text}</span>
        </PickerRow>
      ))}
    </div>
  );
}
