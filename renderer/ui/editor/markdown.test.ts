import { getSchema } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Transform } from '@tiptap/pm/transform';
import { describe, expect, test } from 'vitest';
import contract from './contract.sample.md?raw';
import { EDITOR_EXTENSIONS } from './extensions.ts';
import { type MarkdownDocument, read_markdown } from './read-markdown.ts';
import { write_markdown } from './write-markdown.ts';
import { write_over_source } from './write-over-source.ts';

const schema = getSchema(EDITOR_EXTENSIONS);

describe('an edited contract', () => {
  const original = read_markdown(schema, contract);

  test('comes back unchanged when nothing was edited', () => {
    const retyped = schema.nodeFromJSON(original.doc.toJSON());
    expect(write_over_source(original, retyped)).toBe(contract);
  });

  test('changes in one letter only, wherever it is typed', () => {
    const changed_elsewhere = text_places(original.doc)
      .filter((_, index) => index % 5 === 0)
      .map((place) => {
        const letter = schema.text('Ω', original.doc.resolve(place).marks());
        return write_over_source(original, new Transform(original.doc).insert(place, letter).doc);
      })
      .filter((text) => text.replace('Ω', '') !== contract);
    expect(changed_elsewhere).toEqual([]);
  });

  test('keeps its line ends', () => {
    const windows = read_markdown(schema, contract.replaceAll('\n', '\r\n'));
    const change = new Transform(windows.doc).insert(0, paragraph('Projet'));
    expect(write_over_source(windows, change.doc)).toBe(`Projet\r\n\r\n${windows.source}`);
  });
});

type Edit = (change: Transform, original: MarkdownDocument) => void;

test.each<[string, string, Edit, string]>([
  [
    'a deleted paragraph leaves the lists around it apart',
    '- a\n- b\n\nentre\n\n- c\n',
    (change, { doc }) => change.delete(place_of(doc, 1), place_of(doc, 2)),
    '- a\n- b\n\n* c\n',
  ],
  [
    'a deleted paragraph does not turn the code after it into a part of the list',
    '- a\n\nentre\n\n    code\n',
    (change, { doc }) => change.delete(place_of(doc, 1), place_of(doc, 2)),
    '- a\n\n```\ncode\n```\n',
  ],
  [
    'a heading that becomes a paragraph does not swallow the next line',
    '# Objet\nLe contrat\n',
    (change) => change.setNodeMarkup(0, schema.nodes['paragraph']),
    'Objet\n\nLe contrat\n',
  ],
  [
    'addresses defined between deleted blocks stay',
    '[a][1]\n\nb\n\n[1]: http://a.fr\n\nc',
    (change, { doc }) => change.delete(place_of(doc, 1), doc.content.size),
    '[a][1]\n\n[1]: http://a.fr',
  ],
  [
    'a new item takes the sign of its list, and the numbers go on',
    '+ a\n+ b\n\nentre\n\n5) c\n6) d\n',
    (change) => change.split(4, 2).split(place_of(change.doc, 2) + 4, 2),
    '+ a\n+\n+ b\n\nentre\n\n5) c\n6)\n7) d\n',
  ],
  [
    'a footnote is text, not an address, and a clause that is cut in two keeps its notes and links',
    'Loyer[^1] [le **bail** en cours][2] suite\n\n[^1]: Ibid.\n\n[2]: http://a.fr\n',
    (change) => change.insert(place_of(change.doc, 1) + 12, schema.text(' p. 3')).split(10),
    'Loyer[^1]\n\n[le **bail** en cours][2] suite\n\n[^1]: Ibid. p. 3\n\n[2]: http://a.fr\n',
  ],
  [
    'a moved table keeps its layout',
    '| a   |\n|:----|\n| 1   |\n\ntexte\n',
    (change, { doc }) => change.insert(doc.content.size, doc.child(0)).delete(0, doc.child(0).nodeSize),
    'texte\n\n| a   |\n|:----|\n| 1   |\n',
  ],
  [
    'the empty line that the editor keeps at the end is not written',
    '| a |\n|---|',
    (change, { doc }) => change.insert(doc.content.size, paragraph('')),
    '| a |\n|---|',
  ],
  ['an emptied document is empty', 'a\n\nb\n', (change, { doc }) => change.delete(0, doc.content.size), ''],
  ['an empty document takes text', '', (change) => change.insert(0, paragraph('a')), 'a'],
])('%s', (_, source, edit, expected) => {
  const original = read_markdown(schema, source);
  const change = new Transform(original.doc);
  edit(change, original);
  expect(write_over_source(original, change.doc)).toBe(expected);
});

