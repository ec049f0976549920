/*
 * Runs the shell's hooks inside the real provider in a browser and checks what a user would
 * notice: the stored appearance, where documents open, and when closing a tab is held back.
 * Changes go through `act`, so that `result.current` shows the state after them. Each `renderHook`
 * mounts a provider of its own, while `localStorage` and the registered document renderer are
 * shared by the tests.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { hold_input, type UnsavedState } from '#renderer/ui/unsaved-input.ts';
import { APPEARANCE_KEY, DEFAULT_APPEARANCE } from './appearance.ts';
import { register_document_tab, useOpenDocumentTab } from './document-tabs.ts';
import { useAppearance, useSettingsOverlay, useWorkspaceTabs } from './shell-accessors.ts';
import { ShellProvider } from './shell-provider.tsx';

const wrapper = ShellProvider;
const stored = () => JSON.parse(localStorage.getItem(APPEARANCE_KEY) ?? '');
afterEach(() => localStorage.removeItem(APPEARANCE_KEY));

// In the first row "violet", the 3 and the unknown `x` are dropped, while the accent and the
// density are kept. The other two rows, a stored null and a text that cannot be parsed, leave
// nothing but the defaults.
test.each([
  ['{"ramp":"violet","accent":"green","density":"comfy","dateFormat":3,"x":1}', { accent: 'green', density: 'comfy' }],
  ['null', {}],
  ['{"ramp":', {}],
])('the stored appearance %s is cleaned, and changes are stored', async (text, kept) => {
  // Must precede the render, as the provider reads the stored text for its first state and then
  // writes the cleaned one back.
  localStorage.setItem(APPEARANCE_KEY, text);
  const { result, act } = await renderHook(useAppearance, { wrapper });
  expect(stored()).toEqual({ ...DEFAULT_APPEARANCE, ...kept });
  await act(() => result.current.setAppearance({ ramp: 'lin' }));
  expect(stored()).toEqual({ ...DEFAULT_APPEARANCE, ...kept, ramp: 'lin' });
});

test('a document opens in the active tab, whose history leads back, or in a tab of its own', async () => {
  register_document_tab(({ id }) => `reader of ${id}`);
  // Both hooks run in one component, so `open` and `tabs` belong to the same provider.
  const { result, act } = await renderHook(() => ({ ...useOpenDocumentTab(), ...useWorkspaceTabs() }), { wrapper });
  // No tab is active yet, so this one opens a tab despite `newTab: false`. The second call
  // navigates that tab, which keeps the id `document:1` under the key `document:2`. The blank
  // title becomes "Document" in its history.
  await act(() => result.current.open({ id: '1', title: ' ' }, { newTab: false }));
  await act(() => result.current.open({ id: '2', title: ' Bail ' }, { newTab: false }));
  await act(() => result.current.open({ id: '3', title: 'Acte' }, { newTab: true }));
  expect(result.current.tabs).toMatchObject([
    { id: 'document:1', key: 'document:2', title: 'Bail', content: 'reader of 2', back: [{ title: 'Document' }] },
    { id: 'document:3', moduleId: 'documentation' },
  ]);
});

test('a tab closes once its last value is saved; what was typed or refused in it is asked about first', async () => {
  const { result, act } = await renderHook(useWorkspaceTabs, { wrapper });
  // A function, because `result.current` is replaced on each render.
  const ids = () => result.current.tabs.map(({ id }) => id);
  for (const id of ['a', 'b']) await act(() => result.current.openTab({ id, title: id, content: null }));
  const question = page.getByRole('dialog');

  // `read` looks at this variable on each call, so assigning to it plays the progress of the
  // saving. The hold is released at the end, or it would reach into later tests.
  let state: UnsavedState = 'saving';
  onTestFinished(hold_input({ place: 'a', read: () => state }));
  // Input held in a does not stand in the way of closing b.
  await act(() => result.current.closeTab('b'));
  expect(ids()).toEqual(['a']);
  await act(() => result.current.closeTab('a'));
  expect(ids()).toEqual(['a']);
  // The value was refused while the closing waited, so the question appears. Choosing to go on
  // editing drops the held closing.
  state = 'typed';
  await question.getByRole('button', { name: 'Continuer à modifier' }).click();
  await expect.element(question).not.toBeInTheDocument();
  expect(ids()).toEqual(['a']);

  state = 'saving';
  await act(() => result.current.closeTab('a'));
  // Once the value is saved, the waiting action goes on by itself at the next look, without a
  // question.
  state = null;
  await expect.poll(ids).toEqual([]);
  expect(question.query()).toBeNull();
});

test('an accessor used outside the provider throws an error with its name', async () => {
  await expect(renderHook(useSettingsOverlay)).rejects.toThrow(/^useSettingsOverlay doit être utilisé à l'intérieur/);
});
