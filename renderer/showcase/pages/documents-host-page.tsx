/*
 * Shows the documents screens in a choice of states, each on its own seeded query client and with
 * requests to the back end blocked. The chosen state selects one of three layouts: table with
 * inspector, workspace with explorer and tabs, or explorer alone. Some states are reached by
 * clicks that the page performs itself once the controls have been drawn. The view-state identity
 * sits above the keyed panel, so sorts and similar settings survive the remounts that replace the
 * clients.
 */
import type { QueryClient } from '@tanstack/react-query';
import { type ReactNode, Suspense, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { MemoryRouter } from 'react-router';
import { Inspector } from '#renderer/core/records/inspector/inspector.tsx';
import { WidgetCatalogueContext } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { ViewStateIdentityContext } from '#renderer/core/views/saved/view-state.ts';
import { module_path } from '#renderer/manifest/runtime/module-entries.ts';
import { DOCUMENTATION_MODULE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { LotImportProvider } from '#renderer/modules/documentation/import/batch-provider.tsx';
import { DocumentationExplorerProvider } from '#renderer/modules/documentation/library/documentation-explorer.tsx';
import { DocumentsHome } from '#renderer/modules/documentation/library/documents-home.tsx';
import { GeneratedTable } from '#renderer/modules/tables/generated/generated-table.tsx';
import { SqlTableHostContext } from '#renderer/modules/tables/sql/sql-table-host.ts';
import { type InspectorPanels, InspectorPanelsContext } from '#renderer/shell/state/inspector-panels.ts';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { Explorer } from '#renderer/shell/workspace/explorer.tsx';
import { ChromeTabStrip } from '#renderer/shell/workspace/tab-strip.tsx';
import { WorkspaceTabs } from '#renderer/shell/workspace/workspace-tabs.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { ChoiceRow } from '../choice-row.tsx';
import { by_slot, click, watch_until } from '../dom-driver.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { PAGE_TITLE_CLASSES } from '../showcase-section.tsx';
import { FIXTURE_PANEL_RESOLVER } from './document-panels.tsx';
import {
  DOCUMENTS_HOTE_COMPANY_ID,
  DOCUMENTS_HOTE_ETATS,
  type DocumentsHostState,
  favourites_fixture_client,
  MATTER_LABEL,
  make_fixture_identity,
  matter_rename_fixture_client,
  RENAMED_MATTER_LABEL,
  state_fixture_client,
} from './documents-host-fixtures.ts';
import { block_backend_fetch } from './network-isolation.ts';

const RENAME_DELAY_MS = 100;
const STATE_BOX_CLASSES = 'flex h-[560px] overflow-hidden border border-border-subtle bg-surface-core';

/** What a user would click to reach a state. Each returns false while its controls are not on screen. */
const GESTURES: Partial<Record<DocumentsHostState, (root: Element) => boolean>> = {
  corbeille: (root) => click(root.querySelector(by_slot('trash-toggle'))),
  selection: (root) => click(root.querySelector(by_slot('data-row'))),
  multiselection(root) {
    // Takes at least two passes: the first ticks one box and returns false, and a later one finds
    // that box checked and ticks the second. With no row drawn yet, `first` is undefined and the
    // gesture again returns false.
    const [first, second] = root.querySelectorAll(`${by_slot('data-row')} [role="checkbox"]`);
    // One tick at a time: the table must have drawn the first before it receives the second.
    if (first?.ariaChecked === 'true') return click(second);
    click(first);
    return false;
  },
};

export function DocumentsHoteShowcase() {
  const [state, set_state] = useState<DocumentsHostState>('actif');
  // The initialiser runs once, so the in-memory view states last as long as the page is mounted,
  // whichever state is chosen.
  const [identity] = useState(make_fixture_identity);
  // Keying the panel by state makes React discard it on every change, so a new client is seeded
  // and the gesture starts afresh. Without the key, a client made in `useState` would be carried
  // from one state into the next.
  return (
    <Tooltip.Provider>
      <section data-showcase="documents-hote" className="flex flex-col gap-5 p-6">
        <h2 className={PAGE_TITLE_CLASSES}>Documents : la table rendue par l’hôte généré</h2>
        <ChoiceRow
          label="État"
          attribute="data-showcase-etat"
          choices={DOCUMENTS_HOTE_ETATS}
          current={state}
          onChoose={set_state}
        />
        <ViewStateIdentityContext value={identity}>
          <DocumentsHoteStatePanel key={state} state={state} />
        </ViewStateIdentityContext>
      </section>
    </Tooltip.Provider>
  );
}

/**
 * The function returned by `block_backend_fetch` becomes the effect's cleanup, which puts the
 * original `fetch` back when the panel is unmounted.
 */
function DocumentsHoteStatePanel({ state }: { state: DocumentsHostState }) {
  // A layout effect, so that it comes before the first reads of the screens.
  useLayoutEffect(() => block_backend_fetch(), []);
  // The branches come after the effect because hooks must run on every render, and so that the
  // block covers all three layouts.
  if (state === 'dossier-renomme') return <MatterRenameState />;
  return state === 'favoris' ? <FavouritesState /> : <DocumentsState state={state} />;
}

function DocumentsState({ state }: { state: DocumentsHostState }) {
  // Built lazily and kept in state: a client created on each render would lose what the screens
  // have loaded or changed.
  const [client] = useState(() => state_fixture_client(state));
  const container = useStateAutoClick(state);
  return (
    <div ref={container} data-etat={state} className={STATE_BOX_CLASSES}>
      <HostProviders client={client}>
        <div className="min-w-0 flex-1">
          <DocumentsHome />
        </div>
        <div className="w-(--row-panel-width) shrink-0 border-border-subtle border-l">
          <Inspector conversation={false} />
        </div>
      </HostProviders>
    </div>
  );
}

/**
 * The returned ref must be attached to an element that encloses the controls, since gestures
 * search inside it. Without a gesture the effect does nothing; otherwise it hands React the
 * function that ends the watch.
 */
function useStateAutoClick(state: DocumentsHostState) {
  const container = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const [root, gesture] = [container.current, GESTURES[state]];
    return root && gesture ? watch_until(root, () => gesture(root)) : undefined;
  }, [state]);
  return container;
}

