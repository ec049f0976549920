/*
 * Mounts the real import dialog over a seeded query client and drives it into the state named in
 * the address. The script hook stages files or pastes text once the dialog has the control, then
 * follows the draft's file count to decide when to submit, add a matter or report readiness. The
 * writer hook answers the dialog's processes locally and counts the writes. Both publish their
 * progress as data attributes on the wrapper, whose slot changes from 'showcase-ingest-loading' to
 * the name of the state when the script is done.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { CellEditorsContext } from '#renderer/core/views/cells/cell-editors.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DecisionRequiseProcessus } from '#renderer/manifest/runtime/row-decision.ts';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import type { ProcessDraftSummary } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { CELL_EDITORS } from '#renderer/modules/processes/dialog/lazy-cell-editors.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { read_address_state } from '../address-states.ts';
import { on_next_frame, submit_dialog_form, watch_until } from '../dom-driver.ts';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { do_nothing } from '../showcase-section.tsx';
import {
  applicable_relations_fixture,
  CREATED_MATTER_ID,
  DUPLICATE,
  EXISTING_DOCUMENT_ID,
  type IngestState,
  ingest_dialog_props,
  ingest_fixture_files,
  PASTED_NOTE,
  SECOND_DOCUMENT_ID,
} from './ingest-fixtures.ts';
import { add_new_matter, INGEST_DIALOG_SLOT, paste_text_in_dialog, stage_files_in_dialog } from './ingest-gestures.ts';

const COMPANY_ID = 'showcase-ingest-local';

/** The import dialog in the state that the page address names. */
export function IngestShowcase() {
  // Read once, on mount. A later change of the address has no effect, and an address without a
  // state renders nothing.
  const [state] = useState(() => read_address_state('ingest_state'));
  return state ? <IngestShowcaseHost state={state} /> : null;
}

function IngestShowcaseHost({ state }: { state: IngestState }) {
  const t = useTranslate();
  // The client is seeded inside the initializer, so the data is there before the dialog first
  // renders and the client survives re-renders. The keys are made from the same company id that
  // FixtureScope receives; with another id the seeded entries would sit under keys that differ.
  const [client] = useState(() => {
    const keys = make_query_keys(COMPANY_ID);
    const seeded = make_seeded_client({ enabled: true });
    seeded.setQueryData(keys.relationsApplicables('document'), applicable_relations_fixture(t));
    seeded.setQueryData(keys.moduleFlags, {});
    return seeded;
  });
  return (
    <FixtureScope client={client} company_id={COMPANY_ID}>
      <Tooltip.Provider>
        <CellEditorsContext value={CELL_EDITORS}>
          <IngestFlowDemo state={state} />
        </CellEditorsContext>
      </Tooltip.Provider>
    </FixtureScope>
  );
}

function IngestFlowDemo({ state }: { state: IngestState }) {
  const t = useTranslate();
  const [open, set_open] = useState(true);
  // Keeps the same object across the re-renders that the counters and the draft cause, so the
  // dialog does not get new adapters and services each time.
  const dialog_props = useMemo(() => ingest_dialog_props(state, t), [state, t]);
  const matter_name = t('documentation.documentation_explorer_provider.new_matter');
  const script = useIngestScript(state, matter_name);
  const { adapters, writes, is_created } = useStubWriters(state, matter_name);
  return (
    <div
      data-slot={script.is_ready ? `showcase-ingest-${state}` : 'showcase-ingest-loading'}
      data-source-count={script.source_count}
      data-created={is_created}
      data-write-first={writes.first}
      data-write-second={writes.second}
    >
      <ProcessusConfirmeDeclare
        {...dialog_props}
        slot={INGEST_DIALOG_SLOT}
        open={open}
        onOpenChange={set_open}
        process_adapters={adapters}
        onDraftChange={script.follow_draft}
        onSuccess={script.finish}
        onError={do_nothing}
      />
    </div>
  );
}

