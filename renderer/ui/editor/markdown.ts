import { type Editor, Extension } from '@tiptap/core';
import { type MarkdownDocument, read_markdown } from './read-markdown.ts';
import { write_over_source } from './write-over-source.ts';

type MarkdownStorage = { original: MarkdownDocument | null };

declare module '@tiptap/core' {
  interface Storage {
    markdownText: MarkdownStorage;
  }
}

/** Lets the editor start from a Markdown text, and remembers it: what isn't edited is written back as it was. */
export const MarkdownText = Extension.create<object, MarkdownStorage>({
  name: 'markdownText',

  addStorage() {
    return { original: null };
  },

  onBeforeCreate() {
    const { content } = this.editor.options;
    const original = read_markdown(this.editor.schema, typeof content === 'string' ? content : '');
    this.storage.original = original;
    this.editor.options.content = original.doc.toJSON();
  },
});

/** The document as Markdown. */
export function editor_markdown(editor: Editor): string {
  const { original } = editor.storage.markdownText;
  if (!original) throw new Error('The editor was created without the extension "markdownText"');
  return write_over_source(original, editor.state.doc);
}
