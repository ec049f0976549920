/*
 * Checks buttons in a real browser: what submits a form, how high they are in each density, how
 * icon buttons look, and how they behave when disabled, focused or under the pointer. Some tests
 * render `Button`; others put the result of `icon_button_classes` on a plain `button`, to test the
 * classes without the component. Colours are compared as the strings that `getComputedStyle`
 * returns.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button, type IconButtonOptions, icon_button_classes } from './button.tsx';
import { Icon } from './icons/icon.tsx';
import { Tooltip } from './tooltip.tsx';

/**
 * Written exactly as the browser reports computed colours, since the tests compare strings.
 */
const ACCENT = 'rgb(45, 89, 134)';
const ACCENT_SUBTLE = 'rgb(222, 233, 245)';
const ERROR_SUBTLE = 'rgb(235, 220, 217)';

test('only a submit button submits its form', async () => {
  // `preventDefault` keeps the browser from really submitting the form, which would load another
  // page in the middle of the test.
  const on_submit = vi.fn((event: SubmitEvent) => event.preventDefault());
  const screen = await render(
    <form ref={(form) => form?.addEventListener('submit', on_submit)}>
      <Button>Annuler</Button>
      <Button type="submit">Enregistrer</Button>
    </form>,
  );
  // A `button` without a type submits its form by default in HTML, so this click proves that
  // `Button` sets its own default.
  await screen.getByText('Annuler').click();
  expect(on_submit).not.toHaveBeenCalled();
  await screen.getByText('Enregistrer').click();
  expect(on_submit).toHaveBeenCalledOnce();
});

// The keys are also the ids of the rendered elements. In "xcompact" a row is 20 px high, so `md`
// is 20 + 4 = 24 and `lg` is 20 + 12 = 32, while `sm` is held at its minimum of 24. The `icon`
// button is given the size `lg` and must ignore it; the `row` one is given `sm` too, and `row`
// must win.
test.each([
  ['xcompact', { sm: 24, md: 24, lg: 32, field: 36, icon: 20, row: 16, frame: 31 }],
  ['compact', { sm: 24, md: 28, lg: 36, field: 40, icon: 20, row: 20, frame: 35 }],
  ['regular', { sm: 28, md: 32, lg: 40, field: 44, icon: 20, row: 24, frame: 39 }],
  ['comfy', { sm: 34, md: 38, lg: 46, field: 50, icon: 26, row: 28, frame: 43 }],
])('heights in the density %s', async (density, heights) => {
  const { container } = await render(
    <div data-density={density}>
      <Button id="sm" size="sm">
        Ouvrir
      </Button>
      <Button id="md">Ouvrir</Button>
      <Button id="lg" size="lg">
        Ouvrir
      </Button>
      <Button id="field" size="field">
        Ouvrir
      </Button>
      <Button id="icon" variant="icon" size="lg" aria-label="Ouvrir">
        <Icon.Eye />
      </Button>
      <button id="row" type="button" className={icon_button_classes({ row: true, sm: true })} />
      <div data-band="frame">
        <Button id="frame" variant="icon" aria-label="Fermer">
          <Icon.X />
        </Button>
      </div>
    </div>,
  );
  // An id that is not found yields undefined, which fails the comparison with a number.
  const measured = Object.keys(heights).map((id) => [
    id,
    container.querySelector(`#${id}`)?.getBoundingClientRect().height,
  ]);
  expect(Object.fromEntries(measured)).toEqual(heights);
});

// Being switched on in a row replaces the detached and destructive looks, border included, so the
// fourth row expects 0 px where the third expects 1 px. A tab ignores `active` and follows
// `data-state` alone.
test.each<[string, IconButtonOptions, string, { background: string; border: string }]>([
  ['a plain one', {}, '', { background: 'rgba(0, 0, 0, 0)', border: '0px' }],
  ['switched on in a row', { row: true, active: true }, '', { background: ACCENT_SUBTLE, border: '0px' }],
  [
    'detached and destructive',
    { row: true, detached: true, destructive: true },
    '',
    { background: ERROR_SUBTLE, border: '1px' },
  ],
  [
    'the same, switched on',
    { row: true, detached: true, destructive: true, active: true },
    '',
    { background: ACCENT_SUBTLE, border: '0px' },
  ],
  [
    'a tab that is not shown',
    { tab: true, active: true },
    'inactive',
    { background: 'rgba(0, 0, 0, 0)', border: '0px' },
  ],
  ['the tab that is shown', { tab: true }, 'active', { background: 'rgb(250, 250, 249)', border: '0px' }],
])('look of an icon button: %s', async (_, options, state, look) => {
  const { container } = await render(
    <button type="button" data-state={state} className={icon_button_classes(options)}>
      <Icon.Copy />
    </button>,
  );
  const style = getComputedStyle(container.querySelector('button') ?? container);
  expect({ background: style.backgroundColor, border: style.borderTopWidth }).toEqual(look);
});

