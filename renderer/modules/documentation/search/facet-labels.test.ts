import { expect, test } from 'vitest';
import { with_present_labels } from './facet-labels.ts';

test('the documents of a renamed category count once, under its present label; a tag of the former name stays', () => {
  const counted = with_present_labels(
    [
      { dimension: 'category', value: 'Construction', doc_count: 6 },
      { dimension: 'category', value: 'Droit de la construction', doc_count: 2 },
      { dimension: 'tag', value: 'Construction', doc_count: 1 },
    ],
    { categories: [{ id: 'c', label: 'Droit de la construction' }], former: [{ id: 'c', label: 'Construction' }] },
  );
  expect(counted).toEqual([
    { dimension: 'category', value: 'Droit de la construction', doc_count: 8 },
    { dimension: 'tag', value: 'Construction', doc_count: 1 },
  ]);
});
