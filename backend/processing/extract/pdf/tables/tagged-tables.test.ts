import { expect, test } from 'vitest';
import { make_pdf, type PdfText } from '#e2e/sample-files.ts';
import { page_at } from '../../pages.ts';
import { open_reader_pool } from '../../reader-pool.ts';
import { read_pdf } from '../read-pdf.ts';

/** A tag with what it holds. A string is a reference to an object of the file. */
type Tag = [role: string, ...kids: (Tag | PagedText | string)[]];
type PagedText = PdfText & { page?: number };

const FIRST_TAG = 1000;

/** A PDF whose tags hold the texts. `loose` are drawn before them, without a tag. */
function make_tagged_pdf(tags: Tag, loose: PagedText[] = []): Buffer {
  const drawings = ['', ''];
  const owners: string[][] = [[], []];
  const objects: [number: number, text: string][] = [];
  function add([role, ...kids]: Tag, parent: number): string {
    const number = FIRST_TAG + objects.length;
    const object: (typeof objects)[number] = [number, ''];
    objects.push(object);
    const names = kids.map((kid) => {
      if (typeof kid === 'string') return kid;
      if (Array.isArray(kid)) return add(kid, number);
      const { text, top, left = 70, size = 11, page = 1 } = kid;
      const id = owners[page - 1]?.push(`${number} 0 R`) ?? 0;
      drawings[page - 1] +=
        `/Span << /MCID ${id - 1} >> BDC BT /F ${size} Tf ${left} ${842 - top} Td (${text}) Tj ET EMC\n`;
      return `<< /Type /MCR /Pg ${2 + 2 * page} 0 R /MCID ${id - 1} >>`;
    });
    object[1] = `<< /Type /StructElem /S /${role} /P ${parent} 0 R /K [${names.join(' ')}] >>`;
    return `${number} 0 R`;
  }
  const root = add(tags, 999);
  const lists = owners.map((list, page) => `${page} [${list.join(' ')}]`).join(' ');
  objects.push([999, `<< /Type /StructTreeRoot /K [${root}] /ParentTree << /Nums [${lists}] >> >>`]);
  objects.push([1, '<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 999 0 R /MarkInfo << /Marked true >> >>']);

  let file = make_pdf(
    drawings.map((drawing, page) => ({
      texts: loose.filter((text) => (text.page ?? 1) === page + 1),
      drawing,
      annotations: [`] /StructParents ${page} /Unused [`],
    })),
  ).toString('latin1');
  const before = /startxref\n(\d+)/.exec(file)?.[1];
  let table = '';
  for (const [number, text] of objects) {
    table += `${number} 1\n${String(file.length + 1).padStart(10, '0')} 00000 n \n`;
    file += `\n${number} 0 obj\n${text}\nendobj`;
  }
  const end = `xref\n${table}trailer\n<< /Size 9999 /Root 1 0 R /Prev ${before} >>\nstartxref\n${file.length + 1}\n%%EOF`;
  return Buffer.from(`${file}\n${end}`, 'latin1');
}

const read = async (tags: Tag, loose: PagedText[] = []) => read_pdf(make_tagged_pdf(tags, loose));
const PLACES = [70, 140, 260, 340];
/** A row whose cells stand at these places, each with its lines. Browsers leave out some cells without text. */
const row = (top: number, texts: (string | undefined)[], page = 1): Tag => [
  'TR',
  ...texts.flatMap((text, place): Tag[] => {
    if (text === '') return [['TD']];
    const lines = text
      ?.split('/')
      .map((line, index) => ({ text: line, top: top + 13 * index, left: PLACES[place], page }));
    return lines ? [['TD', ...lines.map((line): Tag => ['P', line])]] : [];
  }),
];

