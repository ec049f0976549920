/*
 * Checks the texts that tell where a list stands, with the real French `translate`, so wording and
 * arithmetic are tested together.
 */
import { expect, test } from 'vitest';
import { translate } from '#renderer/i18n/translate.ts';
import { client_counters, client_page, server_counters } from './page-counters.ts';

// Index 9 of 120 rows falls back to the third page, rows 101 to 120. With 3 rows left of 120
// loaded, only the long text mentions the 120.
test.each([
  [120, 120, 1, 0, '51–100 sur 120', '51–100/120 · p.2/3'],
  [120, 120, 9, 2, '101–120 sur 120 · 2 sélectionnés', '101–120/120 · p.3/3'],
  [3, 120, 0, 0, '1–3 sur 3 (120 chargées)', '1–3/3'],
  [0, 120, 2, 1, '0 ligne · 1 sélectionné', '0 ligne'],
])('%i of %i rows, page index %i, %i selected: %s', (total, loaded, index, selected, counter, short) => {
  expect(client_counters(translate, client_page(total, 50, index), loaded, selected)).toMatchObject({ counter, short });
});

// The blank `orderLabel` below makes each case fall back to the server's own order. Index 1 with 5
// rows of 20 gives 21–25.
test.each([
  [1, 20, true, false, 'Lignes 21–40 · page 2. Ordre : ordre imposé par le serveur.'],
  [
    1,
    5,
    false,
    true,
    'Lignes 21–25 · page 2 · dernière page. Ordre : ordre imposé par le serveur. Chargement d’une page…',
  ],
  [2, 0, false, false, '0 ligne · page 3 · dernière page. Ordre : ordre imposé par le serveur.'],
  [0, 0, false, false, '0 ligne. Ordre : ordre imposé par le serveur.'],
])('server page %i with %i rows', (pageIndex, rows, hasNext, isFetching, announcement) => {
  const paging = {
    pageIndex,
    pageSize: 20,
    hasNext,
    isFetching,
    hasPrevious: true,
    orderLabel: ' ',
    onPrevious() {},
    onNext() {},
  };
  expect(server_counters(translate, paging, rows).announcement).toBe(announcement);
});
