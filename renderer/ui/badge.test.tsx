/*
 * Checks in a real browser how badges and tags look, by reading computed styles and measured
 * sizes. `draw` renders one badge and reduces its style to a few facts, which the table of looks
 * compares row by row. The density and ellipsis tests render their own markup, because they need a
 * container around the component.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Badge, type BadgeProps } from './badge.tsx';
import { Tag } from './tag.tsx';

async function draw(properties: BadgeProps) {
  const { container } = await render(<Badge {...properties}>Traité</Badge>);
  const badge = container.querySelector<HTMLElement>('[data-slot="badge"]');
  if (!badge) throw new Error('no badge');
  const { backgroundColor, borderTopStyle, color, height } = getComputedStyle(badge);
  // The movement is looked up on `::after`, where the animation runs, and not on the badge itself.
  const after = getComputedStyle(badge, '::after');
  return {
    badge,
    look: `${borderTopStyle}, ${height}`,
    transparent: backgroundColor === 'rgba(0, 0, 0, 0)',
    readable: color !== 'rgb(255, 255, 255)',
    moving: after.animationName === 'badge-process',
  };
}

test('a badge without properties is neutral and soft', async () => {
  const { badge } = await draw({ icon: null });
  expect(badge.dataset).toMatchObject({ tone: 'neutral', size: 'default' });
  // The text is the only child node: an icon of null must leave no element behind.
  expect(badge.childNodes).toHaveLength(1);
});

// A row names only the facts that matter to it, since `toMatchObject` ignores the others. A
// `readable` of false means pure white text, as on a solid badge.
test.each<[string, BadgeProps, Partial<Awaited<ReturnType<typeof draw>>>]>([
  ['soft', { tone: 'info' }, { look: 'solid, 22px', transparent: false, moving: false }],
  ['solid', { variant: 'solid' }, { transparent: false, readable: false }],
  ['proposed', { state: 'proposed' }, { look: 'dashed, 22px', transparent: true, readable: true }],
  ['solid and proposed', { variant: 'solid', state: 'proposed' }, { transparent: true, readable: true }],
  ['waiting', { processState: 'pending' }, { look: 'dashed, 22px', transparent: false, moving: false }],
  ['running', { processState: 'running' }, { look: 'solid, 22px', moving: true }],
])('look of a badge: %s', async (_, properties, expected) => {
  expect(await draw(properties)).toMatchObject(expected);
});

// The height is the row height less 4 px, but at least 18 px. With rows of 20 px, "xcompact" would
// give 16 and is raised to 18; rows of 24 px give 20.
test.each([
  ['xcompact', 18],
  ['compact', 20],
  ['regular', 24],
  ['comfy', 30],
])('a compact badge in the density %s is %i px high', async (density, height) => {
  const { getByText } = await render(
    <div data-density={density}>
      <Badge size="compact">Traité</Badge>
    </div>,
  );
  expect(getByText('Traité').element().getBoundingClientRect().height).toBe(height);
});

test.each([false, true])('a long tag ends in an ellipsis inside its container (button: %s)', async (is_button) => {
  const screen = await render(
    <div style={{ width: 120 }}>
      <Tag onActivate={is_button ? () => {} : undefined} onRemove={() => {}}>
        Société civile immobilière des Grands Chênes
      </Tag>
    </div>,
  );
  expect(screen.container.querySelector('[data-slot="tag"]')?.getBoundingClientRect().width).toBe(120);
  const label = screen.getByText('Société civile').element();
  // `textOverflow` reads "ellipsis" even when the text fits, so the widths are compared too, to
  // prove that it is cut.
  expect([getComputedStyle(label).textOverflow, label.scrollWidth > label.clientWidth]).toEqual(['ellipsis', true]);
});
