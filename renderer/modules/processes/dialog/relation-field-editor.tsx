/*
 * Edits the list of links of a row that is still being created, either as a chip field or as the
 * relations block of a record sheet. The editor first loads the link types that apply to the row's
 * nature; until they are there, or if they can't be used, the field is drawn but locked with a
 * reason. Both modes receive the same types, reason and add-panel inputs, and both hand a complete
 * new list to `onCommit`. Since the panel and record creation can answer after a later render,
 * they read the current props through a ref, and a counter discards creations that came too late.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { RELATIONS_PER_DOCUMENT_MAX } from '#contract/documents/ingest.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_applicabilite, relations_cibles } from '#renderer/app/clients/relations.ts';
import type { RelationValue } from '#renderer/core/processes/types.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { RelationAddPanel } from '#renderer/core/records/relations/relation-add-panel.tsx';
import type { RelationAddInputs } from '#renderer/core/records/relations/relation-add-state.ts';
import { optimistic_relation_cells } from '#renderer/core/records/relations/relation-cells.ts';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import { LignesDeFamille } from '#renderer/core/records/sheet/family-rows.tsx';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor, OptionSearch } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { relation_value_key } from '#renderer/manifest/runtime/relation-options.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { chosen_candidate, picker_tables, relation_add_inputs } from './relation-picker.ts';
import {
  type ApplicableType,
  is_same_type,
  is_valid_relation_list,
  type RelationFieldDeclaration,
  relation_chip_option,
  search_relation_targets,
} from './relation-targets.ts';

export type RelationFieldEditorProps = {
  id?: string;
  place?: 'form' | 'table';
  /** Draws the relations block of a record sheet instead of a chip field. */
  family?: boolean;
  descriptor: FieldDescriptor;
  declaration: RelationFieldDeclaration;
  value: readonly RelationValue[];
  disabled?: boolean;
  onCommit?: (values: RelationValue[]) => unknown;
};

type ModeProps = RelationFieldEditorProps & {
  types: readonly ApplicableType[];
  /** Why the list cannot be edited although the field is enabled. */
  reason?: string;
  add_inputs?: RelationAddInputs;
};

/**
 * One shared array, so the types keep the same identity from render to render while nothing is
 * loaded.
 */
const NO_TYPES: readonly ApplicableType[] = [];

/** Edits the links of a row that does not exist yet. They are written with the row, never by this editor. */
export function RelationFieldEditor(props: RelationFieldEditorProps) {
  const generated_id = useId();
  const company_id = useCompanyId();
  const { id = generated_id, place = 'form', descriptor, declaration } = props;
  const { nature_source, services, picker, presentation = {} } = declaration;
  // The descriptor can lock the field on its own, but only with an explicit false; an undefined
  // `editable` leaves it open.
  const disabled = props.disabled || descriptor.editable === false;
  const read = useQuery({
    queryKey: useQueryKeys().relationsApplicables(nature_source),
    staleTime: QUERY_FRESHNESS.referentiel,
    queryFn: async ({ signal }) =>
      value_or_throw(await (services?.charger_types ?? relations_applicabilite)(nature_source, signal)),
  });
  const types = read.data?.types ?? NO_TYPES;
  // The reason does double duty: it is the text shown under the field and, when present, what
  // stops editing in both modes.
  const reason = reason_not_to_edit(declaration, read.status, types);

  const latest = useRef(props);
  // Runs after each render, before the browser paints, so that a callback made in an earlier
  // render finds the newest list and `onCommit` instead of those it closed over.
  useLayoutEffect(() => {
    latest.current = props;
  });
  // Disabling the field changes the scope just as a change of firm or nature does, so a creation
  // that is still under way then gives nothing back.
  const { is_creating, track_creation } = useCreationTracking(`${company_id} ${nature_source} ${disabled}`);
  // No inputs means no add panel, so a disabled or locked field can't be changed that way.
  const add_inputs =
    picker && !disabled && !reason
      ? relation_add_inputs({
          title: descriptor.label,
          declaration,
          picker,
          types,
          values: props.value,
          // A function and not the list itself: two additions from one open panel must each build
          // on the result of the one before.
          latest_values: () => latest.current.value,
          commit: (values) => latest.current.onCommit?.(values),
          track_creation,
        })
      : undefined;

  const Mode = props.family ? RelationFamily : RelationChips;
  // Keyed by firm, so that no target found in one firm can be committed in another.
  const field = <Mode key={company_id} {...props} {...{ id, place, disabled, types, reason, add_inputs }} />;
  // In a table cell there is no room for notices; the reason still reaches the cell through the
  // field's descriptor.
  if (place === 'table') return field;

  const notice_slot = read.isError ? presentation.unavailable_slot : presentation.empty_slot;
  return (
    <div className="flex flex-col gap-2">
      {field}
      <div className={`flex flex-col gap-2 empty:hidden ${props.family ? 'px-(--transposed-gutter)' : ''}`}>
        {!disabled && read.isPending && (
          <PendingState label={declaration.loading} slot={presentation.loading_slot ?? `${id}-loading`}>
            <Skeleton className="h-(--row-h)" />
            <Skeleton className="h-(--row-h)" />
          </PendingState>
        )}
        {!disabled && !read.isPending && reason && (
          <InlineAlert tone={read.isError ? 'error' : 'info'} slot={notice_slot ?? `${id}-status`}>
            {reason}
          </InlineAlert>
        )}
        {presentation.pending_label && (
          <PendingState label={presentation.pending_label} slot={presentation.pending_slot} />
        )}
        {is_creating && presentation.creating_label && <PendingState labelled label={presentation.creating_label} />}
      </div>
    </div>
  );
}

