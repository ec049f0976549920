/*
 * Checks in a real browser what popovers and tags do with focus, keys and clicks. The popover
 * tests follow the focus: into the content on opening, then back to what opened it, or to wherever
 * the user clicked. The tag tests check that its two buttons act apart from each other and from
 * the row around them, and measure by hit-testing how far the remove button reaches. The expected
 * names are French, so a test that changes the locale has to put it back.
 */
import { useRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { Popover } from './popover.tsx';
import { Tag } from './tag.tsx';

test('a popover in a popover closes alone, and a field may keep Escape to itself', async () => {
  const screen = await render(
    <Popover.Root>
      <Popover.Trigger>Premier</Popover.Trigger>
      <Popover.Content aria-label="Dehors">
        <input aria-label="Recherche" data-captures-escape="true" />
        <Popover.Root>
          <Popover.Trigger>Second</Popover.Trigger>
          <Popover.Content aria-label="Dedans">
            <button type="button">Bouton</button>
          </Popover.Content>
        </Popover.Root>
      </Popover.Content>
    </Popover.Root>,
  );
  const [outer, inner] = [screen.getByLabelText('Dehors'), screen.getByLabelText('Dedans')];
  await screen.getByText('Premier').click();
  await expect.element(screen.getByLabelText('Recherche')).toHaveFocus();
  // The focused field carries `data-captures-escape`, so this Escape leaves the popover open.
  await userEvent.keyboard('{Escape}');
  await expect.element(outer).toBeVisible();

  await screen.getByText('Second').click();
  await expect.element(screen.getByText('Bouton')).toHaveFocus();
  // Focus is now on a button without that attribute: one Escape closes the inner popover only, and
  // the next one, pressed from its trigger, closes the outer.
  await userEvent.keyboard('{Escape}');
  await expect.element(inner).not.toBeInTheDocument();
  await expect.element(screen.getByText('Second')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(outer).not.toBeInTheDocument();
  await expect.element(screen.getByText('Premier')).toHaveFocus();
});

function AnchoredPopover() {
  // No `Popover.Trigger` is rendered here: a plain button sets the state and the paragraph only
  // gives the position. The focus therefore has to find its way back to the opener without a
  // trigger.
  const anchor = useRef<HTMLParagraphElement>(null);
  const [open, set_open] = useState(false);
  return (
    <>
      <button type="button" onClick={() => set_open(true)}>
        Ouvrir
      </button>
      <input aria-label="Ailleurs" />
      <p ref={anchor} style={{ margin: '200px 20px', width: 300 }}>
        Ancre
      </p>
      <Popover.Root open={open} onOpenChange={set_open} anchorRef={anchor}>
        <Popover.Content align="start" aria-label="Bulle">
          <button type="button">Bouton</button>
        </Popover.Content>
      </Popover.Root>
    </>
  );
}

test('a popover stands against its anchor and returns the focus, unless the user has gone elsewhere', async () => {
  const screen = await render(<AnchoredPopover />);
  const bubble = screen.getByLabelText('Bulle');
  await screen.getByText('Ouvrir').click();
  await expect.element(screen.getByText('Bouton')).toHaveFocus();
  const anchor_box = screen.getByText('Ancre').element().getBoundingClientRect();
  const box = bubble.element().getBoundingClientRect();
  // `align="start"` lines up the left edges, and the 4 is the default `sideOffset` of the content.
  expect([box.left, box.top]).toEqual([anchor_box.left, anchor_box.bottom + 4]);
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByText('Ouvrir')).toHaveFocus();

  // Enter reaches "Ouvrir" only because the focus has just come back to it, so this also reopens
  // the popover.
  await userEvent.keyboard('{Enter}');
  await expect.element(bubble).toBeVisible();
  // An interaction outside makes the panel forget its opener, so closing must not pull the focus
  // away from the clicked field.
  await screen.getByLabelText('Ailleurs').click();
  await expect.element(bubble).not.toBeInTheDocument();
  await expect.element(screen.getByLabelText('Ailleurs')).toHaveFocus();
});

// The last column is the expected accessible name. With a header, its title wins over the
// trigger's text; plain text content falls back on the trigger.
test.each([
  ['its title', <Popover.Header key="header">Accès</Popover.Header>, 'Accès'],
  ['the button that opened it', 'Trois personnes', 'Partager'],
])('without a name of its own a popover is called by %s', async (_, content, name) => {
  const screen = await render(
    <Popover.Root defaultOpen>
      <Popover.Trigger id="share">Partager</Popover.Trigger>
      <Popover.Content>{content}</Popover.Content>
    </Popover.Root>,
  );
  await expect.element(screen.getByRole('dialog')).toHaveAccessibleName(name);
});

test('opening and removing a tag are separate actions', async () => {
  // Each spy is wired to show one kind of leak: the wrong button's action, or a click that bubbles
  // up to the row.
  const on_activate = vi.fn();
  const on_remove = vi.fn();
  const on_row_click = vi.fn();
  const screen = await render(
    // biome-ignore lint/a11y: stands for a table row that opens on a click
    <div onClick={on_row_click}>
      <Tag onActivate={(event) => on_activate(event.button)} onRemove={on_remove}>
        Claire Morvan
      </Tag>
    </div>,
  );
  const label = screen.getByRole('button', { name: 'Claire Morvan' });
  const remove = screen.getByRole('button', { name: "Retirer l'étiquette" });

  await userEvent.keyboard('{Tab}');
  await expect.element(label).toHaveFocus();
  await userEvent.keyboard('{Tab}{Enter}');
  await remove.click();
  // One call from Enter and one from the click, each without arguments: the event is not handed on
  // to `onRemove`.
  expect(on_remove.mock.calls).toEqual([[], []]);
  expect(on_activate).not.toHaveBeenCalled();
  expect(on_row_click).not.toHaveBeenCalled();

  const tag_box = label.element().parentElement?.getBoundingClientRect() ?? new DOMRect();
  // A point 2 px inside the tag's corner already belongs to the label, so the edge of the tag
  // opens it too.
  expect(document.elementFromPoint(tag_box.left + 2, tag_box.top + 2)).toBe(label.element());
  await label.click();
  await label.click({ button: 'middle' });
  await label.click({ button: 'right' });
  // The left button gives 0 and the middle one 1; the right button must not activate the tag.
  expect(on_activate.mock.calls).toEqual([[0], [1]]);

  set_locale('en');
  // The locator looks for the French name, so it stops matching once the label is translated.
  await expect.element(remove).not.toBeInTheDocument();
  // The locale is shared by the tests of this file, and the later ones would otherwise run in
  // English.
  set_locale('fr');
});

// `reach` is the full height of the pressable area, centred on the button. In the compact case it
// is 22 px for a row of 20, so it goes past the row by 1 px on each side.
test.each([
  { size: 'default', row_height: 28, reach: 24 },
  { size: 'compact', row_height: 20, reach: 22 },
] as const)('the remove button of a $size tag can be pressed beside its glyph', async ({ size, row_height, reach }) => {
  const on_remove = vi.fn();
  const screen = await render(
    <div style={{ '--row-h': `${row_height}px`, padding: 40 } as React.CSSProperties}>
      <Tag size={size} onRemove={on_remove}>
        cession
      </Tag>
    </div>,
  );
  const button = screen.getByRole('button').element();
  const box = button.getBoundingClientRect();
  const middle = { x: box.left + box.width / 2, y: box.top + box.height / 2 };
  const hits = (x: number, y: number) => document.elementFromPoint(x, y) === button;
  expect([hits(box.left - 3, middle.y), hits(box.left + 19, middle.y)]).toEqual([true, true]);
  // For a reach of 24 the area ends 12 px above the middle: 11 px up still hits the button, 13 px
  // up misses it.
  expect([hits(middle.x, middle.y - reach / 2 + 1), hits(middle.x, middle.y - reach / 2 - 1)]).toEqual([true, false]);
});
