/*
 * Checks that a title is cut to 200 characters and a body to 500, that a document id keeps its
 * length, and that missing or mistyped fields get defaults.
 */
import { expect, test } from 'vitest';
import { read_notification } from './notifications.ts';

test.each([
  [
    { title: 't'.repeat(201), body: 'b'.repeat(501), document_id: 'd'.repeat(900) },
    { title: 't'.repeat(200), body: 'b'.repeat(500), document_id: 'd'.repeat(900) },
  ],
  [
    { title: 3, document_id: 7 },
    { title: 'zelu', body: '', document_id: null },
  ],
  [null, { title: 'zelu', body: '', document_id: null }],
])('a notification is read from whatever the page sends', (sent, shown) => {
  expect(read_notification(sent)).toEqual(shown);
});
