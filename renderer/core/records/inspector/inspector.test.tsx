/*
 * Runs the inspector in a real browser and checks which tabs appear, which one is selected as
 * panels come and go, and how wide the panes are. Most tests pass panels straight through a fixed
 * context and rerender with other panels to play the part of a changing screen. The last one uses
 * the real local host instead, with a screen that publishes its own panels.
 */
import { type ReactNode, useContext, useEffect } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ProcessRunSelectContext } from '#renderer/core/records/sheet/process-run-select.ts';
import { render_in_frame_band, useFrameBandTarget } from '#renderer/shell/state/frame-band-target.tsx';
import {
  type InspectorPanels,
  InspectorPanelsContext,
  useSetInspectorPanels,
} from '#renderer/shell/state/inspector-panels.ts';
import { useProcessRunsSettingsTarget } from '#renderer/shell/state/open-settings.ts';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Inspector } from './inspector.tsx';
import { InspectorConversationContext } from './inspector-tabs.tsx';
import { LocalInspectorHost } from './local-inspector.tsx';

const SUBJECT = { mode: 'selection', subjectTitle: 'Bail' } as const;
/**
 * The match is exact because the merged tab's name contains the names of both its panels.
 */
const tab = (name: string) => page.getByRole('tab', { name, exact: true });
/**
 * The triggers show icons without text, so their names are read from `aria-label`, in document
 * order.
 */
const tab_names = () =>
  page
    .getByRole('tab')
    .elements()
    .map((element) => element.ariaLabel);
const see_selected = (name: string) => expect.element(tab(name)).toHaveAttribute('aria-selected', 'true');
const extra = (value: string, content: ReactNode) => ({ value, label: value, icon: Icon.Star, content });
afterEach(() => vi.restoreAllMocks());

/**
 * The setter does nothing: panels change when a test rerenders with others. The 600 pixel box
 * gives the split a known width to measure.
 */
function hosted(panels: Partial<InspectorPanels>, inspector = <Inspector />) {
  return (
    <InspectorPanelsContext value={{ panels: { ...SUBJECT, ...panels }, setPanels: () => {} }}>
      <InspectorConversationContext value={<input aria-label="Question" />}>
        <div style={{ width: 600, height: 400 }}>{inspector}</div>
      </InspectorConversationContext>
    </InspectorPanelsContext>
  );
}

// First case: the null plan gets no tab, and the extra follows the metadata whatever the order of
// the properties. Second case: duplicates are removed before empty contents, so the first `x`,
// which is null, wins over the second and then drops out, leaving `y`. Third case: the view mode
// renames the metadata tab.
test.each<[Partial<InspectorPanels>, string[]]>([
  [
    { graph: 'g', meta: 'm', preview: 'p', plan: null, extras: [extra('x', 'x')] },
    ['IA', 'Aperçu', 'Métadonnées', 'x', 'Graphe'],
  ],
  [{ actions: 'a', extras: [extra('x', null), extra('x', 'x'), extra('y', 'y')] }, ['IA', 'y', 'Processus']],
  [{ mode: 'view', meta: 'm' }, ['IA', 'Statistiques']],
])('the tabs follow the panels: %#', async (panels, names) => {
  await render(hosted(panels));
  expect(tab_names()).toEqual(names);
  // Nothing has been chosen yet, so the first panel's tab is selected, not the conversation that
  // stands before it.
  await see_selected(names[1] ?? '');
});

test('the choice of a tab outlives its absence, and gives way once to each focus request', async () => {
  const both = { preview: 'aperçu', meta: 'fiche' };
  const { rerender } = await render(hosted(both));
  await tab('IA').click();
  await page.getByLabelText('Question').fill('Quel préavis ?');
  await tab('Métadonnées').click();
  // The chosen metadata tab is gone for now; the choice stays in state and takes effect again when
  // the tab returns.
  await rerender(hosted({ preview: 'aperçu' }));
  await see_selected('Aperçu');
  await rerender(hosted(both));
  await see_selected('Métadonnées');

  await rerender(hosted({ ...both, focusTab: 'preview', focusNonce: 1 }));
  await see_selected('Aperçu');
  await tab('IA').click();
  // The same nonce a second time is not a new request, so the conversation that the user went back
  // to stays open.
  await rerender(hosted({ ...both, focusTab: 'preview', focusNonce: 1 }));
  await expect.element(page.getByLabelText('Question')).toBeVisible();
  // The text is still there because the conversation stays mounted behind the other tabs.
  await expect.element(page.getByLabelText('Question')).toHaveValue('Quel préavis ?');
});

test.each([
  ['with', 1],
  ['without', undefined],
])(
  'after a question, a source leaves the answer in sight and a clicked record shows its sheet, %s a nonce',
  async (_, focusNonce) => {
    const { rerender } = await render(hosted({ graph: 'graphe', meta: 'fiche' }));
    await tab('Graphe').click();
    // No panel has content here, so the conversation shows although the graph is still the stored
    // choice. Filling the field focuses it, which drops that choice; otherwise the graph would
    // cover the answer as soon as it came back.
    await rerender(hosted({ preview: null }));
    await page.getByLabelText('Question').fill('Quel préavis ?');
    await rerender(hosted({ subjectTitle: 'Source', graph: 'graphe', meta: 'source' }));
    await see_selected('IA');
    // With a nonce the request becomes the selected tab. Without one, `focusTab` still ranks
    // before the conversation among the candidates.
    await rerender(hosted({ preview: 'aperçu', meta: 'fiche', focusTab: 'meta', focusNonce }));
    await see_selected('Métadonnées');
  },
);

