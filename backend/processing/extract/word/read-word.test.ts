import { describe, expect, test } from 'vitest';
import { make_doc, make_docx, make_zip } from '#e2e/sample-files.ts';
import { read_doc } from './read-doc.ts';
import { read_docx } from './read-docx.ts';

const set = (name: string, value: string | number) => `<w:${name} w:val="${value}"/>`;
const run = (text: string, properties = '') => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`;
const paragraph = (content: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr>${content.startsWith('<') ? content : run(content)}</w:p>`;
const in_list = (list: number, depth = 0) => `<w:numPr>${set('ilvl', depth)}${set('numId', list)}</w:numPr>`;
const style = (id: string, content: string) => `<w:style w:styleId="${id}">${content}</w:style>`;

describe('automatic numbers', () => {
  const level = (depth: number, format: string, pattern: string, more = '') =>
    `<w:lvl w:ilvl="${depth}">${set('start', 1)}${set('numFmt', format)}${set('lvlText', pattern)}${more}</w:lvl>`;
  const definition = (id: number, ...levels: string[]) =>
    `<w:abstractNum w:abstractNumId="${id}">${levels.join('')}</w:abstractNum>`;
  const list = (id: number, of: number, start?: number) =>
    `<w:num w:numId="${id}">${set('abstractNumId', of)}${
      start ? `<w:lvlOverride w:ilvl="0">${set('startOverride', start)}</w:lvlOverride>` : ''
    }</w:num>`;
  const numbering = [
    definition(1, level(0, 'decimal', '%1.'), level(1, 'decimal', '%1.%2'), level(2, 'lowerLetter', '(%3)')),
    definition(
      2,
      level(0, 'upperRoman', 'Article %1 –', set('pStyle', 'Titre1')),
      level(1, 'decimal', '%1.%2', `<w:isLgl/>${set('pStyle', 'Clause')}`),
    ),
    definition(3, level(0, 'bullet', '-'), level(1, 'bullet', 'o')),
    definition(4, level(0, 'decimal', '%1/'), level(1, 'decimal', '%2°', set('lvlRestart', 0))),
    definition(5, set('numStyleLink', 'Liste')),
    ...[list(1, 1), list(2, 1, 10), list(3, 1), list(4, 2), list(5, 3), list(6, 4), list(7, 5)],
  ].join('');
  const of_list = (id: number) => `<w:pPr><w:numPr>${set('numId', id)}</w:numPr></w:pPr>`;
  const styles = [
    style('Titre1', set('name', 'heading 1') + of_list(4)),
    style('Clause', of_list(4)),
    style('ClauseBis', set('basedOn', 'Clause')),
    style('Liste', of_list(1)),
  ].join('');
  const styled = (id: string) => set('pStyle', id);
  const deleted = `${in_list(1)}<w:rPr><w:del/></w:rPr>`;

  test.each([
    [
      'deeper levels start again',
      [in_list(1), in_list(1, 1), in_list(1, 2), in_list(1, 2), in_list(1), in_list(1, 1)],
      '1. x\n\n1.1 x\n\n(a) x\n\n(b) x\n\n2. x\n\n2.1 x',
    ],
    [
      'a jump to 10 is not left to Markdown, which would show 2',
      [in_list(1), in_list(2), in_list(2), '', in_list(3)],
      '1. x\n\n10\\. x\n\n11. x\n\nx\n\n12. x',
    ],
    [
      'styles carry numbers, unless the paragraph switches them off',
      [styled('Titre1'), styled('Titre1'), styled('Clause'), styled('Clause') + in_list(0), styled('ClauseBis')],
      '# Article I – x\n\n# Article II – x\n\n2.1 x\n\nx\n\n2.2 x',
    ],
    ['a level may never start again', [0, 1, 0, 1].map((depth) => in_list(6, depth)), '1/ x\n\n1° x\n\n2/ x\n\n2° x'],
    ['a list style leads to its list', [in_list(7), in_list(1)], '1. x\n\n2. x'],
    ['a deleted paragraph mark takes no number', [in_list(1), deleted, in_list(1)], '1. x\n\n2. xx'],
    ['bullets nest', [in_list(5), in_list(5, 1), in_list(5)], '- x\n  - x\n- x'],
  ])('%s', (_, properties, markdown) => {
    const body = properties.map((own) => paragraph('x', own)).join('');
    expect(read_docx(make_docx(body, { numbering, styles })).markdown).toBe(markdown);
  });
});

