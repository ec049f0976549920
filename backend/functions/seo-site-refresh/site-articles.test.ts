import { expect, test } from 'vitest';
import { call_as } from '#e2e/call-as.ts';
import { identity_of } from '#e2e/sample-library.ts';
import { add_post, add_site } from '#e2e/sample-site.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';

test('a site’s articles neither delay a client’s file nor push it out of the search', async () => {
  const backend = await open_test_backend();
  const anne = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  const resume = backend.worker.pause();
  await backend.database.as_system(await identity_of(anne), async (tx) => {
    const site_id = await add_site(tx, 'https://cabinet.example');
    // More than the list of candidates for a page of two.
    for (let number = 0; number < 46; number += 1) {
      const text = `Le congé du bail commercial, fiche ${number}.`;
      await add_post(tx, site_id, `https://cabinet.example/${number}`, 'Congé du bail commercial', text);
    }
  });
  const content_markdown = 'La société Morel donne congé du bail de la rue Mercière, avec un préavis de six mois.';
  const { document_id } = await call_as(anne, 'ingest-document', { title: 'Lettre Morel', content_markdown });
  resume();
  await backend.worker.until_idle();

  const first = await backend.database.as_owner((tx) =>
    tx.row('select id from documents order by processed_at limit 1'),
  );
  expect(first).toEqual({ id: document_id });
  const titles = async (query: string) =>
    (await call_as(anne, 'search-rag', { query, limit: 2 })).map(({ title }: { title: string }) => title);
  expect(await titles('congé du bail commercial')).toEqual(['Congé du bail commercial', 'Lettre Morel']);
  expect(await titles('fiche')).toHaveLength(2);
});