test.each<[string, IconButtonOptions]>([
  ['of a frame', {}],
  ['of a toolbar', { sm: true }],
  ['of a tab strip', { tab: true }],
])('a switched-on icon button %s keeps its look under the pointer', async (_, options) => {
  // The `data-state` is there for the tab, which takes its switched-on look from it. Without
  // `transition: 'none'`, the colours read right after the hover could still be the old ones, and
  // a change would go unnoticed.
  const screen = await render(
    <button
      type="button"
      data-state="active"
      style={{ transition: 'none' }}
      className={icon_button_classes({ ...options, active: true })}
    >
      <Icon.Copy />
    </button>,
  );
  const button = screen.getByRole('button');
  const style = getComputedStyle(button.element());
  // The style object is live, so the values at rest must be copied out before the pointer moves.
  const rest = [style.backgroundColor, style.color];
  await button.hover();
  expect([style.backgroundColor, style.color]).toEqual(rest);
  expect(style.color).toBe(ACCENT);
});

test('a disabled button does not light up under the pointer', async () => {
  const screen = await render(
    <>
      <Button>Actif</Button>
      <Button disabled>Inactif</Button>
    </>,
  );
  // Returns a function, so that `expect.poll` can read the colour again while the transition runs.
  // The match is exact because "Actif" is also found inside "Inactif".
  const border_of = (name: string) => () =>
    getComputedStyle(screen.getByText(name, { exact: true }).element()).borderTopColor;
  await screen.getByText('Actif', { exact: true }).hover();
  await expect.poll(border_of('Actif')).toBe(ACCENT);
  // `force` skips the wait for an element that can receive the pointer, which a disabled button
  // may never become.
  await screen.getByText('Inactif').hover({ force: true });
  // Once the first button has lost its accent, the pointer is known to have moved away.
  await expect.poll(border_of('Actif')).not.toBe(ACCENT);
  expect(border_of('Inactif')()).not.toBe(ACCENT);
});

test('tooltips open on hover, on keyboard focus and over a disabled button', async () => {
  const screen = await render(
    <Tooltip.Provider delayDuration={0}>
      <Button variant="icon" aria-label="Filtrer" tooltip="Filtrer la vue" />
      <Button variant="icon" aria-label="Trier" tooltip="Trier la vue" disabled />
      <Button variant="icon" aria-label="Grouper" tooltip="" />
      <p className="mt-8">Ailleurs</p>
    </Tooltip.Provider>,
  );
  // A locator searches anew at each use, so this one serves for whichever tooltip is open, or for
  // none.
  const tooltip = screen.getByRole('tooltip');

  await userEvent.tab();
  await expect.element(tooltip).toHaveTextContent('Filtrer la vue');
  expect(document.activeElement).toHaveAttribute('aria-label', 'Filtrer');
  // Closes the first tooltip while its button keeps the focus, so that the next text can only come
  // from the hover.
  await userEvent.keyboard('{Escape}');
  await expect.element(tooltip).not.toBeInTheDocument();

  await screen.getByRole('button', { name: 'Trier' }).hover({ force: true });
  await expect.element(tooltip).toHaveTextContent('Trier la vue');

  await screen.getByText('Ailleurs').hover();
  // Moves the pointer once more within the paragraph, so that a movement also takes place after it
  // has left the button.
  await screen.getByText('Ailleurs').hover({ position: { x: 1, y: 1 } });
  await expect.element(tooltip).not.toBeInTheDocument();
  // An empty tooltip makes `Button` return the bare button, without any tooltip around it. The
  // previous one must be gone first, or this check would find it.
  await screen.getByRole('button', { name: 'Grouper' }).hover();
  await expect.element(tooltip).not.toBeInTheDocument();
});

test('a button that its own press disables keeps the focus, does nothing meanwhile, and loses it to nobody', async () => {
  const on_press = vi.fn();
  const on_submit = vi.fn((event: SubmitEvent) => event.preventDefault());
  // Both renders give the same tree, so React updates the existing button and its focus can
  // survive. The inline `ref` runs again on each render, but adding the same listener twice
  // registers it only once.
  const form = (disabled: boolean) => (
    <form ref={(element) => element?.addEventListener('submit', on_submit)}>
      <Button type="submit" disabled={disabled} onClick={on_press}>
        Envoyer
      </Button>
      <Button>Annuler</Button>
    </form>
  );
  const screen = await render(form(false));
  const send = screen.getByRole('button', { name: 'Envoyer' });
  await userEvent.tab();
  // Disabled by a new render instead of a click, so both call counts are still zero when the keys
  // are pressed.
  await screen.rerender(form(true));
  // Enter, then Space: the two keys that press a focused button.
  await userEvent.keyboard('{Enter} ');
  await expect.element(send).toHaveFocus();
  // While it has the focus, the button is disabled through `aria-disabled`, since a natively
  // disabled one could not be relied on to keep it.
  await expect.element(send).toHaveAttribute('aria-disabled', 'true');
  expect([on_press, on_submit].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);

  await userEvent.tab();
  await expect.element(screen.getByRole('button', { name: 'Annuler' })).toHaveFocus();
  // The native `disabled` is expected only once the focus has moved on.
  await expect.element(send).toBeDisabled();
});