test('two tabs are shown side by side, separated and merged again', async () => {
  const merged = 'Métadonnées et Aperçu, côte à côte';
  await render(
    hosted(
      { preview: 'le texte', plan: 'p', meta: 'la fiche' },
      <Inspector conversation={false} split={['meta', 'preview']} />,
    ),
  );
  // The merged tab stands where the preview would, the first of the two in display order, but its
  // label follows the order of the split.
  expect(tab_names()).toEqual([merged, 'Plan']);
  const [left, right] = ['Métadonnées', 'Aperçu'].map((name) =>
    page.getByRole('region', { name }).element().getBoundingClientRect(),
  );
  // The left pane gets half of the 600 pixels, and the gap up to the right pane is the one pixel
  // of the handle.
  expect([left?.width, (right?.left ?? 0) - (left?.right ?? 0)].map((pixels) => Math.round(pixels ?? 0))).toEqual([
    300, 1,
  ]);

  await tab(merged).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Séparer' }).click();
  // Separating selects the left key of the split, here the metadata.
  await see_selected('Métadonnées');
  expect(tab_names()).toEqual(['Aperçu', 'Plan', 'Métadonnées']);
  await tab('Aperçu').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Afficher côte à côte' }).click();
  await see_selected(merged);
});

const Broken = (): ReactNode => {
  throw new Error('panne');
};

test('a panel that throws is replaced alone, until other content arrives', async () => {
  // React logs errors that a boundary catches, which would clutter the output of a passing test.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { rerender } = await render(hosted({ meta: <Broken />, graph: 'g' }));
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(tab('Graphe')).toBeVisible();
  // New content changes the boundary's reset key, so the panel gets another try without the
  // inspector mounting again.
  await rerender(hosted({ meta: 'la fiche' }));
  await expect.element(page.getByText('la fiche')).toBeVisible();
});

const RECORD = { table_id: 'documents', row_id: '1' };

function Provenance() {
  // `select` is optional in this context: without a way to open the settings, the inspector
  // provides an empty object.
  const { select } = useContext(ProcessRunSelectContext);
  const button = (
    <input
      type="button"
      value="Voir"
      onClick={() => select?.({ record: RECORD, process_run_id: 'r', permission_scope: 's' })}
    />
  );
  return render_in_frame_band(useFrameBandTarget(), button, () => null);
}

const Target = () => <output>{JSON.stringify(useProcessRunsSettingsTarget())}</output>;

test('a panel puts a control into its band, and opens a process run in the settings', async () => {
  await render(
    <ShellProvider>
      {hosted({ meta: <Provenance /> })}
      <Target />
    </ShellProvider>,
  );
  await page.getByRole('button', { name: 'Voir' }).click();
  expect(page.getByRole('button', { name: 'Voir' }).element().parentElement?.dataset.slot).toBe(
    'inspector-band-actions',
  );
  const target = JSON.parse(document.querySelector('output')?.textContent ?? '');
  // `permission_scope` is not passed on, and the label "Bail" comes from the inspector's subject,
  // not from the panel that was clicked.
  expect(target).toEqual({ kind: 'process_runs', record: RECORD, process_run_id: 'r', record_label: 'Bail' });
});

const ROW_PANELS: InspectorPanels = { ...SUBJECT, meta: 'la fiche' };

function Screen({ has_row }: { has_row: boolean }) {
  // Hands its panels to the nearest host, as a real screen does; null makes the inspector
  // disappear.
  const set_panels = useSetInspectorPanels();
  useEffect(() => set_panels(has_row ? ROW_PANELS : null), [has_row, set_panels]);
  return 'la liste';
}

test('a local inspector comes back at the width that the user left it, whatever the room was in between', async () => {
  const host = (has_row: boolean, width = 1200) => (
    <div style={{ width, height: 400 }}>
      <LocalInspectorHost resizable>
        <Screen has_row={has_row} />
      </LocalInspectorHost>
    </div>
  );
  // Rounding to ten pixels absorbs the handle's width and percentage fractions. Without an
  // inspector the result is 0.
  const width = () => Math.round((document.querySelector('[data-slot="inspector"]')?.clientWidth ?? 0) / 10) * 10;

  const { rerender } = await render(host(true));
  await expect.poll(width).toBe(480);
  page.getByRole('separator', { name: 'Redimensionner le panneau' }).element().focus();
  // One key press moves the handle by ten percent of the 1200 pixels: 480 + 120 = 600.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(width).toBe(600);
  // The order matters: the room of 600 squeezes the inspector to 200, and the last step shows that
  // this forced width did not replace the 600 that the user had set.
  for (const [has_row, room, expected] of [
    [false, 1200, 0],
    [true, 1200, 600],
    [true, 600, 200],
    [true, 1100, 600],
  ] as const) {
    await rerender(host(has_row, room));
    await expect.poll(width).toBe(expected);
  }
});
