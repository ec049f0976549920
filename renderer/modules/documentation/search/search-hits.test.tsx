import { expect, test } from 'vitest';
import { open_firm } from '#e2e/component/test-firm.ts';
import { excerpt_of, group_by_document, search_passages, validity_text } from './search-hits.ts';

test('more categories than one request takes are all searched, and each passage counts once, with its date as it is known', async () => {
  const firm = await open_firm();
  const categories = ['Baux', 'Ventes'];
  for (const label of categories) await firm.insert('taxonomie_categories', { company_id: firm.company_id, label });
  const documents = [
    {
      title: 'Mixte',
      content_markdown: '## A\n\nUn préavis court.\n\n## B\n\nUn préavis long.',
      categories_primary: categories,
    },
    { title: 'Vente', content_markdown: 'Aucun préavis pour vendre.', categories_primary: ['Ventes'] },
    { title: 'Sans catégorie', content_markdown: 'Le préavis du salarié.' },
  ];
  for (const document of documents) await firm.call('ingest-document', document);
  const unfinished = () => firm.sql(`select id from documents where status in ('pending', 'processing')`);
  await expect.poll(unfinished, { timeout: 40_000, interval: 300 }).toEqual([]);

  await firm.sql(`update documents set document_date = '2024-03-01', document_date_precision = 'mois'`);
  const facet_categories = ['Baux', ...Array.from({ length: 100 }, (_, at) => `Autre ${at}`), 'Ventes'];
  const hits = group_by_document(await search_passages({ query: 'preavis', facet_categories }));
  expect(hits.map(({ title, match_count }) => `${title} ${match_count}`).sort()).toEqual(['Mixte 2', 'Vente 1']);
  expect(hits.map(({ best_chunk }) => validity_text(best_chunk, String))).toEqual(['mars 2024', 'mars 2024']);
});

test('a hit shows its passage from the sentence or the row that answers, with what leads on to it', () => {
  const excerpt = (content: string) => excerpt_of({ title: '', heading_path: [], content }, 'congé');
  expect(excerpt('Claire Dupont\nAvocate\n\nVoici le congé. Il est daté.')).toBe('… Voici le congé. Il est daté.');
  expect(excerpt('Bonjour. Voici le congé.')).toBe('Bonjour. Voici le congé.');
  expect(excerpt('Ne valent rien :\n- le reçu ;\n- le congé.')).toBe('… Ne valent rien : […] le congé.');
  const names = '| Lot | État |\n| - | - |';
  expect(excerpt(`Les lots.\n\n${names}\n| 1 | loué |\n| 2 | congé donné |\n| 3 | vide |`)).toBe(
    `${names}\n| 2 | congé donné |\n| 3 | vide |`,
  );
});