/** Sorts a matter's table, then renames the matter: the table must come back with the same sort. */
function MatterRenameState() {
  const [label, set_label] = useState(MATTER_LABEL);
  // Offered while the label is still the original. After the rename it is undefined, which tells
  // the next host to open the matter without sorting it, so the sort then seen is the one that was
  // kept, and the cycle ends.
  const rename = label === MATTER_LABEL ? () => set_label(RENAMED_MATTER_LABEL) : undefined;
  // The label as key forces a new host, and with it a new client holding the renamed matter. The
  // view states are held higher up and are not reset.
  return (
    <div data-etat="dossier-renomme" className={STATE_BOX_CLASSES}>
      <MatterWorkspaceHost key={label} label={label} onSorted={rename} />
    </div>
  );
}

function MatterWorkspaceHost({ label, onSorted }: { label: string; onSorted?: () => void }) {
  // The label is read at mount alone; changing it has an effect on the client thanks to the key
  // set by the parent.
  const [client] = useState(() => matter_rename_fixture_client(label));
  const container = useMatterRenameDriver(label, onSorted);
  return (
    <div ref={container} className="flex min-w-0 flex-1">
      <ExplorerProviders client={client}>
        <div className="w-(--row-panel-width) shrink-0 border-border-subtle border-r">
          <Explorer />
        </div>
        <div className="flex min-w-0 flex-1 flex-col">
          <div data-band="frame" className="flex h-(--frame) shrink-0 items-center bg-surface-frame">
            <ChromeTabStrip />
          </div>
          <div className="min-h-0 flex-1">
            <WorkspaceTabs />
          </div>
        </div>
      </ExplorerProviders>
    </div>
  );
}

