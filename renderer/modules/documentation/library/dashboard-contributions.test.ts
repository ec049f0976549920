import { expect, test } from 'vitest';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import {
  apply_widget_columns,
  DOCUMENTATION_OFFERED_BLOCKS,
  DOCUMENTATION_WIDGETS,
} from './dashboard-contributions.ts';

test('every declared block resolves to a view of the documents and is offered', () => {
  expect(DOCUMENTATION_WIDGETS.map(({ signature_vue }) => signature_vue?.source)).toEqual(Array(7).fill('documents'));
  expect(DOCUMENTATION_OFFERED_BLOCKS).toEqual(expect.arrayContaining(DOCUMENTATION_WIDGETS.map(({ id }) => id)));
});

test('an embedded block shows only its own columns', () => {
  const embedded = { columns: [{ field: 'title', width: 200 }] };
  expect(apply_widget_columns(DEFAULT_VIEW_CONFIG, embedded, ['title', 'status'])).toMatchObject({
    columnVisibility: { title: true, status: false },
    columnSizing: { title: 200 },
  });
});
