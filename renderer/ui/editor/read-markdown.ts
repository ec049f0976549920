/*
 * Parses Markdown into an editor document and records which part of the source each top-level
 * block came from. One shared parser, extended with a rule for footnotes and one for bare URLs,
 * produces a flat list of tokens. `read_markdown` rebuilds the nesting with a stack: an opening
 * token starts a level, and its closing token turns the collected content into a node for the
 * level below. `read_text` runs just the inline half, for text without block structure.
 */
import { type Attrs, Mark, type Node, type Schema } from '@tiptap/pm/model';
import markdown_it from 'markdown-it';

/** A top-level block and its range in the source. */
export type SourceBlock = { node: Node; from: number; to: number };

/** Link reference definitions, by label. */
export type LinkReferences = Record<string, { title: string; href: string }>;

/**
 * Ranges in `blocks` are offsets into `source` as it was passed in, with its byte order mark and
 * line ends. `doc` can hold a node that is not in `blocks`, when the schema requires content and
 * the source has none.
 */
export type MarkdownDocument = {
  source: string;
  doc: Node;
  blocks: SourceBlock[];
  references: LinkReferences;
};

const markdown = markdown_it({ html: false, linkify: false, breaks: false });

// Keeps footnotes as editable text. Otherwise a short one would be parsed as a link definition.
const read_paragraph = markdown.block.ruler.getRules('').at(-1);
markdown.block.ruler.before(
  'reference',
  'footnote',
  (state, line, end, silent) => {
    // The first character of the line after its indentation. "[^1]: Ibid." matches, while a label
    // containing a space does not.
    const start = (state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0);
    const is_footnote = /^\[\^[^\s[\]]+\]:/.test(state.src.slice(start, state.eMarks[line]));
    // In silent mode the parser only asks whether this line may interrupt another block, so no
    // tokens may be added. Otherwise the paragraph rule reads the footnote along with its
    // continuation lines.
    return is_footnote && (silent || !!read_paragraph?.(state, line, end, silent));
  },
  { alt: ['paragraph', 'reference', 'blockquote'] },
);

