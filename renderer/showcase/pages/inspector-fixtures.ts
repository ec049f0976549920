/*
 * Provides two documents, a local file and a query client already filled with what the inspector's
 * panels read about them. The long document has five headings and the letter has none, so the
 * structure data covers both shapes. The seeded outline is derived from the same headings as the
 * document text, which keeps the two in step.
 */
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import type { DocumentViewRecord } from '#renderer/modules/documentation/data/document-queries.ts';
import { make_seeded_client } from '../fixture-cache.ts';

export const INSPECTOR_COMPANY_ID = 'showcase-inspecteur-local';

/**
 * Used for the text of DOCUMENT_A and for its seeded structure, so a heading changed here changes
 * in both.
 */
const HEADINGS = [
  'Rappel des faits',
  'Clause résolutoire',
  'Commandement de payer',
  'Délais de grâce',
  'Recommandation',
];
const PARAGRAPH =
  'Le preneur a cessé de régler ses loyers au mois de janvier. Le bailleur lui a adressé deux relances restées sans réponse. Il souhaite désormais connaître les voies qui lui sont ouvertes.';
const MEMO_TITLE = 'Note interne sur la résiliation du bail commercial';
const LETTER_TITLE = 'Courrier au greffe';

/**
 * The content is the title followed by five groups of one heading and two paragraphs, 16 blocks in
 * all, joined by blank lines so that Markdown reads them as separate blocks.
 */
export const DOCUMENT_A: DocumentViewRecord = {
  id: '66666666-6666-4666-a666-666666666666',
  title: MEMO_TITLE,
  status: 'processed',
  content_markdown: [`# ${MEMO_TITLE}`, ...HEADINGS.flatMap((heading) => [`## ${heading}`, PARAGRAPH, PARAGRAPH])].join(
    '\n\n',
  ),
  content_raw: null,
  created_at: '2025-03-15T09:30:00Z',
  processed_at: '2025-03-15T09:31:12Z',
  tags: [],
  categories_primary: [],
  categories_source: [],
  metadata: null,
  deleted_at: null,
  locator: null,
};

/**
 * Takes the dates and status of DOCUMENT_A but has its own id, which keeps its cache entries
 * apart. It has no second-level heading, hence the empty list given to seed_document.
 */
export const DOCUMENT_B: DocumentViewRecord = {
  ...DOCUMENT_A,
  id: '66666666-6666-4666-a666-666666666667',
  title: LETTER_TITLE,
  content_markdown: `# ${LETTER_TITLE}\n\nNous vous prions de bien vouloir nous adresser la copie exécutoire du jugement.`,
};

export const LOCAL_FILE_TITLE = 'Relance du greffe';
export const LOCAL_FILE = new File(
  [`Objet : relance du greffe\n\n${PARAGRAPH}\n\n## Pièces jointes\n\n- Copie du jugement\n- Premier courrier\n`],
  'relance-greffe.md',
  { type: 'text/markdown' },
);

export function inspector_fixture_client() {
  const client = make_seeded_client();
  const keys = make_query_keys(INSPECTOR_COMPANY_ID);
  client.setQueryData(keys.moduleFlags, {});
  client.setQueryData(keys.role, 'admin');
  client.setQueryData(keys.conversations, []);
  client.setQueryData(keys.documentNoeudId(DOCUMENT_A.id), null);

  function seed_document(record: DocumentViewRecord, headings: readonly string[]) {
    const { id, title } = record;
    const sections = headings.map((heading) => [title, heading]);
    // A document without headings still needs one passage, placed under its title. DOCUMENT_A gets
    // five passages, one for each heading.
    const passages = sections.length > 0 ? sections : [[title]];
    // For DOCUMENT_A this gives six entries: the title at level 1 without a body, then five
    // headings at level 2 with one. DOCUMENT_B gives a single entry at level 1, which has a body
    // because its text sits directly under the title.
    const outline = [[title], ...sections].map((heading_path, ord) => ({
      ord,
      level: heading_path.length,
      title: heading_path.at(-1),
      heading_path,
      has_body: ord > 0 || sections.length === 0,
      char_start: 0,
    }));
    client.setQueryData(keys.documentView(id), record);
    client.setQueryData(keys.documentFichier(id), null);
    client.setQueryData(keys.documentStatus(id), { status: 'processed', processed_at: null });
    client.setQueryData(keys.documentStructureHn(id), outline);
    client.setQueryData(
      keys.documentStructure(id),
      passages.map((heading_path, index_chunk) => ({ heading_path, index_chunk, page: null })),
    );
  }
  seed_document(DOCUMENT_A, HEADINGS);
  seed_document(DOCUMENT_B, []);
  return client;
}
