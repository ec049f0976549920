import { expect, test } from 'vitest';
import { erase_leaders } from './leaders.ts';

const [WIDTH, MARGIN] = [80, 8];
const SHADES: Record<string, number> = { '#': 0, x: 190, '~': 205, ' ': 255 };

/** On a page of 100 dots an inch. "x" is pale ink, "~" the blur of a coarse scan. */
function erase(rows: string[]): string[] {
  const page = Array.from({ length: rows.length + 2 * MARGIN }, (_, row) => (rows[row - MARGIN] ?? '').padEnd(WIDTH));
  const pixels = Uint8Array.from([...page.join('')].map((sign) => SHADES[sign] ?? 255));
  erase_leaders({ width: WIDTH, height: page.length, pixels }, 100);
  const signs = Array.from(pixels, (shade) => Object.keys(SHADES).find((sign) => SHADES[sign] === shade)).join('');
  return rows.map((_, row) => signs.slice((row + MARGIN) * WIDTH, (row + MARGIN + 1) * WIDTH).trimEnd());
}

test('dots that lead to a figure are erased, up to what stands at their ends', () => {
  const leader = '  ##   ##    ##   ##   ##  ##   ##   ##   ##  ';
  const [upper, lower] = [`#####${leader}####  ##`, `#   #${leader}   #  ##`];
  const blank = ' '.repeat(leader.length);
  expect(erase([upper, lower])).toEqual([upper.replace(leader, blank), lower.replace(leader, blank)]);
  const blurred = `#####${leader.replaceAll(' ', '~')}#####`;
  expect(erase([blurred])).toEqual([blurred.replaceAll('~##~', '~  ~')]);
});

test.each([
  ['an ellipsis', ['#####  #  #  #  #####']],
  ['dots at uneven distances', ['#  #        #   #        #  #       #   #']],
  ['the dots of "1.1.1.1.1.1"', [...Array(6).fill(' #    '.repeat(9)), ' #  # '.repeat(9)]],
  ['the dots of many an "i"', ['#  '.repeat(9), '', ...Array(5).fill('#  '.repeat(9))]],
  ['a shaded field', Array.from({ length: 9 }, (_, row) => (row % 2 ? '' : '#  '.repeat(9)))],
  ['a rule of fine dots', ['# '.repeat(30)]],
  ['pale text', ['x#xx'.repeat(12)]],
])('%s: all stays', (_what, rows) => {
  expect(erase(rows)).toEqual(rows.map((row) => row.trimEnd()));
});
