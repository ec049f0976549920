/*
 * Draws one view for the current step of adding a relation and runs the operations that the step
 * asks for. Choices become events; `dispatch` gives them to the reducer, keeps the new state in a
 * ref and in React, then closes the panel or starts a write, whose result returns as another
 * event. The picker's source fills a map of candidates, through which a picked id finds its full
 * candidate again. Creation and removal call the caller's operations themselves, outside the
 * reducer's write. A refusal that comes after the unmount goes to the context of left edits, with
 * a function that tries again.
 */
import {
  type ReactElement,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { CapabilityError, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import { EntityPicker } from '#renderer/core/entities/entity-picker.tsx';
import { LineKeyContext } from '#renderer/core/views/cells/keep-line.tsx';
import { EditedRecordContext, KeepLeftEditContext } from '#renderer/core/views/cells/left-edits.ts';
import type { EntityPickerItem, EntityPickerSource } from '#renderer/core/views/model/entity-source.ts';
import { describe_message, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import {
  candidate_designation,
  type RelationAddCandidate,
  type RelationAddEvent,
  type RelationAddFailed,
  type RelationAddInputs,
  type RelationAddIssue,
  type RelationAddMessage,
  type RelationAddSearchResult,
  type RelationRemovalResult,
  type RelationWriteResult,
  relation_add_initial_state,
  relation_add_reducer,
} from './relation-add-state.ts';
import { RelationAddFailure, RelationAddTableList, RelationAddTypeStep } from './relation-add-views.tsx';

export type RelationAddPanelProps = RelationAddInputs & {
  /** Rendered by the panel, which opens under it. It must accept a ref. */
  anchor: ReactElement;
  /** Called once, when the panel is done; the caller then unmounts it. */
  onClose: () => void;
};

/** Adds one relation from a row: choose the table, search the entity, choose the relation type, write. */
export function RelationAddPanel(props: RelationAddPanelProps) {
  const { anchor, libelleLigne, selection = [], retirer } = props;
  const { state, dispatch, latest, create, remove } = useRelationAdd(props);
  // Must stay above the early returns, since React needs the same hooks at each render. The table
  // is null until one is chosen.
  const { source, candidates, band } = useCandidateSource(props, state.table, latest, dispatch, create);
  const { etape, candidat, message } = state;
  const view = { anchor, libelleLigne };
  // What this does depends on the step: the type step goes back to the search, a message in the
  // search is cleared, and otherwise the panel closes. During a write it does nothing.
  const go_back = () => dispatch({ type: 'echap' });

  // The anchor stays drawn until the caller unmounts the panel.
  if (etape === 'termine') return anchor;
  if (etape === 'table') {
    const choose = (table: string) => dispatch({ type: 'choisir_table', table });
    return <RelationAddTableList {...view} tables={state.tables} onChoisir={choose} onFermer={go_back} />;
  }
  if (etape === 'type') {
    return (
      <RelationAddTypeStep
        {...view}
        candidat={candidat}
        selection={selection}
        options={candidat?.options ?? []}
        message={message}
        enregistrement={state.ecriture_en_cours}
        onChoisir={(option) => dispatch({ type: 'choisir_option', option })}
        onRetourEntite={go_back}
      />
    );
  }
  // A band replaces the picker, so it is tested before the message.
  if (band !== null) return <RelationAddFailure {...view} bandeau={band} onFermer={go_back} />;
  // In the search step a message hides the picker, for instance after a refused removal or for a
  // candidate without a relation type. Acknowledging it brings the picker back.
  if (message !== null) {
    const acknowledge = () => dispatch({ type: 'acquitter' });
    return (
      <RelationAddTypeStep {...view} selection={selection} options={[]} message={message} onAcquitter={acknowledge} />
    );
  }

  const table_label = state.tables.find(({ id }) => id === state.table)?.label ?? libelleLigne;
  return (
    <EntityPicker
      source={source}
      anchor={anchor}
      label={`${table_label} — ${libelleLigne}`}
      selection={selection.map(picker_item)}
      onSelect={({ id }) => {
        // The picker knows only ids. An id that no answer or creation has put in the map is
        // ignored.
        const chosen = candidates.get(id);
        if (chosen) dispatch({ type: 'choisir_candidat', candidat: chosen });
      }}
      onRemove={
        retirer &&
        (({ id }) => {
          // Looked up in the selection and not in the map, because a relation chosen earlier may
          // not be in any search answer of this panel.
          const chosen = selection.find((candidate) => candidate.id === id);
          if (chosen) void remove(chosen, retirer);
        })
      }
      onClose={go_back}
    />
  );
}

type Latest = { readonly current: RelationAddPanelProps };

/**
 * Runs the reducer and its effects. Events that arrive after the panel is gone are dropped, but a relation that is refused
 * then is kept until the user has decided.
 */
function useRelationAdd(props: RelationAddPanelProps) {
  const announce = useAnnouncer();
  // Computed once, at the first render: a later change of `tables` does not reach the state.
  const [state, set_state] = useState(() => relation_add_initial_state(props.tables));
  // Kept apart from the drawn state, so that two events in a row each see the result of the other.
  const panel = useRef({ state, mounted: false, finished: false }).current;
  const latest = useRef(props);
  // Without a dependency list this runs after each commit, so the stable callbacks below call the
  // operations of the last committed render.
  useLayoutEffect(() => {
    latest.current = props;
  });

  const keep_refused = useKeepRefused();

  // Reached from `dispatch` and from the mount effect; the flag keeps `onClose` to one call. The
  // text is announced first, because the caller unmounts the panel in answer to `onClose`.
  const finish = useCallback(() => {
    if (panel.finished) return;
    panel.finished = true;
    const text = announcement(panel.state.issue, latest.current.libelleLigne);
    if (text) announce(text);
    latest.current.onClose();
  }, [panel, announce]);

  const dispatch = useCallback(
    function send(event: RelationAddEvent): void {
      if (!panel.mounted) return;
      // The reducer runs here and not inside a state updater, which React may call twice: its
      // effect must start one write, not two.
      const { etat, effet } = relation_add_reducer(panel.state, event);
      panel.state = etat;
      set_state(etat);
      if (effet?.type === 'fermer') finish();
      if (effet?.type !== 'ecrire') return;
      // Takes the request from the effect but reads `ecrire` when called, so a second try repeats
      // the same request with the latest operation. A throw becomes a failed result.
      const write = () => result_of(() => latest.current.ecrire(effet.demande), 'core.relation_add.write_failed');
      // The write starts after the current synchronous code has ended, so `ecrire` does not run
      // inside the `dispatch` that asked for it.
      queueMicrotask(async () => {
        const { table, candidat } = effet.demande;
        // Prepared before the wait, while the record can still be named; it stores nothing until
        // `keep` is called with a refusal.
        const keep = keep_refused(table, candidate_designation(candidat), panel.state.tables, write);
        const resultat = await write();
        // While the panel is mounted the reducer shows the result. Afterwards `send` would drop
        // it, so a refusal is kept elsewhere.
        if (panel.mounted) send({ type: 'ecriture_terminee', resultat });
        else if (!resultat.ok) keep(resultat);
      });
    },
    [panel, finish, keep_refused],
  );

  /** Creates an entity for the picker. If the person has left that step meanwhile, it is added to the record all the same. */
  const create = useCallback(
    async (table: string, terme: string): Promise<RelationAddCandidate> => {
      // Read before any wait, so that the relation is written from the row as it was known when
      // the creation began.
      const { tables, ligne_noeud_id } = panel.state;
      const make = async () => {
        const created = await latest.current.creer?.({ table, terme });
        if (!created) throw new Error(translate('core.relation_add.creation_default'));
        return created;
      };
      // Starts at once. The picker and `add` share this promise, so the entity is made once even
      // when both need it.
      let creation = make();
      async function add(): Promise<RelationWriteResult> {
        const candidat = await creation;
        // Nobody is there to choose any more, so the first relation type is taken; with none, the
        // write is refused without calling `ecrire`.
        const [option] = candidat.options;
        if (!option) return { ok: false, message: describe_message('core.relation_add.no_type') };
        const { ecrire, libelleLigne } = latest.current;
        const result = await ecrire({ table, candidat, option, ligne_noeud_id });
        const statut = result.ok && result.deja_posee ? 'deja_posee' : 'ajoutee';
        const text = announcement({ statut, candidat, option }, libelleLigne);
        if (result.ok && text) announce(text);
        return result;
      }
      const keep = keep_refused(table, terme, tables, () => {
        // A second try keeps an entity that was already created and makes it again only if its
        // creation had failed. So a refused relation does not produce a second entity.
        creation = creation.catch(make);
        return add();
      });

      // Waits for the end of the creation whatever its outcome. The error is swallowed here only:
      // the promise returned below still rejects with it.
      await until_written(creation.catch(() => undefined));
      // If the panel still shows the search, nothing is written here and the entity just goes back
      // to the picker. Otherwise the relation is written now, and a failure of the creation itself
      // also ends in `keep`.
      if (!panel.mounted || panel.state.etape !== 'entite') {
        const result = await until_written(result_of(add, 'core.relation_add.write_failed'));
        if (!result.ok) keep(result);
      }
      return creation;
    },
    [panel, announce, keep_refused],
  );

  // Does not set `ecriture_en_cours`, so the panel can be closed while a removal runs; its refusal
  // is then kept like that of a write.
  const remove = useCallback(
    async (candidat: RelationAddCandidate, retirer: NonNullable<RelationAddInputs['retirer']>) => {
      const write = () => result_of(() => retirer(candidat), 'core.relation_add.remove_failed');
      const { table, tables } = panel.state;
      const what = translate('core.entity_chip.remove', { name: candidate_designation(candidat) });
      const keep = keep_refused(table ?? '', what, tables, write);
      const resultat = await write();
      if (panel.mounted) dispatch({ type: 'retrait_termine', resultat });
      else if (!resultat.ok) keep(resultat);
    },
    [panel, dispatch, keep_refused],
  );

  // Set in the effect and not at creation, so that a cleanup followed by a new run of the effect,
  // as in Strict Mode, makes the panel live again. With no table the state is already `termine` at
  // mount and no event will come, so the panel finishes here.
  useEffect(() => {
    panel.mounted = true;
    if (panel.state.etape === 'termine') finish();
    return () => {
      panel.mounted = false;
    };
  }, [panel, finish]);

  return { state, dispatch, latest, create, remove };
}

/** Names the record at once: it may have left the screen with the panel when its relation is refused. */
function useKeepRefused() {
  const keep_edit = useContext(KeepLeftEditContext);
  const record_of = useContext(EditedRecordContext);
  const line_key = useContext(LineKeyContext);
  return useCallback(
    (
      table: string,
      value: string,
      tables: RelationAddInputs['tables'],
      write: () => Promise<RelationRemovalResult>,
    ) => {
      const record = record_of(line_key);
      const label = tables.find(({ id }) => id === table)?.label ?? '';
      // Turns a refusal into a rejection, since `write` reports it as a plain result.
      async function write_again() {
        const result = await write();
        if (!result.ok) throw refusal_error(result);
      }
      return (refused: RelationAddFailed) =>
        keep_edit({
          cell: { descriptor: { key: table, label, type: 'text' }, onCommit: write_again },
          ...{ value, seen: null, reason: refusal_error(refused), record },
        });
    },
    [keep_edit, record_of, line_key],
  );
}

/**
 * An error passes as it is and a string becomes its message. A descriptor is wrapped in a
 * capability error, which carries it untranslated.
 */
function refusal_error({ message }: RelationAddFailed): Error {
  if (message instanceof Error) return message;
  return typeof message === 'string'
    ? new Error(message)
    : new CapabilityError(make_capability_error('internal_error', message));
}

/** The picker's source. It reads the latest operations, so that a new render of the screen restarts no search. */
function useCandidateSource(
  { parcourir, creer, creation_tables, creationIndisponibleMotif }: RelationAddInputs,
  table: string | null,
  latest: Latest,
  dispatch: (event: RelationAddEvent) => void,
  create: (table: string, terme: string) => Promise<RelationAddCandidate>,
) {
  const t = useTranslate();
  // One map for the life of the panel. Answers add to it and do not clear it, so a candidate from
  // an earlier search can still be picked.
  const [candidates] = useState(() => new Map<string, RelationAddCandidate>());
  const [band, set_band] = useState<RelationAddMessage | null>(null);
  const can_browse = parcourir !== undefined;
  const can_create = creer !== undefined && table !== null && (creation_tables?.includes(table) ?? true);
  const motif = creationIndisponibleMotif ?? t('core.relation_add.creation_default');

  // Depends on whether the operations exist and not on the functions themselves, which may be new
  // at each render. A new source comes from a change such as another table.
  const source = useMemo((): EntityPickerSource => {
    async function results(search: Promise<RelationAddSearchResult> | undefined, signal: AbortSignal) {
      const answer = await search;
      if (!answer) return { items: [], tronque: false, degradations: [] };
      // An aborted search may still answer; it must not replace the band or the row's node set by
      // a newer one.
      if (!signal.aborted) {
        for (const candidate of answer.candidats) candidates.set(candidate.id, candidate);
        set_band(answer.bandeau);
        // The search is where the row's node id becomes known; the reducer keeps it for the write
        // request.
        dispatch({ type: 'reponse_recherche', ligne_noeud_id: answer.ligne_noeud_id });
      }
      return { items: answer.candidats.map(picker_item), tronque: answer.tronque, degradations: answer.degradations };
    }
    // Before a table is chosen there is nothing to search, so the source answers with empty
    // results.
    if (table === null) return { rechercherInternes: (_, signal) => results(undefined, signal) };

    const create_here = async (terme: string) => {
      const created = await create(table, terme);
      // Must be in the map before the item is returned, or picking the new entity would find no
      // candidate.
      candidates.set(created.id, created);
      return picker_item(created);
    };
    return {
      rechercherInternes: (terme, signal) => results(latest.current.rechercher({ table, terme }, signal), signal),
      proposerSansSaisie: can_browse
        ? (signal) => results(latest.current.parcourir?.({ table }, signal), signal)
        : undefined,
      ...(can_create ? { creer: create_here } : { creationIndisponibleMotif: motif }),
    };
  }, [table, can_browse, can_create, motif, candidates, latest, dispatch, create]);

  return { source, candidates, band };
}

function picker_item(candidate: RelationAddCandidate): EntityPickerItem {
  const { id, nature_code, statut, detail } = candidate;
  const designation = candidate_designation(candidate);
  return { id, nature: nature_code, designation, statut, detail: detail ?? undefined };
}

/**
 * Gives text for a relation added or already there, and undefined for a cancelled panel or an
 * issue without its candidate or option.
 */
function announcement(issue: RelationAddIssue | null, row: string): string | undefined {
  if (issue?.statut === 'deja_posee') return translate('core.relation_add.already_present');
  if (issue?.statut !== 'ajoutee' || !issue.candidat || !issue.option) return undefined;
  const candidate = candidate_designation(issue.candidat);
  return translate('core.relation_add.added', { row, relation: issue.option.libelle, candidate });
}

/**
 * Makes both a synchronous throw and a rejection into a failed result, so callers test `ok` and
 * need no catch.
 */
async function result_of<Result>(
  run: () => Result | Promise<Result>,
  fallback: TextKey,
): Promise<Result | RelationAddFailed> {
  try {
    // The `await` matters: returned without it, a rejected promise would escape the catch.
    return await run();
  } catch (error) {
    // An error with a blank message would show nothing, so the fallback text replaces it.
    const has_message = error instanceof Error && error.message.trim() !== '';
    return { ok: false, message: has_message ? error : describe_message(fallback) };
  }
}
