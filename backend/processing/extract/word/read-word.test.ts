/*
 * Builds small Word files from strings of XML, or from raw text for the .doc format, and compares
 * what read_docx and read_doc make of them with the expected Markdown. The helpers nest: a
 * property goes into a run, runs into a paragraph, paragraphs into cells, and each group adds the
 * lists, formulas, tabs or links that it needs. The groups share these helpers and fixed strings
 * but no state that changes, so their cases can run in any order. Where whole strings are
 * compared, a blank line or a backslash counts too. read_docx answers at once, while read_doc has
 * to be awaited.
 */
import { describe, expect, test } from 'vitest';
import { make_doc, make_docx, make_zip } from '#e2e/sample-files.ts';
import { analysed_text } from '../../run/analysed-text.ts';
import { read_doc } from './read-doc.ts';
import { read_docx } from './read-docx.ts';

/**
 * Values go into the XML unescaped, here and in the helpers below, so a quote, "&" or "<" in a
 * test's text would change the markup.
 */
const set = (name: string, value: string | number) => `<w:${name} w:val="${value}"/>`;
const run = (text: string, properties = '') => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`;
/**
 * Content that begins with "<" is taken for finished runs, anything else becomes a single plain
 * run. Empty content still gives a run, with no text in it.
 */
const paragraph = (content: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr>${content.startsWith('<') ? content : run(content)}</w:p>`;
/**
 * List 0 stands for no list: with it a paragraph switches off the number that its style would
 * give.
 */
const in_list = (list: number, depth = 0) => `<w:numPr>${set('ilvl', depth)}${set('numId', list)}</w:numPr>`;
const style = (id: string, content: string) => `<w:style w:styleId="${id}">${content}</w:style>`;

describe('automatic numbers', () => {
  const level = (depth: number, format: string, pattern: string, more = '') =>
    `<w:lvl w:ilvl="${depth}">${set('start', 1)}${set('numFmt', format)}${set('lvlText', pattern)}${more}</w:lvl>`;
  const definition = (id: number, ...levels: string[]) =>
    `<w:abstractNum w:abstractNumId="${id}">${levels.join('')}</w:abstractNum>`;
  // An override is written for the top level alone, and only if a start is given; a start of 0
  // would count as none.
  const list = (id: number, of: number, start?: number) =>
    `<w:num w:numId="${id}">${set('abstractNumId', of)}${
      start ? `<w:lvlOverride w:ilvl="0">${set('startOverride', start)}</w:lvlOverride>` : ''
    }</w:num>`;
  // Lists 1, 2 and 3 share definition 1, and with it one count: list 2 only sets it to 10, and
  // list 3 goes on from there. Definition 2 ties its levels to styles, and its isLgl turns the
  // Roman "II.1" into "2.1". In definition 4, lvlRestart 0 lets the second level count on under a
  // new first one. Definition 5 has no levels of its own and leads through the style "Liste" back
  // to list 1.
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
  // No level is stated, so a style's level has to be found through the pStyle of the definition's
  // levels. "Clause" thus stands on the second one, and "ClauseBis" inherits that from it.
  const of_list = (id: number) => `<w:pPr><w:numPr>${set('numId', id)}</w:numPr></w:pPr>`;
  const styles = [
    style('Titre1', set('name', 'heading 1') + of_list(4)),
    style('Clause', of_list(4)),
    style('ClauseBis', set('basedOn', 'Clause')),
    style('Liste', of_list(1)),
  ].join('');
  const styled = (id: string) => set('pStyle', id);
  // The mark that ends the paragraph is deleted, not its text. The text therefore runs on into the
  // next paragraph, and the two take one number together: "2. xx".
  const deleted = `${in_list(1)}<w:rPr><w:del/></w:rPr>`;

  // In the jump to 10, "10." directly after "1." would be the second item of one Markdown list and
  // be shown as 2, so its point is escaped. 11 then opens a list of its own, whose first number
  // Markdown keeps. In the case with styles, the clause with list 0 uses up no number: 2.1 is
  // followed by 2.2.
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
    // All paragraphs have the same text, so any difference in the result comes from their
    // properties.
    const body = properties.map((own) => paragraph('x', own)).join('');
    expect(read_docx(make_docx(body, { numbering, styles })).markdown).toBe(markdown);
  });
});

