/*
 * Checks how the page's address follows from the packaging state and two environment variables,
 * and which addresses count as the same document.
 */
import { expect, test } from 'vitest';
import { is_same_document, page_address } from './page-address.ts';

const built_page = 'zelu://page/index.html';
const served = 'http://127.0.0.1:5173/app/';

test.each([
  ['the built page without settings', false, {}, built_page],
  ['the served page during development', false, { ZELU_PAGE_URL: served }, served],
  ['never a served page once packaged', true, { ZELU_PAGE_URL: served }, built_page],
  ['the galleries', true, { ZELU_SHOWCASE: '1' }, `${built_page}?showcase=1`],
  ['no galleries for any other value', true, { ZELU_SHOWCASE: 'true' }, built_page],
  [
    'the galleries beside an existing query',
    false,
    { ZELU_PAGE_URL: `${served}?a=b`, ZELU_SHOWCASE: '1' },
    `${served}?a=b&showcase=1`,
  ],
])('a window shows %s', (_case, is_packaged, environment, address) => {
  expect(page_address({ is_packaged, built_page }, environment).address).toBe(address);
});

test.each([
  [`${served}?showcase=1#/documents`, true],
  ['http://127.0.0.1:5173/storage/note.html', false],
  ['http://localhost:5173/app/', false],
  ['file:///app/', false],
  ['', false],
])('%j is the served page: %s', (address, expected) => expect(is_same_document(address, served)).toBe(expected));
