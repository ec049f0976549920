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

  test('comes back to the letter when nothing was edited', () => {
    const retyped = schema.nodeFromJSON(original.doc.toJSON());
    expect(write_over_source(original, retyped)).toBe(contract);
  });

  test('changes in one word only, whichever word is edited', () => {
    const changed_elsewhere = words_of(original.doc).filter(({ word, from, marks }) => {
      const change = new Transform(original.doc);
      change.replaceWith(from, from + word.length, schema.text('MODIFIÉ', marks));
      return write_over_source(original, change.doc).replace('MODIFIÉ', word) !== contract;
    });
    expect(changed_elsewhere.map(({ word }) => word)).toEqual([]);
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
  [paragraph('Titre', '==='), 'Titre\\\n\\==='],
  [paragraph('# n° 3'), '\\# n° 3'],
  [paragraph('-5 % ou 5 * 3, n_o_m, [NOM]'), '-5 % ou 5 * 3, n_o_m, [NOM]'],
  [paragraph('*a* _b_ `c` ~~d~~ [e](f)'), '\\*a\\* \\_b\\_ \\`c\\` \\~\\~d\\~\\~ \\[e\\](f)'],
  [paragraph('<b>gras</b> &copy; C:\\Dossiers'), '\\<b>gras\\</b> \\&copy; C:\\\\Dossiers'],
  [node('heading', { level: 2 }, schema.text('Dièse #')), '## Dièse \\#'],
  [node('codeBlock', null, schema.text('```')), '````\n```\n````'],
  [table(['a | b', 'c'], ['', '`']), '| a \\| b | c |\n| --- | --- |\n|  | \\` |'],
])('%s is written as %j and read back', (block, expected) => {
  const text = write_markdown([block], { references: {} });
  expect(text).toBe(expected);
  expect(read_markdown(schema, text).doc.toJSON()).toEqual(node('doc', null, block).toJSON());
});

test('marks give way where Markdown has no signs for them, and no sign is left in the text', () => {
  const bold = schema.marks['bold']?.create();
  const strike = schema.marks['strike']?.create();
  if (!bold || !strike) throw new Error('marks missing');
  const cases = [
    [schema.text(' gras ', [bold]), schema.text('suite')],
    [schema.text('l’', [bold]), schema.text('avocat')],
    [schema.text('mot', [bold, strike]), schema.text('suite')],
  ].map((texts) => write_markdown([node('paragraph', null, ...texts)], { references: {} }));
  expect(cases).toEqual(['**gras** suite', '**l**’avocat', '**mot**suite']);
});

test('a cell holds one line: what Markdown can’t put there becomes spaces, no text is lost', () => {
  const list = node('bulletList', null, node('listItem', null, paragraph('c')));
  const cell = node('tableCell', null, paragraph('a', 'b'), list);
  const merged = node('tableCell', { colspan: 2 }, paragraph('d'));
  const rows = [node('tableRow', null, cell, cell), node('tableRow', null, merged)];
  expect(write_markdown([node('table', null, ...rows)], { references: {} })).toBe(
    '| a b c | a b c |\n| --- | --- |\n| d |  |',
  );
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

function words_of(doc: Node) {
  const words: { word: string; from: number; marks: Node['marks'] }[] = [];
  doc.descendants((child, place) => {
    for (const match of (child.text ?? '').matchAll(/[\p{L}\p{N}]+/gu)) {
      words.push({ word: match[0], from: place + match.index, marks: child.marks });
    }
  });
  return words;
}
