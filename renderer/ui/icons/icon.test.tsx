/*
 * Renders the drawings in a real browser and checks what reaches the DOM: the stroke width and
 * transform computed from the optical metrics, which props a caller can override, and whether each
 * drawing fits its 24-unit box.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { Icon } from './icon.tsx';

function svg_in(container: Element): SVGSVGElement {
  const svg = container.querySelector('svg');
  if (!svg) throw new Error('nothing drawn');
  return svg;
}

// The expected stroke is 1.6 × weight / scale, rounded to four decimals. ListTree has scale 1 but
// weight 1.08, giving 1.728, and still gets a group because either correction adds one. Check has
// neither, so no group is found and the transform is undefined.
test.each([
  { key: 'Check', stroke: '1.6', transform: undefined },
  { key: 'User', stroke: '1.6473', transform: 'translate(12 12) scale(1.049) translate(-12 -12)' },
  { key: 'ListTree', stroke: '1.728', transform: 'translate(12 12) scale(1) translate(-12 -12)' },
  { key: 'Refresh', stroke: '1.9817', transform: 'translate(12 12) scale(0.872) translate(-12 -12)' },
  { key: 'Restore', stroke: '1.3088', transform: 'translate(12 12) scale(1.132) translate(-12 -12)' },
] as const)('$key is corrected for its optical weight', async ({ key, stroke, transform }) => {
  const Glyph = Icon[key];
  const { container } = await render(<Glyph />);
  const svg = svg_in(container);
  expect(svg.getAttribute('stroke-width')).toBe(stroke);
  expect(svg.querySelector('g[transform]')?.getAttribute('transform')).toBe(transform);
});

test('callers change the size, the stroke and the label, never the drawing', async () => {
  const plain = svg_in((await render(<Icon.Search />)).container);
  expect(plain.getAttribute('aria-hidden')).toBe('true');
  expect(plain.getBoundingClientRect().width).toBe(24);

  // Spread from a variable, since TypeScript would reject these props if written out. `glyph` sets
  // its own key and shapes after the caller's props, so both are ignored.
  const foreign = { glyph: 'Refresh', children: <path d="M0 0h24" /> };
  const { container, getByRole } = await render(
    <Icon.Search aria-label="Rechercher" className="size-4" strokeWidth={2} {...foreign} />,
  );
  const changed = svg_in(container);
  expect(getByRole('img', { name: 'Rechercher' }).element()).toBe(changed);
  expect(changed.hasAttribute('aria-hidden')).toBe(false);
  expect(changed.getBoundingClientRect().width).toBe(16);
  expect(changed.getAttribute('stroke-width')).toBe('2');
  expect(changed.innerHTML).toBe(plain.innerHTML);
});

test('82 drawings, each under its own name and inside its box', async () => {
  const glyphs = Object.entries(Icon);
  expect(glyphs).toHaveLength(82);
  const { container } = await render(glyphs.map(([key, Glyph]) => <Glyph key={key} data-key={key} />));
  for (const [key, Glyph] of glyphs) {
    expect(Glyph).toHaveProperty('displayName', `Icon.${key}`);
    const svg = container.querySelector<SVGSVGElement>(`[data-key="${key}"]`);
    const box = svg?.getBBox();
    // `getBBox` leaves out the stroke, half of which lies outside the path: a width of 1.6 needs a
    // margin of at least 0.8 on all four sides.
    const edge = Number(svg?.getAttribute('stroke-width')) / 2;
    expect(box?.width, key).toBeGreaterThan(0);
    const edges = box && [box.x, box.y, 24 - box.x - box.width, 24 - box.y - box.height];
    expect(Math.min(...(edges ?? [])), key).toBeGreaterThanOrEqual(edge);
  }
});