/** Acts on the dialog's own controls until it shows the state. */
function useIngestScript(state: IngestState, matter_name: string) {
  // The memo matters: the staging effect depends on this array, and a new one on each render would
  // restart it and stage the files again.
  const files = useMemo(() => ingest_fixture_files(state), [state]);
  // 'vide' needs no gesture, so it is ready from the first render.
  const [is_ready, set_ready] = useState(state === 'vide');
  const [source_count, set_source_count] = useState(0);
  const has_submitted = useRef(false);
  // These two states appear only after a write has failed, so the script also has to submit the
  // form.
  const submits = state === 'doublon_retour' || state === 'reprise';

  useEffect(() => {
    if (state === 'vide') return;
    return watch_until(document.body, () => {
      // Staging does not mark the page ready, since the draft has yet to take the files in. Pasted
      // text adds no file to wait for, so that branch reports readiness itself.
      if (state !== 'texte') return stage_files_in_dialog(files);
      const is_pasted = paste_text_in_dialog(PASTED_NOTE);
      if (is_pasted) set_ready(true);
      return is_pasted;
    });
  }, [state, files]);

  useEffect(() => {
    // Waits for the first staged source, then submits once. The flag takes the result of the
    // submission, so an attempt that returns false leaves the way open when the source count
    // changes again.
    if (!submits || source_count === 0 || has_submitted.current) return;
    return on_next_frame(() => {
      has_submitted.current = submit_dialog_form(INGEST_DIALOG_SLOT);
    });
  }, [submits, source_count]);

  useEffect(() => {
    if (state !== 'relations' || source_count === 0) return;
    // A change of the dependencies or an unmount aborts the running chain. It then resolves to
    // false, so an outdated run cannot mark the page ready.
    const chain = new AbortController();
    void add_new_matter(matter_name, chain.signal).then((is_shown) => is_shown && set_ready(true));
    return () => chain.abort();
  }, [state, source_count, matter_name]);

  function follow_draft({ files: { length } }: ProcessDraftSummary) {
    set_source_count(length);
    // Ready once the draft holds all the staged files: with two files, a count of 1 is not enough.
    // Submitting states wait for finish instead, and 'relations' waits until its new line is
    // shown.
    if (length > 0 && length === files.length && !submits && state !== 'relations') set_ready(true);
  }
  return { is_ready, source_count, follow_draft, finish: () => set_ready(true) };
}

/** Counts the writes of each file. In two states one write fails, once, so that a retry succeeds. */
function useStubWriters(state: IngestState, matter_name: string) {
  const t = useTranslate();
  const [writes, set_writes] = useState({ first: 0, second: 0 });
  const [is_created, set_created] = useState(false);
  // A ref, because the next write may come before a render and must already see that the failure
  // has happened.
  const has_failed = useRef(false);

  function ingest_document({ title }: Row) {
    // A title such as 'seconde-piece' counts as the second file, and any other title as the first.
    const file = value_text(title).includes('seconde') ? 'second' : 'first';
    // Counted before the possible throw, so a failed attempt is included: in 'reprise' the second
    // file reads 1 after the failure and 2 after its retry. The updater form keeps both counts
    // right when two writes land before a render.
    set_writes((counts) => ({ ...counts, [file]: counts[file] + 1 }));
    // 'doublon_retour' fails on whichever write comes first, with a decision for the user to take.
    // 'reprise' lets the first file through and fails on the second with a plain error.
    if (!has_failed.current && (state === 'doublon_retour' || (state === 'reprise' && file === 'second'))) {
      has_failed.current = true;
      if (state === 'doublon_retour') throw new DecisionRequiseProcessus(DUPLICATE);
      throw new Error(t('documentation.lot_import_table.file_read_failed_reason'));
    }
    return { document_id: file === 'second' ? SECOND_DOCUMENT_ID : EXISTING_DOCUMENT_ID };
  }

  // One id serves as reference, matter and node, and the designation is the name that
  // add_new_matter typed, so the relations line can be found by that text.
  function create_dossier() {
    set_created(true);
    const id = CREATED_MATTER_ID;
    return { ref_id: id, dossier_id: id, noeud_id: id, nature_code: 'dossier', designation: matter_name };
  }

  const republish_document = () => ({ document_id: EXISTING_DOCUMENT_ID });
  return { adapters: { ingest_document, republish_document, create_dossier }, writes, is_created };
}