/** Typed text that looks like Markdown, and formatting that Markdown writes with difficulty. */
test.each<[Node, string]>([
  [paragraph('1. Objet'), '1\\. Objet'],
  [paragraph('2) Prix'), '2\\) Prix'],
  [paragraph('- d’une part'), '\\- d’une part'],
  [paragraph('Le Client,', '- d’une part'), 'Le Client,\\\n\\- d’une part'],
  [paragraph('~~~'), '\\~\\~\\~'],
  [paragraph('Titre', '==='), 'Titre\\\n\\==='],
  [paragraph('# n° 3'), '\\# n° 3'],
  [paragraph('-5 % ou 5 * 3, n_o_m, [NOM]'), '-5 % ou 5 * 3, n_o_m, [NOM]'],
  [paragraph('*a* _b_ `c` ~~d~~ [e](f)'), '\\*a\\* \\_b\\_ \\`c\\` \\~\\~d\\~\\~ \\[e\\](f)'],
  [paragraph('<b>gras</b> &copy; C:\\Dossiers \\*'), '\\<b>gras\\</b> \\&copy; C:\\Dossiers \\\\\\*'],
  [paragraph('Signature : ____ ~ 3 %, https://a.fr/_b_/~c'), 'Signature : ____ ~ 3 %, https://a.fr/_b_/~c'],
  [node('heading', { level: 1 }, ...paragraph('BAIL', '1. Commercial').children), 'BAIL\\\n1\\. Commercial\n==='],
  [node('heading', { level: 2 }, schema.text('Dièse #')), '## Dièse \\#'],
  [node('codeBlock', null, schema.text('```')), '````\n```\n````'],
  [table(['a | b', 'c'], ['', '`']), '| a \\| b | c |\n| --- | --- |\n|  | \\` |'],
])('%s is written as %j and read back', (block, expected) => {
  const text = write_markdown([block], { references: {} });
  expect(text).toBe(expected);
  expect(read_markdown(schema, text).doc.toJSON()).toEqual(node('doc', null, block).toJSON());
});

/** Each text with the marks that it has. */
test.each<[[string, ...string[]][], string]>([
  [[[' gras ', 'bold'], ['suite']], '**gras** suite'],
  [
    [
      ['Article ', 'bold'],
      ['1', 'bold', 'italic'],
      [' : objet', 'italic'],
    ],
    '**Article *1*** *: objet*',
  ],
  [[['a, b', 'bold'], ['c', 'bold', 'italic'], ['d', 'italic'], [' ; '], ['e', 'italic']], '**a, bc**d ; *e*'],
  [
    [
      ['a, ', 'bold'],
      ['c', 'bold', 'italic'],
      ['d', 'italic'],
    ],
    '**a, _c_**_d_',
  ],
  [[['l’', 'bold'], ['avocat ; '], ['puis', 'italic']], '**l**’avocat ; *puis*'],
  [[['mot', 'bold', 'strike'], ['suite '], ['gras', 'bold']], '**mot**suite **gras**'],
])('%j is written as %j: a mark that Markdown cannot express there is dropped, the others stay', (texts, expected) => {
  const content = texts.map(([text, ...marks]) =>
    schema.text(
      text,
      marks.map((name) => schema.mark(name)),
    ),
  );
  expect(write_markdown([node('paragraph', null, ...content)], { references: {} })).toBe(expected);
});

function node(name: string, attrs: object | null, ...content: Node[]): Node {
  return schema.node(name, { ...attrs }, content);
}

/** One text a line. */
function paragraph(...lines: string[]): Node {
  const content = lines.flatMap((line, index) => [
    ...(index > 0 ? [schema.node('hardBreak')] : []),
    ...(line ? [schema.text(line)] : []),
  ]);
  return node('paragraph', null, ...content);
}

function table(...rows: string[][]): Node {
  const cells = (row: string[], name: string) => row.map((text) => node(name, null, paragraph(text)));
  return node(
    'table',
    null,
    ...rows.map((row, index) => node('tableRow', null, ...cells(row, index === 0 ? 'tableHeader' : 'tableCell'))),
  );
}

function place_of(doc: Node, index: number): number {
  return doc.children.slice(0, index).reduce((place, child) => place + child.nodeSize, 0);
}

function text_places(doc: Node): number[] {
  const places: number[] = [];
  doc.descendants((child, place) => {
    if (child.isText) places.push(...Array.from(child.text ?? '', (_, index) => place + index));
  });
  return places;
}
