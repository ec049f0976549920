import { Extension, type KeyboardShortcutCommand } from '@tiptap/core';
import Image from '@tiptap/extension-image';
import Link from '@tiptap/extension-link';
import { TableKit } from '@tiptap/extension-table';
import { CellSelection } from '@tiptap/pm/tables';
import StarterKit from '@tiptap/starter-kit';
import { translate } from '#renderer/i18n/translate.ts';
import { MarkdownText } from './markdown.ts';
import { ONE_LINE_CELLS, OneLineTexts } from './one-line-texts.ts';

/** Looks like a link, but its URL stays in the document and is never put in the DOM. */
export const InertLink = Link.extend({
  // The default rule would turn pasted URLs into links.
  addPasteRules: () => [],
  renderHTML() {
    return [
      'span',
      { 'data-slot': 'editor-link', class: 'text-text-secondary underline decoration-dotted underline-offset-2' },
      0,
    ];
  },
}).configure({ openOnClick: false, autolink: false, linkOnPaste: false, HTMLAttributes: {} });

/** Shows an image's name; its file is never fetched. */
export const EditorImage = Image.extend({
  renderHTML({ node }) {
    const alt: unknown = node.attrs.alt;
    const text =
      typeof alt === 'string' && alt !== ''
        ? translate('core.editor.image_with_alt', { alt })
        : translate('core.editor.image_without_alt');
    return ['span', { 'data-slot': 'editor-image', class: 'text-text-secondary italic' }, text];
  },
}).configure({ inline: true, allowBase64: true });

/** Backspace removes a row or a column that is selected whole, as it removes a whole table. Delete only empties the cells. */
const TableLines = Extension.create({
  name: 'tableLines',
  // Its key binding takes precedence over the one that empties cells.
  priority: 200,
  addKeyboardShortcuts: () => ({ Backspace: delete_selected_line }),
});

const delete_selected_line: KeyboardShortcutCommand = ({ editor: { commands, state } }) => {
  const { selection } = state;
  if (!(selection instanceof CellSelection) || selection.isRowSelection() === selection.isColSelection()) return false;
  return selection.isRowSelection() ? commands.deleteRow() : commands.deleteColumn();
};

export const EDITOR_EXTENSIONS = [
  StarterKit.configure({ link: false, underline: false }),
  InertLink,
  EditorImage,
  TableKit.configure({ tableCell: false, tableHeader: false }),
  TableLines,
  ...ONE_LINE_CELLS,
  OneLineTexts,
  MarkdownText,
];
