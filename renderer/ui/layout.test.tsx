/*
 * Checks layout helpers in a real browser, by computed styles and measured rectangles rather than
 * by class names, since the outcome depends on how the stylesheet resolves them. Small components
 * such as Measured and Revealed give a hook or class helper the markup it needs. The hover tests
 * depend on where the pointer is, and the last one changes the page's shared style rules for a
 * moment and puts them back.
 */
import { Popover } from 'radix-ui';
import { Fragment, useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { icon_button_classes } from './button.tsx';
import { useContainerWidth } from './container-width.ts';
import { with_escape_capture } from './escape-capture.ts';
import { type HoverRevealOptions, hover_reveal_classes } from './hover-reveal.ts';
import { ROW_PANEL_BLEED_CLASSES } from './overlay-frame.tsx';
import { has_renderable_content } from './renderable-content.ts';
import { TRANSPOSED_SHEET_CLASSES } from './sheet-classes.ts';
import { sticky_footer_classes, sticky_header_classes } from './sticky-classes.ts';

/**
 * While `present` is false the ref stays null, so the hook has to notice an element that appears
 * after the first render.
 */
function Measured({ present, width }: { present: boolean; width: number }) {
  const ref = useRef<HTMLDivElement>(null);
  const measured = useContainerWidth(ref);
  return (
    <>
      {present && <div ref={ref} style={{ width }} />}
      <output>{measured}</output>
    </>
  );
}

// Infinity is the width before there is anything to measure, and 400.5 shows that fractions are
// not rounded.
test('a container is measured when it appears, and keeps its width while hidden', async () => {
  const screen = await render(<Measured present={false} width={400.5} />);
  const output = screen.getByRole('status');
  await expect.element(output).toHaveTextContent('Infinity');
  await screen.rerender(<Measured present width={400.5} />);
  await expect.element(output).toHaveTextContent('400.5');
  await screen.rerender(<Measured present width={300} />);
  await expect.element(output).toHaveTextContent('300');
  // A width of 0 plays the part of a hidden container: the last real width, 300, must remain.
  await screen.rerender(<Measured present width={0} />);
  await expect.element(output).toHaveTextContent('300');
});

/**
 * The paragraph outside the row gives the pointer a place to go where the row is not hovered. The
 * `group` class on the row lets the button's classes react to the row's state.
 */
function Revealed({ options, disabled }: { options?: HoverRevealOptions; disabled?: boolean }) {
  return (
    <>
      <p>Ailleurs</p>
      <div className="group flex">
        <span>Ligne</span>
        <button
          type="button"
          disabled={disabled}
          className={`${icon_button_classes({ row: true })} ${hover_reveal_classes(options)}`}
        >
          Supprimer
        </button>
      </div>
    </>
  );
}

test('a row button shows while its row is hovered or focused', async () => {
  const screen = await render(<Revealed options={{ pointerEvents: true, transition: false }} />);
  // A computed style is live: this one object is read again after each move of the pointer or
  // focus. With `transition: false` the values change at once, so no polling is needed.
  const style = getComputedStyle(screen.getByText('Supprimer').element());
  expect([style.opacity, style.pointerEvents]).toEqual(['0', 'none']);
  await screen.getByText('Ligne').hover();
  expect([style.opacity, style.pointerEvents]).toEqual(['1', 'auto']);
  // The pointer leaves first, so that the opacity after Tab can come from the focus alone.
  await screen.getByText('Ailleurs').hover();
  expect(style.opacity).toBe('0');
  await userEvent.tab();
  expect(style.opacity).toBe('1');
});

test('a disabled row button stays hidden too, and shows dimmed', async () => {
  const screen = await render(<Revealed disabled options={{ transition: false }} />);
  const style = getComputedStyle(screen.getByText('Supprimer').element());
  // The pointer may still be over the row from an earlier test, so it is moved away before the
  // hidden state is read.
  await screen.getByText('Ailleurs').hover();
  expect(style.opacity).toBe('0');
  await screen.getByText('Ligne').hover();
  expect(style.opacity).toBe('0.6');
});

test('Escape stays with the field that captures it', async () => {
  const on_escape = vi.fn();
  const screen = await render(
    <Popover.Root defaultOpen>
      <Popover.Trigger>Ouvrir</Popover.Trigger>
      <Popover.Content onEscapeKeyDown={with_escape_capture(on_escape)}>
        <div data-captures-escape="true">
          <input aria-label="Recherche" />
        </div>
        <input aria-label="Nom" />
      </Popover.Content>
    </Popover.Root>,
  );
  // The first Escape is pressed inside the `data-captures-escape` element, the second in a field
  // beside it, and just the second closes the popover.
  await screen.getByLabelText('Recherche').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).toBeVisible();
  await screen.getByLabelText('Nom').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // The handler ran for both presses: capturing Escape keeps the popover open but does not silence
  // the callback.
  expect(on_escape).toHaveBeenCalledTimes(2);
});