/** Opens the matter from the explorer. With `onSorted` it then sorts the first column, and calls back. */
function useMatterRenameDriver(label: string, onSorted?: () => void) {
  const container = useRef<HTMLDivElement>(null);
  const sorts = onSorted !== undefined;
  // `rename` is a new function on every render of the parent. An effect event calls the latest one
  // without making it a dependency, so the effect restarts when the label or the need to sort
  // changes, and not on each render.
  const report_sorted = useEffectEvent(() => onSorted?.());
  useEffect(() => {
    const root = container.current;
    if (!root) return;
    // Both flags belong to one run of the effect. `||=` skips the click once it has succeeded, so
    // later passes do not open the matter or press the sort header a second time.
    let [is_open, is_sorted] = [false, false];
    let timer: number | undefined;
    const stop = watch_until(root, () => {
      // The label contains spaces and a slash, hence the escaping before it goes into the
      // selector.
      is_open ||= click(root.querySelector(`${by_slot('explorer-item')} [title="${CSS.escape(label)}"]`));
      if (!is_open || !sorts) return is_open;
      is_sorted ||= click(root.querySelector(by_slot('header-sort')));
      // A successful click is not enough: the pass returns false until the sort marker is drawn,
      // so the rename cannot overtake the sort.
      if (!is_sorted || !root.querySelector(by_slot('header-sort-marker'))) return false;
      timer = window.setTimeout(report_sorted, RENAME_DELAY_MS);
      return true;
    });
    // Strict mode runs the effect, cleans up and runs it again. Stopping the watch and the pending
    // timer keeps the first run from renaming on behalf of the second; clearing a timer that was
    // never set has no effect.
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [label, sorts]);
  return container;
}

function FavouritesState() {
  // Passed as a reference, so React calls it once at mount.
  const [client] = useState(favourites_fixture_client);
  return (
    <div data-etat="favoris" className="h-[560px] w-(--row-panel-width) border border-border-subtle">
      <ExplorerProviders client={client}>
        <Explorer />
      </ExplorerProviders>
    </div>
  );
}

type ProvidersProps = { client: QueryClient; children: ReactNode };

function HostProviders({ client, children }: ProvidersProps) {
  const [panels, setPanels] = useState<InspectorPanels | null>(null);
  // A screen publishes its panels through `setPanels` and the inspector reads them from the same
  // context. The memo keeps the object identical until `panels` changes, which spares its
  // consumers needless renders.
  const inspector = useMemo(() => ({ panels, setPanels }), [panels]);
  // The company id must be the one the fixtures built their keys from, or the seeded entries would
  // not be found. `Suspense` has no fallback, so the area stays blank while something inside it is
  // loading.
  return (
    <FixtureScope client={client} company_id={DOCUMENTS_HOTE_COMPANY_ID}>
      <ShellProvider>
        <Toast.Provider>
          <SqlTableHostContext value={GeneratedTable}>
            <WidgetCatalogueContext value={FIXTURE_PANEL_RESOLVER}>
              <InspectorPanelsContext value={inspector}>
                <LotImportProvider>
                  <Suspense>{children}</Suspense>
                </LotImportProvider>
              </InspectorPanelsContext>
            </WidgetCatalogueContext>
          </SqlTableHostContext>
          <Toast.Viewport />
        </Toast.Provider>
      </ShellProvider>
    </FixtureScope>
  );
}

/**
 * The router keeps its location in memory, starting at the documentation module's path, so
 * navigating in the explorer leaves the window's own address unchanged. The explorer provider sits
 * inside the router and the host providers, and may use both.
 */
function ExplorerProviders({ client, children }: ProvidersProps) {
  return (
    <HostProviders client={client}>
      <MemoryRouter initialEntries={[module_path(DOCUMENTATION_MODULE_ID)]}>
        <DocumentationExplorerProvider dashboard={null}>{children}</DocumentationExplorerProvider>
      </MemoryRouter>
    </HostProviders>
  );
}