function reason_not_to_edit(
  { picker, loading, unavailable, empty }: RelationFieldDeclaration,
  status: 'error' | 'pending' | 'success',
  types: readonly ApplicableType[],
): string | undefined {
  // The order matters: types are empty while loading and after an error too, so the test for an
  // empty list must come last of the three.
  if (status === 'error') return unavailable;
  if (status === 'pending') return loading;
  if (types.length === 0) return empty;
  // A picker that names 3 tables of which only 2 can be resolved locks the whole field, instead of
  // quietly offering fewer tables.
  return picker && picker_tables(picker).length < picker.tables.length ? unavailable : undefined;
}

/** The result of a creation is dropped when `scope` has changed or the editor has gone meanwhile. */
function useCreationTracking(scope: string) {
  const [is_creating, set_creating] = useState(false);
  const generation = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of scope must advance the counter.
  useEffect(
    () => () => {
      // This cleanup runs when the scope changes and when the editor unmounts, so both cases
      // outdate the numbers noted before.
      generation.current++;
    },
    [scope],
  );
  async function track_creation(creation: Promise<unknown>) {
    const noted = generation.current;
    set_creating(true);
    // The flag is lowered on success and on failure; a rejection still goes on to the caller.
    const result = await creation.finally(() => set_creating(false));
    // Noted at 3 and now at 4 means the scope changed during the wait: the record may exist, but
    // the caller gets undefined and adds no link.
    return noted === generation.current ? result : undefined;
  }
  return { is_creating, track_creation };
}

function RelationChips(props: ModeProps) {
  const { descriptor, declaration, value, types, reason, add_inputs, place, disabled } = props;
  const { services, presentation, max_items = RELATIONS_PER_DOCUMENT_MAX } = declaration;
  // Chips commit bare keys, so the full links found by searching are remembered here. The map
  // grows over all searches of this mount, as a key may come from an earlier term; filling it
  // needs no render.
  const [found] = useState(() => new Map<string, RelationValue>());
  const editable = !disabled && !reason;
  // A held link whose type is no longer among the applicable ones still gets a chip, only without
  // a type label.
  const options = value.map((link) =>
    relation_chip_option(link, types.find((type) => is_same_type(type, link))?.label_forward),
  );

  const search: OptionSearch = {
    async rechercher(term, signal) {
      const answer = await search_relation_targets(types, term, signal, services?.chercher_cibles ?? relations_cibles);
      // Results of a search that was aborted meanwhile aren't remembered.
      if (!signal.aborted) for (const [key, link] of answer.trouvees) found.set(key, link);
      // A link added through the panel has another key: offering it again would make the whole commit a repeat.
      const held = value
        .filter(({ sens }) => sens === 'sortant')
        .map((link) => relation_value_key({ ...link, sens: null }));
      const offered = answer.options.filter((option) => !held.includes(option.value));
      return { options: offered, tronque: answer.tronque, note: answer.note ?? undefined };
    },
  };

  function commit(keys: unknown) {
    if (!editable || !is_list(keys)) return false;
    // Links already held are tried first and keep their own data; then those found by searching.
    // An unknown key adds nothing, which shortens the list.
    const links = keys.flatMap(
      (key) => value.find((link) => relation_value_key(link) === key) ?? found.get(String(key)) ?? [],
    );
    // The shortened list is what gives an unknown key away: 3 keys with 2 links fail the length
    // test, and the whole change is refused instead of losing one link unseen.
    return links.length === keys.length && is_valid_relation_list(links, max_items) && props.onCommit?.(links);
  }

  // In a table, a field that declares its own table search does without the panel.
  const offers_panel = add_inputs && !(place === 'table' && presentation?.table_search);
  return (
    <FieldCell
      id={props.id}
      place={place}
      disabled={disabled}
      value={value.map(relation_value_key)}
      descriptor={{
        ...descriptor,
        type: 'text_array',
        editable,
        lockedReason: reason ?? descriptor.lockedReason,
        maxSelected: Math.min(max_items, RELATIONS_PER_DOCUMENT_MAX),
        enumValues: options,
        dynamicOptions: options,
        rechercheOptions: search,
        ajoutRelation: offers_panel
          ? { monter: (anchor, close) => <RelationAddPanel {...add_inputs} anchor={anchor} onClose={close} /> }
          : undefined,
      }}
      onCommit={commit}
    />
  );
}

function RelationFamily({ declaration, value, types, add_inputs, disabled, onCommit }: ModeProps) {
  const t = useTranslate();
  const tables = picker_tables(declaration.picker);
  // A link whose target nature belongs to none of the picker's tables has no row here. It stays in
  // the field's value, because removal filters that value and not this list.
  const written = value.flatMap((link) => {
    const table = tables.find(({ natures }) => natures.includes(link.cible.nature_code));
    if (!table) return [];
    const candidat = chosen_candidate(types, link);
    return [{ table: table.id, target_noeud_id: link.cible.noeud_id, type_code: link.type_code, candidat }];
  });
  // The sheet's rows report a removal by target and type text, so this must give the same text as
  // the one displayed. Of two links to one target, only the one whose label matches is removed.
  const type_label = (link: RelationValue) => chosen_candidate(types, link).options[0]?.libelle ?? link.type_code;
  return (
    <LignesDeFamille
      famille="relations"
      regime="creation"
      descriptors={relation_table_descriptors(tables)}
      row={{ relations_cellules: optimistic_relation_cells(written, t('core.process_relations.unnamed')) }}
      relationAjout={add_inputs}
      disabled={disabled}
      onRetirerRelation={({ cible_id, type }) =>
        onCommit?.(value.filter((link) => link.cible.noeud_id !== cible_id || type_label(link) !== type))
      }
    />
  );
}
