import { beforeAll, beforeEach, expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { call_as } from '#e2e/call-as.ts';
import { type AiProvider, open_ai_provider } from '#e2e/peers/ai-provider.ts';
import { identity_of } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { open_model } from '../../providers/model-access.ts';
import { find_by_model } from '../seo/rin-audit.ts';
import { reader_of } from '../work-on-text.ts';

let backend: TestBackend;
let peer: AiProvider;
let firms = 0;

beforeAll(async () => {
  [backend, peer] = await Promise.all([open_test_backend(), open_ai_provider()]);
  at_the_end(peer.close);
});
beforeEach(() => void peer.mock.reset());

async function open_firm_with_key() {
  firms += 1;
  const client = await open_firm(backend, `Cabinet ${firms}`, `anne${firms}@cabinet.fr`);
  const key = { provider: 'mistral', model: 'mistral-small-latest', api_key: 'cle' };
  await call_as(client, 'configure-provider', key);
  return client;
}

const LEASE = `Le bailleur « Les Tilleuls » loue un local au preneur, pour neuf ans, contre un loyer payé d’avance.

Le congé se donne par acte d’huissier. Les parties ont signé en mars 2024.`;

/** Good answers, by a word of their prompt. */
const GOOD = {
  'AAAA-MM-JJ': '{"date": "2024-03", "extrait": "Les parties ont signé en mars 2024."}',
  equivalences: '{"categories": ["Droit immobilier"], "etiquettes": ["bail", "congé"], "equivalences": []}',
  'Tu lis': `{"themes": [{"texte": "Congé", "extrait": "Le congé se donne par acte"}],
    "resume": {"texte": "Un bail de neuf ans.", "extrait": "Le bailleur « Les Tilleuls » loue un local au preneur"},
    "description": null}`,
};
type Kind = keyof typeof GOOD;
const PROSE = 'Je n’ai pas trouvé de réponse.';

function answer_with(kind: string, good: string, first = good) {
  for (const [content, is_first] of [[first, true] as const, [good, false] as const]) {
    peer.mock.addFixture({
      match: {
        predicate: ({ messages }) =>
          String(messages[0]?.content).includes(kind) && (messages.length === 2) === is_first,
      },
      response: { content },
    });
  }
}

test.each<[slip: string, Kind, (good: string) => string]>([
  ['none', 'Tu lis', (good) => good],
  ['prose, at the first try', 'AAAA-MM-JJ', () => PROSE],
  ['prose, at the first try', 'equivalences', () => PROSE],
  ['a day that the text doesn’t give', 'AAAA-MM-JJ', (good) => good.replace('2024-03', '2024-03-31')],
  ['reasoning without its first mark', 'Tu lis', (good) => `The text says {…}.\n</think>\n${good}`],
  ['a comma too many', 'AAAA-MM-JJ', (good) => good.replace('}', ',}')],
  ['a null list', 'equivalences', (good) => good.replace('[]', 'null')],
  ['a category that doesn’t exist', 'equivalences', (good) => good.replace('["Droit', '["Droit des fées", "Droit')],
  ['an unusable item', 'Tu lis', (good) => good.replace('[{', '[{"texte": "Loyer"}, null, {')],
  ['a missing key', 'Tu lis', (good) => good.replace(/,\s+"description": null/, '')],
  ['other quotation marks', 'Tu lis', (good) => good.replace('« Les Tilleuls »', '“Les Tilleuls”')],
  ['a shortened excerpt', 'Tu lis', (good) => good.replace('« Les Tilleuls »', '[…]')],
  ['another shortened excerpt', 'AAAA-MM-JJ', (good) => good.replace('ont signé', '...')],
  ['an invented excerpt, at the first try', 'Tu lis', (good) => good.replace('loue un local', 'vend sa maison')],
])('%s (%s) costs the document nothing', async (_, slipping, slip) => {
  for (const [kind, good] of Object.entries(GOOD)) answer_with(kind, good, kind === slipping ? slip(good) : good);
  const client = await open_firm_with_key();
  const { document_id } = await call_as(client, 'ingest-document', { title: 'Bail', content_markdown: LEASE });
  await backend.worker.until_idle({ skip_pauses: true });
  expect(await call_as(client, 'documents-read/document-metadata', { document_id })).toMatchObject({
    ...{ status: 'processed', document_date: '2024-03-01', document_date_precision: 'mois', themes: ['Congé'] },
    metadata: { summary: 'Un bail de neuf ans.' },
  });
  const labels = await backend.database.as_owner((tx) =>
    tx.rows<{ libelle: string }>(
      `select libelle from classement_categories where noeud_id = $1
       union select libelle from classement_etiquettes where noeud_id = $1 order by 1`,
      [document_id],
    ),
  );
  expect(labels.map(({ libelle }) => libelle).sort()).toEqual(['Droit immobilier', 'bail', 'congé']);
});

test.each([
  ['2024-08-31', 'le 31 août', undefined, undefined],
  ['2024-05-12', 'le douze mai deux mille vingt-quatre', '2024-05-12', 'jour'],
  ['2024-09-12', '12 Sept. 24', '2024-09-12', 'jour'],
  ['2024-06-30', 'exercice 2024', '2024-01-01', 'annee'],
  ['2024-12-03', '12 mars 2024', undefined, undefined],
  ['2024-12-03', '12/03/2024', undefined, undefined],
  ['2024-03-12', '12/03/2024', '2024-03-12', 'jour'],
  ['2024-03-12', 'March 12th, 2024', '2024-03-12', 'jour'],
  ['1983-03-30', 'Mme Riou, née le 30 mars 1983', undefined, undefined],
])('a model that answers %s and quotes "%s" dates the document %s (%s)', async (date, extrait, stored, precision) => {
  answer_with('AAAA-MM-JJ', JSON.stringify({ date, extrait }));
  const client = await open_firm_with_key();
  const content_markdown = `Le bail a pris fin : ${extrait}, dit le bailleur.`;
  const { document_id } = await call_as(client, 'ingest-document', { title: 'Bail', content_markdown });
  await backend.worker.until_idle({ skip_pauses: true });
  const metadata = await call_as(client, 'documents-read/document-metadata', { document_id });
  expect([metadata.document_date ?? undefined, metadata.document_date_precision ?? undefined]).toEqual([
    stored,
    precision,
  ]);
});

test('each step says what it lacks when the second answer is no better', async () => {
  for (const kind of Object.keys(GOOD)) answer_with(kind, PROSE);
  const client = await open_firm_with_key();
  const { document_id } = await call_as(client, 'ingest-document', { title: 'Bail', content_markdown: LEASE });
  await backend.worker.until_idle({ skip_pauses: true });
  const reasons = await backend.database.as_owner((tx) =>
    tx.rows(`select reason_code from process_runs where row_id = $1 and status = 'failed' order by 1`, [document_id]),
  );
  expect(reasons).toEqual(
    ['CLASSEMENT', 'DATE', 'THEMES_RESUME'].map((step) => ({ reason_code: `${step}_SORTIE_INVALIDE` })),
  );
});

test('a review of a page keeps its good findings', async () => {
  const client = await open_firm_with_key();
  const identity = await identity_of(client);
  const transact = <T>(work: Parameters<typeof backend.database.as_system<T>>[1]) =>
    backend.database.as_system(identity, work);
  const model = await transact((tx) => open_model(tx, backend.secrets, 'seo_rin', 'llm'));
  const markdown = 'Une cliente, notaire à Dol : « Il a tout gagné, même l’appel. » Nous gagnerons votre procès.';
  const finding = (extrait: string, interdit_type = 'promesse_resultat') => ({ interdit_type, extrait });
  const good = [
    finding('"Il a tout gagné, même l\'appel."', 'temoignage_nominatif'),
    finding('Nous gagnerons votre procès.'),
  ];
  const review = async (findings: object[]) => {
    peer.mock.reset();
    answer_with('publicité', JSON.stringify({ findings }));
    if (!model) throw new Error('no model');
    const use = { transact, site_id: crypto.randomUUID(), document_id: crypto.randomUUID() };
    const found = await find_by_model(model, reader_of(markdown, {}), use);
    return [found.is_whole, ...found.findings.map(({ extrait }) => extrait)];
  };
  const extracts = ['Il a tout gagné, même l’appel', 'Nous gagnerons votre procès'];
  expect(await review([...good, finding('tout gagné', 'inconnu')])).toEqual([true, ...extracts]);
  expect(await review([...good, finding('une phrase inventée')])).toEqual([false, ...extracts]);
});
