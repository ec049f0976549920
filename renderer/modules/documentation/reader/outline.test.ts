/*
 * Checks how outlines are built from passages and from headings, and which breadcrumb a scroll
 * position gives.
 */
import { expect, test } from 'vitest';
import { outline_from_chunk_paths, outline_from_headings } from './outline.ts';
import { breadcrumb_at } from './reading-position.ts';

/**
 * The empty title is dropped, so the second and third rows both count for B. A takes the lowest
 * page below it, 2, but counts just the first row.
 */
const ROWS = [
  { heading_path: ['A'], page: 4 },
  { heading_path: ['A', '', 'B'], page: null },
  { heading_path: ['A', 'B'], page: 2 },
  { heading_path: null, page: 1 },
];

test('sections count their own passages and start on the first page of their subsections', () => {
  expect(outline_from_chunk_paths(ROWS)).toMatchObject({
    nodes: [
      { label: 'A', depth: 0, count: 1, page: 2 },
      { label: 'B', depth: 1, count: 2, page: 2 },
    ],
    degradedChunks: 1,
  });
  // The entry with an empty path must vanish, and C, which has no passage, must keep a zero count.
  const headings = [[], ['A'], ['C']].map((heading_path) => ({ heading_path, title: 'T', has_body: false }));
  expect(outline_from_headings(headings, ROWS).nodes).toMatchObject([
    { path: ['A'], count: 1, page: 2, structural: true },
    { path: ['C'], count: 0, page: null },
  ]);
});

// The headings lie at 100 to 500 with an allowance of 8 pixels: at 292 the line is 300 and C is
// reached, at 291 it is not.
test.each([
  [0, 'A'],
  [291, 'AB'],
  [292, 'ABC'],
  [400, 'BCD'],
  [900, 'AE'],
])('scrolled to %i the reader is under %s', (scroll, path) => {
  const headings = [1, 2, 3, 4, 2].map((level, at) => ({ level, text: 'ABCDE'.charAt(at), top: 100 * (at + 1) }));
  expect(breadcrumb_at(headings, scroll).join('')).toBe(path);
});
