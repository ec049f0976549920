/*
 * Shows the inspector in four frames: two with tabs at different widths and two split into a pair
 * of panels. Panel contents are built once at module level and read from one seeded client, while
 * each frame keeps its own panel state so that the frames do not affect one another. The density
 * choice goes through React state to an attribute around the frames, whereas the tab choice acts
 * directly on the tab triggers in the DOM. The conversation is real but wrapped so that submitting
 * it has no effect.
 */
import { type KeyboardEvent, type SyntheticEvent, useMemo, useState } from 'react';
import { LocalFilePreview } from '#renderer/core/files/local-file-preview.tsx';
import { Inspector } from '#renderer/core/records/inspector/inspector.tsx';
import {
  InspectorConversationContext,
  type InspectorSplitKeys,
} from '#renderer/core/records/inspector/inspector-tabs.tsx';
import { SlotHost } from '#renderer/core/records/slots/slot-host.tsx';
import { WidgetCatalogueContext } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { LocalGraphView } from '#renderer/modules/classification/graph/local-graph-view.tsx';
import {
  DOCUMENT_NATURE,
  DOCUMENTATION_MODULE_ID,
  DOCUMENTS_TABLE_ID,
} from '#renderer/modules/documentation/data/document-tables.ts';
import { ConversationView } from '#renderer/modules/documentation/search/conversation-view.tsx';
import { type InspectorPanels, InspectorPanelsContext } from '#renderer/shell/state/inspector-panels.ts';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { ChoiceRow } from '../choice-row.tsx';
import { FixtureScope } from '../fixture-scope.tsx';
import { CAPTION_CLASSES, PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';
import { FIXTURE_PANEL_RESOLVER } from './document-panels.tsx';
import { FicheDocumentAutonome } from './document-sheet-page.tsx';
import {
  DOCUMENT_A,
  DOCUMENT_B,
  INSPECTOR_COMPANY_ID,
  inspector_fixture_client,
  LOCAL_FILE,
  LOCAL_FILE_TITLE,
} from './inspector-fixtures.ts';
import { PanneauProcessusAutonome } from './process-panel-page.tsx';

/**
 * Created with the module, so a remount of the page finds the same cache.
 */
const CLIENT = inspector_fixture_client();
const DENSITIES = ['xcompact', 'compact', 'regular', 'comfy'];
/**
 * These are the endings of the tab triggers' ids. The entry for the extra tab joins 'extra:' to
 * the value declared in SELECTION_PANELS, so the two must change together.
 */
const TAB_IDS = ['conversation', 'preview', 'meta', 'extra:vitrine-hierarchie', 'graph', 'actions'];
const SPLIT: InspectorSplitKeys = ['meta', 'preview'];

/**
 * Built while the module loads, which works because record_panel_slot is a function declaration
 * and is hoisted. The two tabbed frames share these elements, but React mounts them separately in
 * each.
 */
const SELECTION_PANELS: InspectorPanels = {
  mode: 'selection',
  subjectTitle: DOCUMENT_A.title,
  focusTab: 'preview',
  preview: record_panel_slot('preview', DOCUMENT_A),
  meta: record_panel_slot('metadata', DOCUMENT_A),
  extras: [
    {
      value: 'vitrine-hierarchie',
      label: 'Hiérarchie',
      icon: Icon.CollapseTree,
      content: (
        <p className={`${CAPTION_CLASSES} p-3`}>Onglet propre d’un module : sa bande porte le libellé qu’il déclare.</p>
      ),
    },
  ],
  graph: <LocalGraphView documentId={DOCUMENT_A.id} />,
  actions: <PanneauProcessusAutonome />,
};

/**
 * The pair comes from different sources: a document sheet on the meta side and DOCUMENT_B in the
 * preview.
 */
const SPLIT_PANELS: InspectorPanels = {
  mode: 'selection',
  subjectTitle: DOCUMENT_A.title,
  meta: <FicheDocumentAutonome />,
  preview: record_panel_slot('preview', DOCUMENT_B),
};

/**
 * Keeps the mode and the meta panel of SPLIT_PANELS, and replaces the title and the preview with
 * those of the local file.
 */
const ASSISTANT_PANELS: InspectorPanels = {
  ...SPLIT_PANELS,
  subjectTitle: LOCAL_FILE_TITLE,
  preview: <LocalFilePreview file={LOCAL_FILE} title={LOCAL_FILE_TITLE} />,
};

type Frame = { id: string; panels: InspectorPanels; width: string; conversation: boolean; split?: InspectorSplitKeys };

/**
 * The same panels at two widths. They stand apart from the split frames because
 * select_inspector_tab goes through this list only.
 */
const TABBED_FRAMES: readonly Frame[] = [
  { id: 'inspecteur', panels: SELECTION_PANELS, width: 'var(--row-panel-width)', conversation: true },
  { id: 'inspecteur-large', panels: SELECTION_PANELS, width: 'var(--preview-plan-showcase-width)', conversation: true },
];
const SPLIT_FRAME = { width: 'var(--local-inspector-width)', conversation: false, split: SPLIT };
const FRAMES: readonly Frame[] = [
  ...TABBED_FRAMES,
  { ...SPLIT_FRAME, id: 'inspecteur-scission', panels: SPLIT_PANELS },
  { ...SPLIT_FRAME, id: 'inspecteur-assistant', panels: ASSISTANT_PANELS },
];

/**
 * The handlers sit in the capture phase, so they run before those of the conversation inside. The
 * 'contents' class removes the wrapper's own box, so the conversation is laid out as if it were a
 * direct child.
 */
const INERT_CONVERSATION = (
  <div
    data-slot="showcase-conversation-inerte"
    className="contents"
    onSubmitCapture={swallow}
    onKeyDownCapture={swallow_enter}
  >
    <ConversationView />
  </div>
);

export function InspecteurShowcase() {
  const [density, set_density] = useState('compact');
  return (
    <FixtureScope client={CLIENT} company_id={INSPECTOR_COMPANY_ID}>
      <ShellProvider>
        <InspectorConversationContext value={INERT_CONVERSATION}>
          <Tooltip.Provider>
            <section id="inspecteur" className={`${PAGE_CLASSES} max-w-[1120px]!`}>
              <h2 className={PAGE_TITLE_CLASSES}>Inspecteur : bandes de titre des onglets</h2>
              <ChoiceRow
                label="Densité"
                attribute="data-showcase-densite"
                choices={DENSITIES}
                current={density}
                onChoose={set_density}
              />
              <ChoiceRow
                label="Onglet"
                attribute="data-showcase-onglet"
                choices={TAB_IDS}
                onChoose={select_inspector_tab}
              />
              <div data-density={density} className="flex flex-wrap gap-4">
                {FRAMES.map((frame) => (
                  <InspectorFrameDemo key={frame.id} {...frame} />
                ))}
              </div>
            </section>
          </Tooltip.Provider>
        </InspectorConversationContext>
      </ShellProvider>
    </FixtureScope>
  );
}

/**
 * The given panels are only the initial value. After that the frame owns its state, which may
 * become null, without any change to the shared constants or the other frames.
 */
function InspectorFrameDemo({ id, panels: initial_panels, width, conversation, split }: Frame) {
  const [panels, setPanels] = useState<InspectorPanels | null>(initial_panels);
  // Gives the context a new value only when the panels change, so other renders of the frame do
  // not update its consumers. The setter is stable and needs no place in the dependencies.
  const host = useMemo(() => ({ panels, setPanels }), [panels]);
  return (
    <div
      data-showcase={id}
      style={{ width }}
      className="flex h-[520px] max-w-full flex-col border border-border-subtle"
    >
      <InspectorPanelsContext value={host}>
        <Inspector conversation={conversation} split={split} />
      </InspectorPanelsContext>
    </div>
  );
}

/**
 * The id and the title travel by different routes: the id goes into the context that identifies
 * the record, the title to the host of the panel. The resolver is provided around each slot, so
 * the panel does not depend on a catalogue further up.
 */
function record_panel_slot(panel_id: string, { id, title }: { id: string; title: string }) {
  return (
    <WidgetCatalogueContext value={FIXTURE_PANEL_RESOLVER}>
      <SlotHost
        reference="shell.record_panel@1"
        fill_host
        module_id={DOCUMENTATION_MODULE_ID}
        consumer_id={DOCUMENTATION_MODULE_ID}
        panel_id={panel_id}
        context={{ entity_id: id, entity_type: DOCUMENT_NATURE, table: DOCUMENTS_TABLE_ID }}
        record_panel_host={{ title }}
      />
    </WidgetCatalogueContext>
  );
}

/** A tab is selected when the mouse button goes down, not on click. */
function select_inspector_tab(tab_id: string) {
  for (const { id } of TABBED_FRAMES) {
    // For 'preview' in the first frame this matches a tab inside data-showcase="inspecteur" whose
    // id ends in '-trigger-preview'. The quotes let an ending with a colon, such as
    // 'extra:vitrine-hierarchie', pass as plain text.
    const trigger = document.querySelector(`[data-showcase="${id}"] [role="tab"][id$="-trigger-${tab_id}"]`);
    // The event must bubble to reach React's listener at the root, and button 0 is the main
    // button. A frame that does not show the tab is skipped.
    trigger?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, button: 0 }));
  }
}

/**
 * Cancels the browser's own action, such as sending a form, and stops the event before it reaches
 * the element it was aimed at.
 */
function swallow(event: SyntheticEvent) {
  event.preventDefault();
  event.stopPropagation();
}

function swallow_enter(event: KeyboardEvent) {
  // Only a plain Enter in a text area is held back. Shift+Enter still inserts a line break, and
  // Enter on a button keeps its usual effect.
  if (event.key === 'Enter' && !event.shiftKey && event.target instanceof HTMLTextAreaElement) swallow(event);
}