test('a table of two pages stays one and keeps debits and credits apart', async () => {
  const names = ['Date', 'Piece', 'Debit', 'Credit'];
  const { markdown, page_starts } = await read(
    [
      'Document',
      [
        'Table',
        row(100, names),
        row(120, ['02.01', 'AC1', '1 204,74', '']),
        row(140, ['03.01', 'AC2', '', '242,87']),
        row(100, ['04.01', 'AC3', '', '15,00'], 2),
        row(120, ['05.01', 'AC4', '80,00', ''], 2),
      ],
      ['P', { text: 'Fait en mars.', top: 160, page: 2 }],
    ],
    // Office programs repeat the headings without a tag.
    names.map((text, place) => ({ text, top: 80, left: PLACES[place], page: 2 })),
  );
  expect(markdown.split('\n')).toEqual([
    '| Date | Piece | Debit | Credit |',
    '| --- | --- | --- | --- |',
    '| 02.01 | AC1 | 1 204,74 |  |',
    '| 03.01 | AC2 |  | 242,87 |',
    '| 04.01 | AC3 |  | 15,00 |',
    '| 05.01 | AC4 | 80,00 |  |',
    '',
    'Fait en mars.',
  ]);
  expect(['AC2', 'AC3', 'Fait'].map((text) => page_at(page_starts, markdown.indexOf(text)))).toEqual([1, 2, 2]);
});

test('totals that span columns stand under the amounts, and two figures in a cell stay two', async () => {
  const { markdown } = await read([
    'Table',
    row(100, ['Poste', 'Qte', 'Prix', 'Montant']),
    row(120, ['Bail/Acte', '2/150', '1/200,00', '902,00']),
    row(160, [undefined, undefined, 'Total', '902,00']),
  ]);
  expect(markdown.split('\n').slice(2)).toEqual([
    '| Bail Acte | 2 ; 150 | 1 ; 200,00 | 902,00 |',
    '|  |  | Total | 902,00 |',
  ]);
});

const untagged = (file: Buffer) =>
  Buffer.from(file.toString('latin1').replace('/StructTreeRoot 999', '/Unused 999'), 'latin1');

const TABLE = [row(100, ['Loyer', '900,00']), row(120, ['Charges', '80,50'])];
test.each<[string, Tag, PagedText[]?]>([
  ['rows in the wrong order', ['Table', ...TABLE.toReversed()]],
  ['other text between the cells', ['Table', ...TABLE], [{ text: 'douze', top: 120, left: 230 }]],
  [
    'a table inside a table',
    ['Table', ['TR', ['TD', ['Table', ...TABLE]], ['TD', { text: 'Bail', top: 200 }]], ['TR', ['TD']]],
  ],
  ['a table that holds itself', ['Table', ...TABLE, `${FIRST_TAG} 0 R`]],
  ['rows without cells', ['Table', ['TR', { text: 'Loyer', top: 100 }], ['TR', { text: 'Charges', top: 120 }]]],
])('nothing is lost or said twice when the tags are wrong: %s', async (_, tags, loose = []) => {
  const file = make_tagged_pdf(tags, loose);
  const words = (markdown: string) => markdown.match(/[\p{L}\d,]+/gu)?.toSorted();
  expect(words((await read_pdf(file)).markdown)).toEqual(words((await read_pdf(untagged(file))).markdown));
});

test('debits and credits stay apart where a browser left out the empty cells', async () => {
  const file = make_tagged_pdf([
    'Table',
    row(100, ['Loyer de mars', undefined, '900,00']),
    row(120, ['Paiement', undefined, undefined, '850,00']),
    row(140, ['Charges du mois', undefined, '80,50']),
  ]);
  expect((await read_pdf(file)).markdown).toContain('| Paiement |  | 850,00 |');
});

test('a text whose tags never end is read without them', async () => {
  let tag: Tag = ['P', { text: 'Le bail prend fin en mars.', top: 100 }];
  // Each tag holds the next one twice.
  for (let number = FIRST_TAG + 36; number > FIRST_TAG; number -= 1) tag = ['Div', tag, `${number} 0 R`];
  const pool = open_reader_pool({ memory_mb: 400 });
  const text = await pool.read({ format: 'pdf', bytes: make_tagged_pdf(tag) });
  expect(text.markdown).toBe('Le bail prend fin en mars.');
});