test('a contract without styles: typed headings, tracked changes, a note, a text box and a table', () => {
  const cell = (text: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(text)}</w:tc>`;
  const box = `<w:txbxContent>${paragraph('Encadré.')}</w:txbxContent>`;
  const body = [
    paragraph('BAIL COMMERCIAL'),
    paragraph('Article 3 – Loyer'),
    paragraph(run('Révision', '<w:b/>')),
    paragraph(
      `${run('Le loyer est de ')}<w:del><w:r><w:delText>900</w:delText></w:r></w:del><w:ins>${run('950')}</w:ins>` +
        `<w:r><w:footnoteReference w:id="7"/></w:r>${run(' par an', '<w:strike/>')}${run('caché', '<w:vanish/>')}`,
    ),
    paragraph('Article 1728 du code civil'),
    paragraph(
      `<w:r><mc:AlternateContent><mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent></w:r>`,
    ),
    `<w:tbl><w:tr>${cell('Lot')}${cell('Mois')}${cell('Somme')}</w:tr>`,
    `<w:tr>${cell('Total', set('gridSpan', 2))}${cell('2 * 3 * 4')}</w:tr></w:tbl>`,
  ].join('');
  const footnotes = `<w:footnote w:id="7">${paragraph('Hors taxes.')}</w:footnote>`;
  const { markdown, raw } = read_docx(make_docx(body, { footnotes }));
  expect(markdown.split('\n\n')).toEqual([
    '# BAIL COMMERCIAL',
    '## Article 3 – Loyer',
    '### Révision',
    'Le loyer est de 950[^1] ~~par an~~',
    'Article 1728 du code civil',
    'Encadré.',
    '| Lot | Mois | Somme |\n| --- | --- | --- |\n| Total |  | 2 \\* 3 \\* 4 |',
    '[^1]: Hors taxes.',
  ]);
  expect(raw).toContain('Total\t\t2 * 3 * 4\n\n[1] Hors taxes.');
});

test('a .doc keeps its typed headings and its tables', async () => {
  const { markdown } = await read_doc(make_doc('Article 2 : Durée\rNeuf ans.\rLot\x07Somme\x07\rA\x0712\x07\r'));
  expect(markdown).toBe('# Article 2 : Durée\n\nNeuf ans.\n\n| Lot | Somme |\n| --- | --- |\n| A | 12 |');
});

describe('a file embedded in a .docx', () => {
  const xml = (content: string) => `<?xml version="1.0"?>${content}`;
  const embed = (content: string, body = '<w:altChunk r:id="a"/>') =>
    make_zip({
      'word/document.xml': xml(`<w:document xmlns:w="w" xmlns:r="r"><w:body>${body}</w:body></w:document>`),
      'word/_rels/document.xml.rels': xml(
        '<Relationships><Relationship Id="s" Type="t/styles" Target="s.xml"/>' +
          '<Relationship Id="a" Type="t/aFChunk" Target="page"/></Relationships>',
      ),
      'word/page': content,
    });
  const page = '<html><body><h1>Congé</h1><p class="a">Le loyer est dû.</p></body></html>';
  const archive = (encoding: string, content: string) =>
    [
      'MIME-Version: 1.0\r\nContent-Type: multipart/related;\r\n    boundary="--=part"\r\n',
      `----=part\r\nContent-Type: text/html\r\nContent-Transfer-Encoding: ${encoding}\r\n\r\n${content}\r\n`,
      '----=part\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64\r\n\r\nAAAA\r\n----=part--',
    ].join('\r\n');

  test.each([
    ['a web page', page],
    [
      'a web archive',
      archive('quoted-printable', page.replaceAll('=', '=3D').replace('é', '=C3=A9').replace('loyer', 'lo=\r\nyer')),
    ],
    ['a web archive in base64', archive('base64', Buffer.from(page).toString('base64'))],
  ])('%s is read in its place', (_, content) => {
    const body = `${paragraph('Avant')}<w:altChunk r:id="a"/>${paragraph('Après')}`;
    expect(read_docx(embed(content, body)).markdown).toBe('Avant\n\n# Congé\n\nLe loyer est dû.\n\nAprès');
  });

  test('a plain text may begin like the name of a format', () => {
    expect(read_docx(embed('PKF Audit certifie.')).markdown).toBe('PKF Audit certifie.');
  });

  test.each(['{\\rtf1 Bail}', 'PK\x03\x04'])('another format is refused: %j', (content) => {
    expect(() => read_docx(embed(content))).toThrow('embedded');
  });
});
