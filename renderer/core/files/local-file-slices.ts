/*
 * Decides how a local file can be previewed and reads its text in pieces. The kind comes from the
 * route registered for its name and type. The reader keeps its position, its decoder and an
 * unfinished line between calls, so slices come in order, and the excerpt helpers shorten the
 * joined result.
 */
import { route_of_file } from '#renderer/manifest/registries/source-routes.ts';

export const PREVIEW_SLICE_BYTES = 131_072;
export const EXCERPT_MAX_CHARS = 3000;

type NamedFile = Pick<File, 'name' | 'type'>;
export type PreviewKind = 'text' | 'pdf' | 'unavailable';

/** With its dot, in lower case; empty when the name has none. */
export function file_extension({ name }: Pick<File, 'name'>): string {
  const dot = name.lastIndexOf('.');
  return dot === -1 ? '' : name.slice(dot).toLowerCase();
}

export function preview_kind(file: NamedFile | null | undefined): PreviewKind {
  if (!file) return 'unavailable';
  const route = route_of_file(file.name, file.type);
  if (route?.status !== 'routed') return 'unavailable';
  if (route.extractor === 'direct_text') return 'text';
  return route.extractor === 'pdf_helper' ? 'pdf' : 'unavailable';
}

export function is_markdown_file(file: NamedFile): boolean {
  if (preview_kind(file) !== 'text') return false;
  if (['.md', '.markdown'].includes(file_extension(file))) return true;
  // The type counts only when the name alone gives no route: "note" typed as text/markdown is
  // Markdown, "note.txt" is not.
  return route_of_file(file.name) === undefined && file.type === 'text/markdown';
}

type Slice = { text: string; fini: boolean };
export type SliceReader = { readonly fini: boolean; suivante: () => Promise<Slice> };

/** Reads a UTF-8 file slice by slice. A slice ends with a whole line when it holds a line end. */
export function create_slice_reader(file: Blob, size = PREVIEW_SLICE_BYTES): SliceReader {
  const decoder = new TextDecoder();
  let position = 0;
  let tail = '';
  let fini = false;
  let running: Promise<Slice> | undefined;

  async function read(): Promise<Slice> {
    const end = Math.min(position + size, file.size);
    const bytes = await file.slice(position, end).arrayBuffer();
    // Moved only once the bytes have arrived, so a failed read leaves the position where it was.
    position = end;
    fini = end === file.size;
    const text = tail + decoder.decode(bytes, { stream: !fini });
    // Without a line end, `lastIndexOf` gives -1, the sum is 0 and the whole text is taken, so a
    // very long line still makes progress.
    const cut = fini ? text.length : text.lastIndexOf('\n') + 1 || text.length;
    tail = text.slice(cut);
    return { text: text.slice(0, cut), fini };
  }

  return {
    get fini() {
      return fini;
    },
    suivante() {
      if (fini) return Promise.resolve({ text: '', fini });
      // Calls made during a read share its promise; two parallel reads would start from the same
      // position and mix up the decoder.
      running ??= read().finally(() => {
        running = undefined;
      });
      return running;
    },
  };
}

/** `more` says that the text goes on beyond what was given. */
export function cut_excerpt(text: string, length = EXCERPT_MAX_CHARS, more = false): string {
  if (text.length <= length) return more ? `${text}…` : text;
  // A cut between the two halves of an emoji would leave a lone surrogate, so "ab😀" cut at 3 gives
  // "ab…".
  return `${text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')}…`;
}

export function excerpt_of(blocks: readonly string[], fini: boolean): string {
  let text = '';
  for (const block of blocks) {
    // Goes on at exactly the maximum, so that `cut_excerpt` can see whether more text follows.
    if (text.length > EXCERPT_MAX_CHARS) break;
    text += block;
  }
  return cut_excerpt(text, EXCERPT_MAX_CHARS, !fini);
}
