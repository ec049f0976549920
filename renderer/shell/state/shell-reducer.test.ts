/*
 * Replays shell actions through the reducer and checks the state that results. Steps go through
 * real action creators whose dispatch folds each action into a local state, so creators and
 * reducer are tested together without rendering anything. Pane layouts are compared as one-line
 * pictures; histories, titles, overlays and requests are compared on the state itself. The
 * prepared states are shared between rows, so a reducer that changed its input in place would let
 * one row spoil another.
 */
import { expect, test } from 'vitest';
import { make_shell_actions, type ShellActions } from './shell-actions.ts';
import { INITIAL_SHELL_STATE, shell_reducer } from './shell-reducer.ts';
import type { PaneTabs, ShellState, WorkspaceTab } from './types.ts';

/**
 * Title and content both equal the id unless overridden, so an assertion on either tells which tab
 * it came from.
 */
const tab = (id: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({ id, title: id, content: id, ...more });

/**
 * The result of `steps` is ignored; rows return arrays merely to run several calls in order within
 * one expression. If every action hands back the state it was given, the very same object comes
 * out, which identity checks rely on.
 */
function after(steps: (shell: ShellActions) => unknown, state = INITIAL_SHELL_STATE): ShellState {
  let next = state;
  steps(
    make_shell_actions((action) => {
      // Dispatch is synchronous here, so each step already sees the state left by the one before.
      next = shell_reducer(next, action);
    }),
  );
  return next;
}

/** "a [b] |v *[c]": the active tabs in brackets, then the split's direction, and a star if the second pane is focused. */
function picture(state: ShellState): string {
  const strip = ({ tabs, activeTabId }: PaneTabs) =>
    tabs.map(({ id }) => (id === activeTabId ? `[${id}]` : id)).join(' ');
  const focus = state.focusedPane === 'secondary' ? '*' : '';
  // Without a split the middle and right parts are empty, and trimming removes the spaces they
  // leave; an empty workspace therefore gives an empty string.
  return `${strip(state)} ${state.split ? `|${state.split[0]}` : ''} ${focus}${strip(state.secondary)}`.trim();
}

const EMPTY = INITIAL_SHELL_STATE;
/**
 * Reads "a [b] c". The active tab sits in the middle, so closing it can tell the next neighbour
 * from the previous one.
 */
const THREE = after((s) => [s.openTab(tab('a')), s.openTab(tab('b')), s.openTab(tab('c')), s.activateTab('b')]);
/**
 * Reads "a [b] c |v *[b:split]": the copy of b is alone in the second pane, which has the focus.
 */
const SPLIT = after((s) => s.toggleSplit('vertical'), THREE);

// Each row gives a name, a starting state, the steps and the expected picture. Several names
// continue the sentence of the row above, so the order of rows matters to a reader, though not to
// the result.
test.each<[string, ShellState, (shell: ShellActions) => unknown, string]>([
  ['closing the active tab activates the next one', THREE, (s) => s.closeTab('b'), 'a [c]'],
  ['or the one before at the end', THREE, (s) => [s.activateTab('c'), s.closeTab('c')], 'a [b]'],
  ['closing another tab keeps the active one', THREE, (s) => s.closeTab('a'), '[b] c'],
  ['an open tab is not added twice', THREE, (s) => s.openTab(tab('a')), '[a] b c'],
  ['opening in place replaces the active tab', THREE, (s) => s.openTabInPlace(tab('d')), 'a [d] c'],
  ['unless that tab is open', THREE, (s) => s.openTabInPlace(tab('c')), 'a b [c]'],
  ['or there is none', EMPTY, (s) => s.openTabInPlace(tab('d')), '[d]'],
  ['a new tab opens in the focused pane', SPLIT, (s) => s.openTab(tab('d')), 'a [b] c |v *b:split [d]'],
  ['opening a tab of the other pane focuses it', SPLIT, (s) => s.openTab(tab('a')), '[a] b c |v [b:split]'],
  ['so does renaming it', SPLIT, (s) => s.renameTab('a', 'x'), 'a [b] c |v [b:split]'],
  [
    'navigating, retitling or closing it does not',
    SPLIT,
    (s) => [s.navigateTabContent({ id: 'a', content: 1 }), s.retitleTabContent('c', undefined, 'x'), s.closeTab('a')],
    '[b] c |v *[b:split]',
  ],
  ['the split ends with its last tab', SPLIT, (s) => s.closeTab('b:split'), 'a [b] c'],
  ['but not with the last primary tab', SPLIT, (s) => ['a', 'b', 'c'].map((id) => s.closeTab(id)), '|v *[b:split]'],
  ['the other direction only turns it', SPLIT, (s) => s.toggleSplit('horizontal'), 'a [b] c |h *[b:split]'],
  ['the same direction merges', SPLIT, (s) => s.toggleSplit('vertical'), 'a [b] c b:split'],
  [
    'ids stay unique when splitting after a merge',
    SPLIT,
    (s) => [s.toggleSplit('vertical'), s.toggleSplit('vertical')],
    'a [b] c b:split |v *[b:split:split]',
  ],
  [
    'an empty second pane takes the next tab',
    EMPTY,
    (s) => [s.toggleSplit('vertical'), s.openTab(tab('a'))],
    '|v *[a]',
  ],
  ['and closes at any other tab action', EMPTY, (s) => [s.toggleSplit('vertical'), s.tabBack('x')], ''],
  ['there is no second pane to focus without a split', THREE, (s) => s.focusPane('secondary'), 'a [b] c'],
])('%s', (_name, state, steps, expected) => expect(picture(after(steps, state))).toBe(expected));

test('a tab keeps its last 50 contents, and loses the way forward when it navigates', () => {
  const first = after((s) => s.openTab(tab('a', { icon: 'table', moduleId: 'm' })));
  // Navigates once and returns, so the tab shows its first content again while content 1 waits in
  // the forward history.
  const once = after(
    (s) => [s.navigateTabContent({ id: 'a', content: 1, key: 'k', icon: 'eye' }), s.tabBack('a')],
    first,
  );
  expect(once.tabs[0]).toMatchObject({ content: 'a', icon: 'table', key: undefined, forward: [{ key: 'k' }] });
  // Going forward restores content and key from the history entry, while `moduleId` belongs to the
  // tab and stays throughout.
  expect(after((s) => s.tabForward('a'), once).tabs[0]).toMatchObject({
    content: 1,
    key: 'k',
    moduleId: 'm',
    forward: [],
  });

  // The 51 navigations push "a" and then 0 to 49 onto the history, and leave 50 on display. That
  // is one entry over the limit, so "a", the oldest, drops out.
  const far = after(
    (s) => Array.from({ length: 51 }, (_, content) => s.navigateTabContent({ id: 'a', content })),
    once,
  );
  expect(far.tabs[0]?.back?.map(({ content }) => content)).toEqual(Array.from({ length: 50 }, (_, index) => index));
  // `once` still had a forward entry, so an empty list here shows that navigating discarded it.
  expect(far.tabs[0]?.forward).toEqual([]);

  // Opening the tab again keeps its history, whereas the next three cases, replacing it in place,
  // setting its content and copying it into a split, start with an empty one.
  expect(after((s) => s.openTab(tab('a')), far).tabs[0]?.back).toHaveLength(50);
  expect(after((s) => s.openTabInPlace(tab('a')), far).tabs[0]).toMatchObject({ back: [], moduleId: 'm' });
  expect(after((s) => s.setTabContent({ id: 'a', content: 2 }), far).tabs[0]?.back).toEqual([]);
  expect(after((s) => s.toggleSplit('vertical'), far).secondary.tabs[0]).toMatchObject({ content: 50, back: [] });
});

test('a rename can be undone, and a late title only applies to the content that asked for it', () => {
  const renamed = after((s) => [s.openTabInPlace(tab('a', { key: 'k' })), s.renameTab('a', 'Bail')]);
  // Null restores the title that the tab was opened with, here its id.
  expect(after((s) => s.renameTab('a', null), renamed).tabs[0]?.title).toBe('a');
  expect(after((s) => s.retitleTabContent('a', 'k', 'Acte'), renamed).tabs[0]?.title).toBe('Acte');

  // Every step must be a no-op: a key that does not match, a title already in place, a tab without
  // history in either direction, an unknown id, and settings that are not open.
  const without_effect = (s: ShellActions) => {
    s.retitleTabContent('a', 'other', 'Acte');
    s.retitleTabContent('a', 'k', 'Bail');
    s.tabBack('a');
    s.tabForward('a');
    s.closeTab('unknown');
    s.closeSettings();
  };
  // Compares identity, not equality: a reducer that returned an equal copy would fail here.
  expect(after(without_effect, renamed)).toBe(renamed);
});

// Every row starts from the initial state, and only the listed fields are compared. In the
// document row the second request replaces the first, so acknowledging nonce 1 must leave request
// 2 pending.
test.each<[(shell: ShellActions) => unknown, Partial<ShellState>]>([
  [(s) => [s.openSearch(), s.openPalette('actions')], { searchOpen: false, paletteMode: 'actions' }],
  [(s) => [s.openPalette('actions'), s.openSearch()], { searchOpen: true, paletteMode: null }],
  [(s) => [s.openPalette('actions'), s.setSearchOpen(false)], { paletteMode: 'actions' }],
  [
    (s) => [s.openPalette('actions'), s.openSettings()],
    { paletteMode: null, settingsOpen: true, settingsSection: null },
  ],
  [(s) => [s.openSettings('mcp', { kind: 'x' }), s.closeSettings()], { settingsSection: null, settingsTarget: null }],
  [(s) => [s.submitSearch('bail'), s.submitSearch('bail')], { searchQuery: { query: 'bail', submitId: 2 } }],
  [(s) => [s.toggleInspector(), s.toggleInspectorDrawer()], { inspectorVisible: true, inspectorDrawerOpen: true }],
  [(s) => [s.toggleExplorer(), s.toggleExplorerDrawer()], { explorerVisible: false, explorerDrawerOpen: true }],
  [
    (s) => [s.requestOpenDocument('1', 'A'), s.requestOpenDocument('2', 'B'), s.ackOpenDocument(1)],
    { openDocRequest: { id: '2', title: 'B', nonce: 2 } },
  ],
  [
    (s) => [s.requestOpenRecord({ table: 't', row_id: 'r', label: null }), s.ackOpenRecord(1)],
    { openRecordRequest: null, openRecordNonce: 1 },
  ],
])('overlays, panels and requests: %#', (steps, expected) => expect(after(steps)).toMatchObject(expected));