test('a contract without styles: typed headings, tracked changes, a note, a text box and a table', () => {
  const cell = (text: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(text)}</w:tc>`;
  // The same box is put into both branches of AlternateContent, which hold one content in two
  // forms. It must come out once.
  const box = `<w:txbxContent>${paragraph('Encadré.')}</w:txbxContent>`;
  // With no styles, the ranks of headings have to come from the text itself: capitals, "Article 3
  // –" and a short bold line. "Article 1728 du code civil" looks much the same but cites a law and
  // stays a plain paragraph. Of the tracked change, 950 remains and 900 goes.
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
  // The file's id 7 isn't shown: notes are numbered as they come, so this one is 1 in both
  // results.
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
  // The raw text keeps the asterisks unescaped. The second tab after "Total" stands for the column
  // that its cell also covers, so the sum stays in the third one.
  expect(raw).toContain('Total\t\t2 * 3 * 4\n\n[1] Hors taxes.');
});

test('each figure of joined cells stands under its own name, though their borders were moved a little', () => {
  // The column of 90 is only a moved border. "Dû" spans 2000 + 90 while its figures span 2000, and
  // "Payé" spans 1910 while its figures span 90 + 1910. Both pairs must still meet, which leaves
  // four columns out of five.
  const grid = [3000, 2000, 90, 1910, 2000].map((width) => `<w:gridCol w:w="${width}"/>`).join('');
  const cell = (text: string, columns = 1, merge = '') =>
    `<w:tc><w:tcPr>${set('gridSpan', columns)}${merge}</w:tcPr>${paragraph(text)}</w:tc>`;
  // A vMerge without a value continues the cell above; "restart" begins a new one.
  const below = '<w:vMerge/>';
  const from_here = set('vMerge', 'restart');
  // The fourth row is a tracked deletion and has to go with its figures. The totals show it: 62,00
  // is 10 + 20 + 11 + 21, and 7,00 is 3 + 4. As 62,00 spans both columns of 2023, it belongs to
  // neither and joins its label.
  const rows = [
    [cell('Lot', 1, from_here), cell('2023', 3), cell('2024')],
    [cell('', 1, below), cell('Dû', 2), cell('Payé'), cell('Dû')],
    [cell('A', 1, from_here), cell('10,00'), cell('20,00', 2), cell('3,00')],
    ['<w:trPr><w:del/></w:trPr>', cell('B', 1, from_here), cell('12,00'), cell('22,00', 2), cell('5,00')],
    [cell('', 1, below), cell('11,00'), cell('21,00', 2), cell('4,00')],
    [cell('Total'), cell('62,00', 3), cell('7,00')],
  ];
  const table = rows.map((cells) => `<w:tr>${cells.join('')}</w:tr>`).join('');
  expect(read_docx(make_docx(`<w:tbl><w:tblGrid>${grid}</w:tblGrid>${table}</w:tbl>`)).markdown).toBe(
    '| Lot | 2023 Dû | 2023 Payé | 2024 Dû |\n| --- | --- | --- | --- |\n| A | 10,00 | 20,00 | 3,00 |\n' +
      '|  | 11,00 | 21,00 | 4,00 |\n| Total : 62,00 |  |  | 7,00 |',
  );
});

describe('figures and signs are read as they stand', () => {
  const cell = (...lines: string[]) => `<w:tc>${lines.map((line) => paragraph(line)).join('')}</w:tc>`;
  // Rows are lists of finished cells, so a cell can also hold a whole table, as in the case with
  // "Avoir".
  const table = (...rows: string[][]) =>
    `<w:tbl>${rows.map((cells) => `<w:tr>${cells.join('')}</w:tr>`).join('')}</w:tbl>`;
  const formula = (content: string) => `<m:oMath>${content}</m:oMath>`;
  const part = (name: string, text: string) => `<m:${name}><m:r><m:t>${text}</m:t></m:r></m:${name}>`;
  // Fractions are flattened to one line, so blanks and brackets have to keep them apart: 2, 3/12
  // and 9 must not become 23/129, and a+b over 2 needs its brackets.
  const fraction = (above: string, below: string) => `<m:f>${part('num', above)}${part('den', below)}</m:f>`;
  // Raised figures mustn't merge with the number before them: 1 200 with a raised 1 is not 12001.
  // Raised cents are the exception, 12, and 50 giving 12,50 €, while the 12 after "2024," stays
  // raised.
  const raised = set('vertAlign', 'superscript');
  const sign = (font: string, code: string) => `<w:r><w:sym w:font="${font}" w:char="${code}"/></w:r>`;
  // A list whose bullet is a dash. Before "12,00 €" this dash might be a minus, so it is escaped
  // and stays visible, while before "3 lits" it remains a bullet.
  const dashes = `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0">${set('numFmt', 'bullet')}${set('lvlText', '-')}</w:lvl></w:abstractNum><w:num w:numId="1">${set('abstractNumId', 1)}</w:num>`;

  // Figures are parted by " ; " where a reader could join them: "12    300 €" might be read as 12
  // 300 €. "12,50    300 €" needs no such mark, because 12,50 already has its decimals.
  test.each([
    [
      'two under each other in a cell are no single one',
      table(
        [cell('Qté'), cell('Prix')],
        [cell('2', '150'), `<w:tc>${paragraph('<w:r><w:t>1</w:t><w:br/><w:t>200,00</w:t></w:r>')}</w:tc>`],
      ),
      '| Qté | Prix |\n| --- | --- |\n| 2 ; 150 | 1 ; 200,00 |',
    ],
    [
      'two beside each other, parted by a tab or blanks, are no single one either',
      paragraph('<w:r><w:t>Stylos 2</w:t><w:tab/><w:t>150,00</w:t></w:r>') +
        paragraph('Total 12    300 €') +
        paragraph('12,50    300 €'),
      'Stylos 2 ; 150,00\n\nTotal 12 ; 300 €\n\n12,50 300 €',
    ],
    [
      'a dash before a figure may be its sign',
      table(
        [cell('Solde'), cell('- 1 875,50 €')],
        [cell('(* 3)'), cell('– 5 à – 2 %')],
        [`<w:tc>${table([cell('Avoir'), cell('- 12')])}</w:tc>`, cell('* 3')],
      ) +
        ['- 350,00 €', '- 3 exemplaires', '- une table'].map((text) => paragraph(text)).join('') +
        paragraph('12,00 €', in_list(1)) +
        paragraph('3 lits', in_list(1)),
      '| Solde | - 1 875,50 € |\n| --- | --- |\n| (* 3) | – 5 à – 2 % |\n| Avoir - 12 | * 3 |\n\n' +
        '\\- 350,00 €\n\n\\- 3 exemplaires\n\n- une table\n\n\\- 12,00 €\n\n- 3 lits',
    ],
    [
      'raised ones stay raised',
      paragraph(
        `${run('1 200')}${run('1', raised)}${run(' €, 45 m')}${run('2', raised)}${run(', le 1')}${run('er', raised)}${run(' mai, 10')}${run('-3', raised)}`,
      ),
      '1 200¹ €, 45 m², le 1er mai, 10⁻³',
    ],
    [
      'cents and fractions are figures like others',
      paragraph(
        `${run('3', raised)}${run('/')}${run('4', set('vertAlign', 'subscript'))}${run(' du prix, 12,')}${run('50', raised)}${run(' € en 2024,')}${run('12', raised)}${run(' hors taxes')}`,
      ),
      '3/4 du prix, 12,50 € en 2024,¹² hors taxes',
    ],
    [
      'formulas stand on one line',
      paragraph(
        `${run('850 × ')}${formula(fraction('145,47', '143,46'))}${run(' ; 2')}${formula(fraction('3', '12'))}${run('9 ; ')}`,
      ) +
        paragraph(
          formula(
            `<m:d>${part('e', '1+0,03')}</m:d><m:sSup>${part('e', '10')}${part('sup', '5')}</m:sSup>${fraction('a+b', '2')}`,
          ),
        ),
      '850 × 145,47/143,46 ; 2 3/12 9 ;\n\n(1+0,03)10⁵(a+b)/2',
    ],
    [
      'signs of symbol fonts are shown',
      paragraph(
        `${sign('Symbol', 'F0B3')}${run(' 50 %, ')}${sign('Symbol', 'F02D')}${run('5, ')}${sign('Wingdings 2', 'F052')}${sign('Wingdings 2', 'F0A3')}${sign('MS Gothic', '2612')}${run('þo', '<w:rFonts w:ascii="Wingdings"/>')}`,
      ),
      '≥ 50 %, −5, ☑☐☒☑☐',
    ],
  ])('%s', (_, body, markdown) => expect(read_docx(make_docx(body, { numbering: dashes })).markdown).toBe(markdown));

  test('in a .doc', async () => {
    // \x07 ends a cell and \r a paragraph. \x1e comes out as a hyphen, and \x1f, which only allows
    // a break within a word, as nothing.
    const text =
      'L. 1234\x1e5 du cau\x1ftionnement : 1 2007 €, 4 512 €, non, secret, \uf0fe.\rA\x07- 12\x07\rB\x072\x07\r';
    // Each pair ties a stretch of the text to its properties. The 7 becomes a raised one, "4 512
    // €" stays as it is, and the last two stretches are left out of the result.
    const file = make_doc(text, undefined, [
      ['7', '482a01'],
      ['4 512 €', '40880300'],
      ['non, ', '000801'],
      ['secret, ', '3c0801'],
    ]);
    expect((await read_doc(file)).markdown).toBe(
      'L. 1234-5 du cautionnement : 1 200⁷ €, 4 512 €, ☑.\n\n| A | - 12 |\n| --- | --- |\n| B | 2 |',
    );
  });
});

