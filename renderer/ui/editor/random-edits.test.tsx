/*
 * Applies random edits to random Markdown documents and checks what is saved. For each of 150
 * seeds it joins some clauses into a source, opens an editor on it, makes one to three edits and
 * compares the written Markdown with the editor's document and with the source. It then undoes
 * everything and expects the source back, character for character. Faults are collected with their
 * seed and edits, so that one run shows them all.
 */
import { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { expect, test } from 'vitest';
import { EDITOR_EXTENSIONS } from './extensions.ts';
import { editor_markdown } from './markdown.ts';
import { read_markdown } from './read-markdown.ts';

/**
 * Clauses meet in random order and may repeat, so neighbours can change each other's meaning. The
 * indented code, for instance, becomes a paragraph of the last item when it follows the list with
 * `*   trois`.
 */
const CLAUSES = [
  '# CONTRAT DE BAIL',
  'Article 1  \n**Objet**\n---',
  '1.1 Le Preneur verse 1\u202f200\u00a0€\nsous trente jours,\nsauf accord.',
  '«\u00a0Le _secret_ est **absolu *et* général**\u00a0», a dit __Me Lefèvre__.',
  'Fait à Paris,  \nle 3 mars 2024,\\\nen deux exemplaires.   ',
  'Signature : ________________\nDate : ..........',
  'Voir [Légi**france**](https://exemple.fr/a_b "Code civil"), https://exemple.fr/_c_/ et <https://exemple.fr/d>.',
  'Le champ [NOM], la note[^1], C:\\Dossiers, 5 * 3, a_b et &nbsp;&sect; 2 <br> <b>gras</b>.',
  '[^1]: Ibid.',
  'E\u0301te\u0301 👩‍⚖️ `x|y` ~~biffé~~ ![Plan](plan.png)',
  '*   un\n*   deux\n\n    suite\n*   trois',
  '+ plus\n+ moins\n  ligne\nlâche',
  '1. Objet\n   1. Sous-objet\n      - détail\n   2. Second\n2. Prix',
  '1. un\n1. deux\n\n   > cité\n   > ici',
  '5) cinq\n6) six',
  '> Citation\nlâche\n>\n> - liste',
  '| Lot | Prix |\n|:----|-----:|\n| A \\| B   |   10 € |\n| **C** |  |',
  'a | b\n--- | ---\n1 | 2',
  '~~~texte\ncode\n  en retrait\n~~~',
  '    code\n    en retrait',
  '<!-- à relire -->',
  '***',
];
/**
 * Mostly strings that Markdown would read as syntax. They are inserted by a plain transaction,
 * which runs no input rules, so they are literal text that has to survive saving.
 */
const TYPED = ['mot', ' de plus ', '1. ', '- ', '# ', '*x*', '|', '[a](b)', '\\', '« oui »', '&amp;', '---'];

/** A seeded generator, so that runs are repeatable. */
function random_numbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // `Math.imul` keeps the low 32 bits exact and `>>> 0` makes them unsigned, so the quotient
    // below is at least 0 and less than 1. Seed 1 gives 1015568748, about 0.236, and `random(8)`
    // is then 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

function edit_somewhere(editor: Editor, random: (below: number) => number): string {
  const places: number[] = [];
  editor.state.doc.descendants((node, place) => {
    // Both ends of a text count: "abc" in a first paragraph gives the positions 1 to 4. An empty
    // paragraph gives one.
    if (node.isTextblock) for (let at = 0; at <= node.content.size; at++) places.push(place + 1 + at);
  });
  if (places.length === 0) return 'no text';
  const index = random(places.length);
  const from = places[index] ?? 1;
  // At most 19 places further on, so a range can be empty or reach into following blocks. The
  // places are in document order, so `to` is never before `from`.
  const to = places[Math.min(places.length - 1, index + random(20))] ?? from;
  const text = TYPED[random(TYPED.length)] ?? '';
  const edits: Record<string, () => void> = {
    type: () => editor.view.dispatch(editor.state.tr.insertText(text, from)),
    delete: () => editor.commands.deleteRange({ from, to }),
    bold: () => editor.chain().setTextSelection({ from, to }).toggleBold().run(),
    italic: () => editor.chain().setTextSelection({ from, to }).toggleItalic().run(),
    heading: () => editor.chain().setTextSelection({ from, to }).toggleHeading({ level: 2 }).run(),
    list: () => editor.chain().setTextSelection({ from, to }).toggleBulletList().run(),
    quote: () => editor.chain().setTextSelection({ from, to }).toggleBlockquote().run(),
    ...Object.fromEntries(
      ['Enter', 'Shift-Enter', 'Backspace', 'Tab'].map((key) => [
        key,
        () => editor.chain().setTextSelection(from).keyboardShortcut(key).run(),
      ]),
    ),
  };
  const names = Object.keys(edits);
  const name = names[random(names.length)] ?? 'type';
  edits[name]?.();
  // `text` is reported for every kind of edit, though only `type` inserts it.
  return `${name} ${from}-${to} ${JSON.stringify(text)}`;
}

/** All non-space characters, since Markdown drops white space at the edges of a text. */
function letters_of(doc: Node): string {
  // An image counts as its `src`, so a lost image shows up as missing letters.
  return doc.textBetween(0, doc.content.size, '', (leaf) => leaf.attrs['src'] ?? '').replace(/\s/g, '');
}

test('edits of all kinds keep every letter and every other block, and undone they leave the source as it was', () => {
  const faults: string[] = [];
  for (let seed = 1; seed <= 150; seed++) {
    // Blocks, line ends and edits all draw from this one sequence. An extra or reordered call
    // changes everything after it for the same seed.
    const random = random_numbers(seed);
    const blocks = Array.from({ length: 1 + random(8) }, () => CLAUSES[random(CLAUSES.length)]);
    // About a quarter of the sources use CRLF, which the saved text has to keep.
    const line_end = random(4) === 0 ? '\r\n' : '\n';
    const source = `${blocks.join('\n\n')}\n`.replaceAll('\n', line_end);
    const editor = new Editor({
      element: document.createElement('div'),
      extensions: EDITOR_EXTENSIONS,
      content: source,
    });
    // Read with the editor's own schema, since nodes of different schemas are never equal and the
    // block check below would pass without testing anything.
    const original = read_markdown(editor.schema, source);
    const edits = Array.from({ length: 1 + random(3) }, () => edit_somewhere(editor, random)).join(', ');

    const saved = editor_markdown(editor);
    const { doc } = editor.state;
    if (letters_of(read_markdown(editor.schema, saved).doc) !== letters_of(doc))
      faults.push(`letters: ${seed} ${edits}`);
    // A top-level block that still exists unchanged in the document must appear in the saved text
    // exactly as it was written, including its markers and spacing. Its position is not checked.
    const changed = original.blocks.filter(
      ({ node, from, to }) => doc.children.some((child) => child.eq(node)) && !saved.includes(source.slice(from, to)),
    );
    if (changed.length > 0) faults.push(`other block: ${seed} ${edits}`);

    // Edits made in quick succession may share one history step, so this undoes until nothing is
    // left instead of counting edits.
    while (editor.can().undo()) editor.commands.undo();
    if (editor_markdown(editor) !== source) faults.push(`undo: ${seed} ${edits}`);
    editor.destroy();
  }
  expect(faults).toEqual([]);
});
