import { type Editor, Extension } from '@tiptap/core';
import { DOMSerializer } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { type MarkdownDocument, read_markdown } from './read-markdown.ts';
import { write_over_source } from './write-over-source.ts';

type MarkdownStorage = { original: MarkdownDocument | null };

declare module '@tiptap/core' {
  interface Storage {
    markdownText: MarkdownStorage;
  }
}

/**
 * Loads Markdown and remembers the source, so that unedited parts are written back unchanged. HTML stays plain text,
 * bare URLs don't become links, and single line breaks are spaces.
 */
export const MarkdownText = Extension.create<object, MarkdownStorage>({
  name: 'markdownText',

  addStorage() {
    return { original: null };
  },

  addGlobalAttributes() {
    // Lists keep their markers and numbers; otherwise a new item would start another list.
    const signs = { default: null, rendered: false };
    return [{ types: ['bulletList', 'orderedList'], attributes: { signs } }];
  },

  onBeforeCreate() {
    const { content } = this.editor.options;
    const original = read_markdown(this.editor.schema, typeof content === 'string' ? content : '');
    this.editor.storage.markdownText.original = original;
    this.editor.options.content = original.doc.toJSON();
  },

  addProseMirrorPlugins() {
    const { schema } = this.editor;
    // Links and images are rendered without their URL, but copied text must include it.
    const nodes = DOMSerializer.nodesFromSchema(schema);
    const marks = DOMSerializer.marksFromSchema(schema);
    const clipboardSerializer = new DOMSerializer(
      { ...nodes, image: ({ attrs }) => ['img', { src: attrs.src, alt: attrs.alt, title: attrs.title }] },
      { ...marks, link: ({ attrs }) => ['a', { href: attrs.href, title: attrs.title }, 0] },
    );
    return [new Plugin({ props: { clipboardSerializer } })];
  },
});

/** The document as Markdown. */
export function editor_markdown(editor: Editor): string {
  const { original } = editor.storage.markdownText;
  if (!original) throw new Error('The editor was created without the extension "markdownText"');
  return write_over_source(original, editor.state.doc);
}