/** A bare URL doesn't become a link, but its characters must not be parsed as Markdown either. */
export const BARE_ADDRESS = /https?:\/\/[^\s<>[\]\\`|*]*[^\s<>[\]\\`|*_~?!.,:;'")]/iy;

markdown.inline.ruler.after('text', 'address', (state, silent) => {
  // The link rule lowers `posMax` to the end of the label while it parses a link's text. There the
  // text keeps its normal parsing.
  const is_in_link = state.posMax < state.src.length;
  if (is_in_link || !state.src.startsWith('://', state.pos)) return false;
  // The text rule stops at a colon, so "https" has already been consumed when this rule runs. It
  // is looked up again in the five characters before, because the pattern has to match from the
  // scheme on.
  const scheme = /https?$/i.exec(state.src.slice(Math.max(0, state.pos - 5), state.pos));
  // The pattern is sticky and shared, so its start must be set before each use. Without a scheme
  // it starts at the colon and fails.
  BARE_ADDRESS.lastIndex = state.pos - (scheme?.[0].length ?? 0);
  const address = BARE_ADDRESS.exec(state.src);
  if (!address) return false;

  const end = address.index + address[0].length;
  // Only the part from the colon on is added, as the scheme is already pending.
  if (!silent) state.pending += state.src.slice(state.pos, end);
  state.pos = end;
  return true;
});

/** Whether a bracketed text matches a link definition. */
export function is_defined(label: string, references: LinkReferences): boolean {
  // Definitions are stored under normalized labels, so differences in case or in the amount of
  // white space don't matter.
  return markdown.utils.normalizeReference(label) in references;
}

type Token = ReturnType<typeof markdown.parse>[number];

/** `signs` are the markers of a list's items. */
type Reading = { name: string; attrs?: (token: Token, signs: string[]) => Attrs };

/** What a token, or the pair that opens and closes a block, becomes in the document. */
const BLOCKS: Record<string, Reading> = {
  paragraph: { name: 'paragraph' },
  heading: { name: 'heading', attrs: (token) => ({ level: Number(token.tag.slice(1)) }) },
  blockquote: { name: 'blockquote' },
  bullet_list: { name: 'bulletList', attrs: (_, signs) => ({ signs }) },
  ordered_list: {
    name: 'orderedList',
    // The parser sets `start` only when it isn't 1: "5) cinq" gives 5, and a list from 1 has no
    // attribute.
    attrs: (token, signs) => ({ signs, start: Number(token.attrGet('start') ?? 1) }),
  },
  list_item: { name: 'listItem' },
  table: { name: 'table' },
  tr: { name: 'tableRow' },
  th: { name: 'tableHeader', attrs: cell_attributes },
  td: { name: 'tableCell', attrs: cell_attributes },
  hr: { name: 'horizontalRule' },
  fence: { name: 'codeBlock', attrs: (token) => ({ language: token.info.trim() || null }) },
  code_block: { name: 'codeBlock' },
};

const MARKS: Record<string, Reading> = {
  strong: { name: 'bold' },
  em: { name: 'italic' },
  s: { name: 'strike' },
  link: { name: 'link', attrs: link_attributes },
};

/** Table row groups, which have no node in the document. */
const TRANSPARENT = new Set(['thead', 'tbody']);

/** `known_references` is for parsing a fragment whose links are defined elsewhere in the text. */
export function read_markdown(schema: Schema, source: string, known_references: LinkReferences = {}): MarkdownDocument {
  // The parser adds the definitions it finds to this object, so the caller's is copied. The first
  // definition of a label wins, which gives known references precedence over those in the source.
  const environment = { references: { ...known_references } };
  const tokens = markdown.parse(source.slice(text_start(source)), environment);
  const lines = line_ranges(source);
  const blocks: SourceBlock[] = [];
  const open: { token: Token; content: Node[]; signs: string[] }[] = [];

  const add = (token: Token, nodes: Node[]) => {
    // Only blocks without a parent get a source range. Nested ones become content of the innermost
    // open block.
    const parent = open.at(-1);
    if (parent) parent.content.push(...nodes);
    else for (const node of nodes) blocks.push({ node, ...source_range(source, lines, token) });
  };

  for (const token of tokens) {
    if (token.nesting === 1) {
      // The list is still on top of the stack here, so the marker must be stored before the item
      // is pushed. "1. un" and "1. deux" give ["1.", "1."], and bullets give just their sign.
      if (token.type === 'list_item_open') open.at(-1)?.signs.push(token.info + token.markup);
      open.push({ token, content: [], signs: [] });
    } else if (token.nesting === -1) {
      const closed = open.pop();
      // The block is made from its opening token, which carries the attributes and the line range.
      if (closed) add(closed.token, make_block(schema, closed.token, closed.content, closed.signs));
    } else if (token.type === 'inline') {
      add(token, read_inline(schema, token.children ?? []));
    } else {
      // Code ends with a line break that isn't part of the text. Just one is removed, so blank
      // lines at the end of a fence survive. Text nodes can't be empty, hence the empty list
      // below.
      const text = token.content.replace(/\n$/, '');
      add(token, make_block(schema, token, text ? [schema.text(text)] : []));
    }
  }

  const doc = schema.topNodeType.createAndFill(
    null,
    blocks.map((block) => block.node),
  );
  if (!doc) throw new Error('Markdown: the blocks do not make a document');
  return { source, doc, blocks, references: environment.references };
}

/** The text of a paragraph, heading or cell. */
export function read_text(schema: Schema, source: string, references: LinkReferences): Node[] {
  const [text] = markdown.parseInline(source, { references: { ...references } });
  return read_inline(schema, text?.children ?? []);
}

function make_block(schema: Schema, token: Token, content: Node[], signs: string[] = []): Node[] {
  const kind = token.type.replace(/_open$/, '');
  if (TRANSPARENT.has(kind)) return content;

  const reading = BLOCKS[kind];
  const type = reading && schema.nodes[reading.name];
  // An unknown token is an error, since skipping it would silently lose text.
  if (!type) throw new Error(`Markdown: no block for the token "${token.type}"`);
  // Table cells come with inline content directly, but their node holds a paragraph. An empty cell
  // has nothing to wrap, and `createAndFill` supplies what the schema requires.
  const is_bare_text = content[0]?.isInline && !type.inlineContent;
  const node = type.createAndFill(
    reading.attrs?.(token, signs),
    is_bare_text ? schema.nodes['paragraph']?.create(null, content) : content,
  );
  if (!node) throw new Error(`Markdown: unexpected content in "${reading.name}"`);
  return [node];
}

function read_inline(schema: Schema, tokens: Token[]): Node[] {
  const nodes: Node[] = [];
  const open: Mark[] = [];
  const add_text = (text: string, marks: Mark[]) => {
    // Added one by one: the code mark excludes some others, which apply again after it.
    if (text)
      nodes.push(
        schema.text(
          text,
          marks.reduce((set, mark) => mark.addToSet(set), Mark.none),
        ),
      );
  };

  for (const token of tokens) {
    const kind = token.type.replace(/_(?:open|close)$/, '');
    const mark = MARKS[kind];
    // Opening and closing tokens are properly nested, so a closing one always ends the latest
    // mark.
    if (mark && token.nesting === 1) open.push(schema.mark(mark.name, mark.attrs?.(token, [])));
    else if (mark) open.pop();
    else if (kind === 'text') add_text(token.content, open);
    else if (kind === 'softbreak') add_text(' ', open);
    else if (kind === 'code_inline') add_text(token.content, [...open, schema.mark('code')]);
    else if (kind === 'hardbreak') nodes.push(schema.node('hardBreak', undefined, undefined, open));
    else if (kind === 'image') nodes.push(schema.node('image', image_attributes(token), undefined, open));
    else throw new Error(`Markdown: no text for the token "${token.type}"`);
  }
  return nodes;
}

function link_attributes(token: Token): Attrs {
  return { href: token.attrGet('href'), title: token.attrGet('title') };
}

function image_attributes(token: Token): Attrs {
  // Formatting in the description is reduced to its text, so "a *b*" becomes "a b".
  const alt = markdown.renderer.renderInlineAsText(token.children ?? [], markdown.options, {});
  return { src: token.attrGet('src'), alt: alt || null, title: token.attrGet('title') };
}

function cell_attributes(token: Token): Attrs {
  // The parser gives alignment as a style: a column under `-----:` has `text-align:right`, which
  // yields "right". Without colons there is no style and the result is null.
  return { align: /text-align:(\w+)/.exec(token.attrGet('style') ?? '')?.[1] ?? null };
}

/** Skips a byte order mark. */
function text_start(source: string): number {
  return source.startsWith('\uFEFF') ? 1 : 0;
}

type Range = { from: number; to: number };

function line_ranges(source: string): Range[] {
  const ranges: Range[] = [];
  let from = text_start(source);
  for (const end of source.matchAll(/\r\n?|\n/g)) {
    ranges.push({ from, to: end.index });
    from = end.index + end[0].length;
  }
  ranges.push({ from, to: source.length });
  return ranges;
}

/** The source range of a block, without the trailing blank lines that some block types include. */
function source_range(source: string, lines: Range[], token: Token): Range {
  const [first, end] = token.map ?? [0, 0];
  let last = end - 1;
  const is_blank = (line: Range | undefined) => !!line && /^[ \t]*$/.test(source.slice(line.from, line.to));
  while (last > first && is_blank(lines[last])) last--;
  return { from: lines[first]?.from ?? 0, to: lines[last]?.to ?? 0 };
}