describe('headers and footers', () => {
  // A field in its long form: its code, then the result that was last shown. That result is an
  // ordinary run, so only the code before it tells that "2" is a page number.
  const field = (code: string, shown: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> ${code} </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${run(shown)}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
  const page_number = `${run('Page ')}${field('PAGE', '2')}${run(' sur ')}${field('NUMPAGES', '9')}`;
  // Each key is split at its blank into the kind and the type of a reference. "BAIL" repeats the
  // body's "Bail" in capitals, and "Cabinet Morel" stands in header and footer, so neither may
  // appear a second time. The dash before "Page 2 sur 9" has to go with the page number.
  const edges: Record<string, string> = {
    'header first': paragraph('Ancien client'),
    'header default': paragraph('Cabinet Morel') + paragraph('BAIL') + paragraph(field('PAGE', '2')),
    'footer default':
      paragraph('Cabinet Morel') + paragraph(`${run('Réf. 24/117 – ')}${page_number}`) + paragraph(page_number),
  };

  test('say what the text doesn’t say, once, and without the number of a page', () => {
    const names = Object.keys(edges);
    // The position in `names` ties the reference, the link and the file of an edge together, as e0
    // and 0.xml for the first.
    const references = names.map(
      (name, id) => `<w:${name.split(' ')[0]}Reference w:type="${name.split(' ')[1]}" r:id="e${id}"/>`,
    );
    const links = names.map(
      (name, id) => `<Relationship Id="e${id}" Type="t/${name.split(' ')[0]}" Target="${id}.xml"/>`,
    );
    // Footers get a w:hdr root as well, so only the reference and the link tell them from headers.
    // The section lacks titlePg, without which Word shows no header of a first page: "Ancien
    // client" is expected nowhere.
    const file = make_zip({
      'word/document.xml': `<w:document xmlns:w="w" xmlns:r="r"><w:body>${paragraph('Bail')}${paragraph('Le loyer.')}<w:sectPr>${references.join('')}</w:sectPr></w:body></w:document>`,
      'word/_rels/document.xml.rels': `<Relationships>${links.join('')}</Relationships>`,
      ...Object.fromEntries(names.map((name, id) => [`word/${id}.xml`, `<w:hdr xmlns:w="w">${edges[name]}</w:hdr>`])),
    });
    expect(read_docx(file).markdown).toBe('Cabinet Morel\n\nBail\n\nLe loyer.\n\nRéf. 24/117');
  });
});

describe('text that nobody sees', () => {
  const secret = 'ramené à douze mille euros';
  const white = set('color', 'FFFFFF');
  const shading = '<w:shd w:val="clear" w:fill="1F3864"/>';
  // "Bande" paints its paragraphs. "Table" paints only through a tblStylePr, the part of a table
  // style that holds for some of its rows, which `paints_cells` has to look into.
  const styles = `${style('Bande', `<w:pPr>${shading}</w:pPr>`)}${style('Table', `<w:tblStylePr><w:tcPr>${shading}</w:tcPr></w:tblStylePr>`)}`;
  const read = (body: string) => read_docx(make_docx(`${paragraph('Le prix.')}${body}`, { styles })).markdown;
  const table = (cell: string, properties = '') =>
    `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tr><w:tc>${cell}</w:tc></w:tr></w:tbl>`;

  // A size of 2 is in half-points, so these letters are one point high.
  test.each([
    ['white', white],
    ['tiny', set('sz', 2)],
    ['hidden', '<w:vanish/>'],
  ])('%s type is named as such, and not analysed', (_, properties) => {
    const markdown = read(paragraph(run(secret, properties)));
    expect(markdown).toBe(`Le prix.\n\n> **Texte invisible :** ${secret}`);
    // The reader of the Markdown still sees the phrase, under its label. The analysis gets the
    // text without it, and only learns that there was some.
    expect(analysed_text(markdown)).toMatchObject({ has_invisible: true, text: expect.not.stringContaining(secret) });
  });

  // Each case puts the ground in another place, and one is enough to make white letters count as
  // visible. For the shading, "clear" alone would be plain, but its fill is neither "auto" nor
  // white.
  test.each([
    ['of its letters', paragraph(run(secret, white + shading))],
    ['of its marker', paragraph(run(secret, white + set('highlight', 'black')))],
    ['of its paragraph', paragraph(run(secret, white), shading)],
    ['of its style', paragraph(run(secret, white), set('pStyle', 'Bande'))],
    ['of its cell', table(`<w:tcPr>${shading}</w:tcPr>${paragraph(run(secret, white))}`)],
    ['of its table’s style', table(paragraph(run(secret, white)), set('tblStyle', 'Table'))],
    ['of a picture behind it', paragraph(`<w:r><wp:anchor behindDoc="1"/></w:r>${run(secret, white)}`)],
    [
      'of its box',
      paragraph(`<w:r><w:pict><w:txbxContent>${paragraph(run(secret, white))}</w:txbxContent></w:pict></w:r>`),
    ],
  ])('white type is seen on the ground %s', (_, body) => expect(read(body)).toBe(`Le prix.\n\n${secret}`));

  test('a few white letters may be the place for a signature', () => {
    // These nine letters come out as ordinary text, while the 26 characters of `secret` in the
    // same white are named as invisible.
    expect(read(paragraph(run('sigclient', white)))).toBe('Le prix.\n\nsigclient');
  });
});

describe('paragraphs set with tabs', () => {
  const stops = (...places: [kind: string, at: number][]) =>
    `<w:tabs>${places.map(([kind, at]) => `<w:tab w:val="${kind}" w:pos="${at}"/>`).join('')}</w:tabs>`;
  // At a right stop the text ends at the stop, so its length doesn't move the next tab on. In
  // "Prêt", the first tab leads to 5600 and the second to 8500, which puts the sum under
  // "Monsieur".
  const right = stops(['right', 5600], ['right', 8500]);
  const tabbed = (line: string) =>
    `<w:r>${line.replace(/[^\t]+/g, '<w:t>$&</w:t>').replaceAll('\t', '<w:tab/>')}</w:r>`;
  const read = (lines: string[], properties: string) =>
    read_docx(
      make_docx(lines.map((line) => paragraph(tabbed(line), properties)).join(''), {
        styles: style('Compte', `<w:pPr>${right}</w:pPr>`),
      }),
    ).markdown;
  // "Passif" has no tab. It becomes a row because it is short and the rows above and below it both
  // hold sums.
  const accounts = [
    '\tMadame\tMonsieur',
    'Livret\t1 200,00\t',
    'Passif',
    'Prêt\t\t- 45 000,00',
    'Total\t1 200,00\t- 45 000,00',
  ];
  const table =
    '|  | Madame | Monsieur |\n| --- | --- | --- |\n| Livret | 1 200,00 |  |\n| Passif |  |  |\n' +
    '| Prêt |  | - 45 000,00 |\n| Total | 1 200,00 | - 45 000,00 |';

  // With the hanging indent, 284 is a stop as well. The line of names starts empty and needs two
  // tabs to reach 5600, while "Livret bleu" already ends behind 284 and needs one. In the last
  // case the label has 51 characters, which may or may not pass the stop at 5000, so its row stays
  // one text. That is one row of four, less than the third at which the table would be given up.
  test.each([
    ['the stops of the paragraph give the columns', accounts, right, table],
    ['so do those of its style', accounts, set('pStyle', 'Compte'), table],
    [
      'a hanging indent is a stop too',
      ['\t\tMadame\tMonsieur', 'Compte courant\t\t12,00', 'Livret bleu\t15,00\t16,00'],
      `${right}<w:ind w:left="284" w:hanging="284"/>`,
      '|  | Madame | Monsieur |\n| --- | --- | --- |\n| Compte courant |  | 12,00 |\n| Livret bleu | 15,00 | 16,00 |',
    ],
    [
      'a text that may reach over the first stop claims no column',
      [
        '\tÉpoux\tÉpouse',
        'Apport\t\t25 000,00',
        `Donation reçue ${'d’un parent '.repeat(3)}\t42 000,00`,
        'Total\t42 000,00\t25 000,00',
      ],
      stops(['left', 5000], ['left', 7000]),
      '|  | Époux | Épouse |\n| --- | --- | --- |\n| Apport |  | 25 000,00 |\n' +
        '| Donation reçue d’un parent d’un parent d’un parent 42 000,00 |  |  |\n| Total | 42 000,00 | 25 000,00 |',
    ],
  ])('are a table if they hold accounts: %s', (_, lines, properties, markdown) =>
    expect(read(lines, properties)).toBe(markdown),
  );

  // A case without a third value gets the two right stops. The empty string of "usual stops" does
  // count as a value and leaves the paragraphs with no stops of their own. "Names at stops of
  // their own" fails because "Madame" stands at 8500 and all the sums at 5600.
  test.each([
    ['signatures', ['Le bailleur\tLe preneur', 'Mme Corre\tM. Lebreton']],
    [
      'clauses',
      ['1.\tLe loyer est de 14 400,00 €.', '2.\tLe dépôt est de 3 600,00 €.', 'a)\t1 200,00 €', 'b)\t300,00 €'],
    ],
    ['a table of contents', ['Objet\t3', 'Loyer\t12', 'Charges\t112']],
    ['a letterhead', ['Tél.\t02 98 44 12 10', 'SIREN\t812 345 678', 'RCS\t812 345 678']],
    [
      'a description',
      ['Preneur\tSARL Café du Port', 'Durée\tneuf ans', 'Loyer\t14 400,00 €', 'Dépôt\t3 600,00 €', 'Usage\tcafé'],
    ],
    ['a single column, which may hold anything', ['Rennes\t35 000', 'Brest\t29 200', 'Loyer\t800,00 €']],
    ['a timetable', ['Lundi\t9.00\t12.00', 'Mardi\t9.30\t12.30']],
    ['usual stops', ['\tMadame\tMonsieur', 'Livret\t1 200,00\t', 'Prêt\t\t45 000,00'], ''],
    ['centred lines', accounts, right + set('jc', 'center')],
    ['names at stops of their own', ['\t\tMadame', 'Livret\t1 200,00', 'Prêt\t45 000,00']],
    ['columns that are named anew', [...accounts, '\tÉpoux\tÉpouse', 'Eau\t12,00\t13,00']],
    ['columns set with blanks', ['\tMadame      Monsieur', 'Livret\t12,00      13,00', 'Prêt\t\t45 000,00']],
  ])('stay as they are: %s', (_, lines, properties = right) => expect(read(lines, properties)).not.toContain('|'));
});

test('a .doc keeps its typed headings and its tables', async () => {
  // With no title above it, the article is a heading of the first rank; below "BAIL COMMERCIAL" it
  // was one of the second.
  const { markdown } = await read_doc(make_doc('Article 2 : Durée\rNeuf ans.\rLot\x07Somme\x07\rA\x0712\x07\r'));
  expect(markdown).toBe('# Article 2 : Durée\n\nNeuf ans.\n\n| Lot | Somme |\n| --- | --- |\n| A | 12 |');
});

test('in a .doc, the sums of a row with joined cells claim no column', async () => {
  // The last row has two cells for three columns, and nothing tells which one is the wider. 850,00
  // might belong to "Dû" or to "Payé", so it joins its label.
  const { markdown } = await read_doc(make_doc('Lot\x07Dû\x07Payé\x07\rA\x07850,00\x07\x07\rTotal\x07850,00\x07\r'));
  expect(markdown).toBe('| Lot | Dû | Payé |\n| --- | --- | --- |\n| A | 850,00 |  |\n| Total 850,00 |  |  |');
});

describe('a file embedded in a .docx', () => {
  const xml = (content: string) => `<?xml version="1.0"?>${content}`;
  // The target "page" has no extension, so its format can only be told from its content. The link
  // to the styles leads to a part that isn't packed, and reading has to go on without it.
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
  // A line that parts the sections is "--" and the boundary, hence four dashes here. The boundary
  // stands on a folded header line, and the picture after the page must not reach the text.
  const archive = (encoding: string, content: string) =>
    [
      'MIME-Version: 1.0\r\nContent-Type: multipart/related;\r\n    boundary="--=part"\r\n',
      `----=part\r\nContent-Type: text/html\r\nContent-Transfer-Encoding: ${encoding}\r\n\r\n${content}\r\n`,
      '----=part\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64\r\n\r\nAAAA\r\n----=part--',
    ].join('\r\n');

  // "=" has to be encoded first, or the signs added for "é" and for the soft line break would be
  // encoded too. The "û" stays unencoded, so decoding must also keep letters that stand as they
  // are.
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
    // "PK" also opens a zip file, so these two letters alone must not be enough to refuse a text.
    expect(read_docx(embed('PKF Audit certifie.')).markdown).toBe('PKF Audit certifie.');
  });

  // %j prints the content as JSON, which keeps the control characters readable in the test's name.
  test.each(['{\\rtf1 Bail}', 'PK\x03\x04'])('another format is refused: %j', (content) => {
    expect(() => read_docx(embed(content))).toThrow('embedded');
  });
});
