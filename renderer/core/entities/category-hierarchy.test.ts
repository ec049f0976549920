/*
 * Checks the lookups, walks and counts on a small graph, then both limits on generated ones. Sets
 * are spread into arrays so that the order of the visit is compared too.
 */
import { expect, test } from 'vitest';
import { ancestors_of, children_of, count_with_descendants, descendants_of, parents_of } from './category-hierarchy.ts';

const edge = (parent: unknown, child: unknown) => ({ parent_id: String(parent), child_id: String(child) });

test('a walk reaches each category once, level by level, through diamonds, duplicates and cycles', () => {
  const edges = ['ab', 'bd', 'ac', 'cd', 'cd', 'da'].map(([parent, child]) => edge(parent, child));
  expect([parents_of(edges, 'd'), children_of(edges, 'a')]).toEqual([[...'bcc'], [...'bc']]);
  expect([...descendants_of(edges, 'a')]).toEqual([...'bcd']);
  expect([...ancestors_of(edges, 'b')]).toEqual([...'adc']);

  const nodes = [
    { id: 'a', label: 'Baux' },
    { id: 'b', label: 'Vide' },
    { id: 'd', label: 'Ventes' },
  ];
  // Label counts 2 for a and 5 for d make 7. Category b has no count and c no node, so both add 0.
  expect(
    count_with_descendants(
      edges,
      nodes,
      new Map([
        ['Baux', 2],
        ['Ventes', 5],
      ]),
      'a',
    ),
  ).toBe(7);
});

test('a walk stops at its limits of depth and size', () => {
  // The chain is too deep but small enough, the fan too large but one level deep, so each meets a
  // single limit.
  const chain = Array.from({ length: 1100 }, (_, index) => edge(index, index + 1));
  const fan = Array.from({ length: 5100 }, (_, index) => edge(0, index + 1));
  expect([chain, fan].map((edges) => descendants_of(edges, '0').size)).toEqual([1024, 5000]);
});
