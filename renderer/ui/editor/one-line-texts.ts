/*
 * Keeps table cells and headings from level 3 on one line during editing. HTML cells are flattened
 * while they are parsed, and pasted or dropped content is flattened before it enters a cell. Both
 * routes go through `join_texts`, which turns several blocks into one run of inline nodes. Enter
 * moves between cells instead of splitting a paragraph, and a pass after document changes replaces
 * the hard breaks that got in some other way.
 */
import { Extension, InputRule, type KeyboardShortcutCommand } from '@tiptap/core';
import { TableCell, TableHeader } from '@tiptap/extension-table';
import { DOMParser, Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import { Plugin, TextSelection } from '@tiptap/pm/state';
import { cellAround, nextCell } from '@tiptap/pm/tables';

/**
 * In Markdown, table cells and headings from level 3 are a single line. Their content is flattened while editing rather
 * than on save, so that the user sees it.
 */
export const ONE_LINE_CELLS = [
  TableCell.extend({ content: 'paragraph', parseHTML: () => [{ tag: 'td', getContent: read_cell }] }),
  TableHeader.extend({ content: 'paragraph', parseHTML: () => [{ tag: 'th', getContent: read_cell }] }),
];

export const OneLineTexts = Extension.create({
  name: 'oneLineTexts',
  // Its key bindings take precedence over the paragraph's.
  priority: 200,

  addKeyboardShortcuts() {
    return { Enter: go_to_cell_below, 'Shift-Enter': go_to_cell_below, 'Mod-Enter': go_to_cell_below };
  },

  addInputRules() {
    // Dashes that become a rule would tear the table in two.
    const keep_in_cell = new InputRule({
      find: /^(?:---|—-|___\s|\*\*\*\s)$/,
      handler({ state, range, match }) {
        // Returning null declines the match, so outside a table the same characters can still
        // become a rule.
        if (!cellAround(state.selection.$head)) return null;
        // `match[0]` includes the character being typed, which is not in the document yet, so the
        // whole match is written over the range.
        state.tr.insertText(match[0], range.from, range.to);
      },
    });
    return [keep_in_cell];
  },

  addProseMirrorPlugins() {
    return [
      new Plugin({
        props: {
          handlePaste(view, _, slice) {
            const { schema, selection, tr } = view.state;
            if (!(selection instanceof TextSelection) || !cellAround(selection.$head) || is_table(slice)) return false;
            // The slice is inline content with both sides closed (0, 0), so it goes into the
            // cell's paragraph without splitting it.
            view.dispatch(tr.replaceSelection(new Slice(join_texts(slice.content, schema), 0, 0)).scrollIntoView());
            return true;
          },
          handleDrop(view, event, slice, moved) {
            const { doc, schema, tr } = view.state;
            const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
            if (!place || !cellAround(doc.resolve(place.pos)) || is_table(slice)) return false;
            if (moved) tr.deleteSelection();
            // `place.pos` was measured before the dragged text was deleted, so it is mapped
            // through that deletion. Five characters dragged from 10-15 to 30 land at 25.
            view.dispatch(tr.insert(tr.mapping.map(place.pos), join_texts(slice.content, schema)));
            return true;
          },
        },
        appendTransaction(transactions, old, { doc, schema, tr }) {
          if (!transactions.some((change) => change.docChanged)) return null;
          // Only the changed range is searched. Raising a heading from level 2 to 3 makes the
          // whole heading differ, so its existing breaks are found too. In repeated text the end
          // of the difference can lie before its start, hence the `Math.max` below.
          const start = doc.content.findDiffStart(old.doc.content) ?? doc.content.size;
          const end = doc.content.findDiffEnd(old.doc.content)?.a ?? start;
          doc.nodesBetween(start, Math.max(start, end), (node, position, parent) => {
            if (node.type.name !== 'hardBreak') return;
            const is_small_heading = parent?.type.name === 'heading' && parent.attrs['level'] > 2;
            if (is_small_heading || cellAround(doc.resolve(position))) {
              // A break and a space both have size 1, so positions taken from `doc` stay valid for
              // the later replacements in `tr`.
              tr.replaceWith(position, position + 1, schema.text(' ', node.marks));
            }
          });
          return tr.docChanged ? tr : null;
        },
      }),
    ];
  },
});

const go_to_cell_below: KeyboardShortcutCommand = ({ editor }) => {
  const { doc, selection, tr } = editor.state;
  const cell = cellAround(selection.$head);
  const below = cell && nextCell(cell, 'vert', 1);
  if (below) {
    // `below` points in front of the cell. Searching backwards from behind it puts the cursor at
    // the end of its text.
    const end = below.pos + (below.nodeAfter?.nodeSize ?? 0);
    editor.view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(end), -1)).scrollIntoView());
  }
  // In the last row nothing moves, but the key still counts as handled, so no paragraph is split.
  return !!cell;
};

function is_table({ content }: Slice): boolean {
  // Single cells have another role and are therefore flattened like text.
  return /table|row/.test(content.firstChild?.type.spec['tableRole'] ?? '');
}

function read_cell(cell: globalThis.Node, schema: Schema): Fragment {
  const { content } = DOMParser.fromSchema(schema).parse(cell);
  return Fragment.from(schema.node('paragraph', null, join_texts(content, schema)));
}

/** The text of several blocks as one line. "2" above "150" must not become "2 150". */
function join_texts(blocks: Fragment, schema: Schema): Fragment {
  let line = Fragment.empty;
  let is_line_ended = false;
  blocks.descendants((node: Node) => {
    // The separator is only noted here and written once more text follows, so empty blocks and
    // breaks at either end leave no stray space.
    if (node.type.name === 'hardBreak' || (node.isTextblock && node.childCount > 0)) is_line_ended = line.size > 0;
    else if (node.isInline) {
      // "2" above "150" gives "2 ; 150", and "Lot" above "Prix" gives "Lot Prix". A sign before
      // the second figure, as in "- 5", counts as part of it.
      const are_figures = /\d$/.test(line.lastChild?.text ?? '') && /^(?:[-–−+]\s*)?\d/.test(node.text ?? '');
      if (is_line_ended) line = line.append(Fragment.from(schema.text(are_figures ? ' ; ' : ' ')));
      line = line.append(Fragment.from(node));
      is_line_ended = false;
    }
  });
  return line;
}