test('a sheet runs to the edges of its row panel, and to the top only when it comes first', async () => {
  // The top border takes its width from `--sheet-top-rule`, so the computed border width shows
  // which value reaches each sheet.
  const sheet = (
    <div className={TRANSPOSED_SHEET_CLASSES.racine}>
      <section style={{ borderTop: 'var(--sheet-top-rule) solid', height: 20 }} />
    </div>
  );
  const { container } = await render(
    <div className={`${ROW_PANEL_BLEED_CLASSES.enveloppe} w-[200px]`}>
      {sheet}
      {sheet}
      <div className={ROW_PANEL_BLEED_CLASSES.coupure}>{sheet}</div>
    </div>,
  );
  // Insets are counted from the panel's left edge, which makes them independent of where the panel
  // lies on the page.
  const panel = container.firstElementChild?.getBoundingClientRect();
  const sheets = [...container.querySelectorAll('section')].map((section) => ({
    inset: section.getBoundingClientRect().left - (panel?.left ?? 0),
    rule: getComputedStyle(section).borderTopWidth,
  }));
  // The first sheet has no rule because it touches the panel's top; the second needs one to part
  // it from the first. The third, inside `coupure`, stays 8px from the edge and keeps its rule
  // although it is the first child there.
  expect(sheets).toEqual([
    { inset: 0, rule: '0px' },
    { inset: 0, rule: '1px' },
    { inset: 8, rule: '1px' },
  ]);
  expect(container.querySelector('section')?.getBoundingClientRect().top).toBe(panel?.top);
});

test.each(['menu', 'panel'] as const)('header and footer of a %s stay at its edges while it scrolls', async (kind) => {
  // The padding differs by kind, and the header and footer have to cover it to reach the edges.
  const { container } = await render(
    <div className={`h-[120px] w-[200px] overflow-y-auto ${kind === 'menu' ? 'p-1' : 'p-3'}`}>
      <header className={sticky_header_classes(kind)}>Titre</header>
      <div className="h-[400px]" />
      <footer className={sticky_footer_classes(kind)}>Pied</footer>
    </div>,
  );
  const box = container.firstElementChild;
  const rect = (selector: string) => container.querySelector(selector)?.getBoundingClientRect();
  // The start, the middle and the end: 1000 is more than the content allows, so the browser stops
  // at the last position.
  for (const scrolled of [0, 150, 1000]) {
    box?.scrollTo(0, scrolled);
    expect(rect('header')?.top).toBe(box?.getBoundingClientRect().top);
    expect(rect('footer')?.bottom).toBe(box?.getBoundingClientRect().bottom);
    // `clientWidth` includes the padding but not a scrollbar, so equality means that the header
    // covers the full inner width.
    expect(rect('header')?.width).toBe(box?.clientWidth);
  }
});

// React draws the number 0 but nothing for null, undefined, false or an empty string, so a plain
// truthiness test would get 0 wrong.
test.each([
  ['nothing in a list', [null, false, ''], false],
  ['a fragment of nothing', <Fragment key="fragment">{[undefined, '']}</Fragment>, false],
  ['the number 0', 0, true],
  ['an element in a list', [null, <i key="element" />], true],
])('%s', (_, node, shown) => expect(has_renderable_content(node)).toBe(shown));

test('without hover a row button always shows, unless only a mouse needs it', async () => {
  const screen = await render(
    <>
      <button type="button" className={hover_reveal_classes({ overlay: true, transition: false })}>
        Ouvrir
      </button>
      <button type="button" className={hover_reveal_classes({ inerte_sans_survol: true, transition: false })}>
        Retirer
      </button>
    </>,
  );
  // Read before the rules change, yet still right afterwards, because computed styles are live.
  const styles = ['Ouvrir', 'Retirer'].map((name) => getComputedStyle(screen.getByText(name).element()));
  // Emulating touch would disable hover in this browser tab permanently, and so for every later test file.
  const rules = [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => rule instanceof CSSMediaRule)
    .filter((rule) => rule.conditionText === '(hover: none)');
  // With 'all' the rules written for devices without hover apply here too. The rule objects are
  // kept in `rules`, because their condition no longer matches the filter once it is changed.
  for (const rule of rules) rule.media.mediaText = 'all';
  try {
    expect(styles.map((style) => [style.opacity, style.pointerEvents])).toEqual([
      ['1', 'auto'],
      ['0', 'none'],
    ]);
  } finally {
    // Restored even when the expectation fails: the stylesheets belong to the page, and later
    // tests rely on hover.
    for (const rule of rules) rule.media.mediaText = '(hover: none)';
  }
});
