/** Stands where text was left out, in a passage as in a quotation. */
export const OMISSION = '[…]';

/** The blank between two sentences, which doesn't follow an initial or an abbreviation: "M.", "Dr.", "Sté.", "art.". */
export const SENTENCE_END =
  /(?<=[.!?…](?: ?[»”"])?)(?<!(?:^|[^\p{L}])(?:\p{Lu}\p{Ll}{0,3}|MM|[a-zà]|al|art|arts|av|bull|cass|cf|ch|chap|chron|civ|com|crim|éd|env|ex|fasc|obs|ord|pén|pp|préc|réf|req|soc|spéc|tél|vol)\.)\s+(?=(?:[«“"] ?)?\p{Lu})/gu;

/** A heading, paragraph, list item or table row of a Markdown text, without the blanks around it. */
export type Block = {
  start: number;
  end: number;
  kind: 'heading' | 'row' | 'text';
  /**
   * What it can't be understood without: the opening of its list ("The court rejects these claims:"), the first row of its
   * table.
   */
  lead: Block | undefined;
  /** How it begins: a bullet, a kind of number, a bar, or the size of the first letter. */
  marker: string;
};

type Shape = Pick<Block, 'marker'> & { indent: number };
type ShapedBlock = Block & Shape & { follows_omission: boolean };
/** `items` is how the items under it look, known from the first one on. */
type Opening = { block: ShapedBlock; items?: Shape };

const BULLET = /^(?:[-*+•–—]|\(?(?:\d{1,3}|[a-z])\\?[.)°]) /;
const LEFT_OUT = /^\s*(?:\| )?\[…\]/;
const SEPARATOR = /^\|[-|: ]+$/;
/** Lines that were broken by hand are at least this long. */
const BROKEN_LENGTH = 45;
/** Lists within lists. */
const NESTED_MAX = 3;

function shape_of(line: string): Shape {
  const words = line.trimStart();
  const bullet = BULLET.exec(words)?.[0].trim().replace(/\d+/, '1').replace(/[a-z]/, 'a');
  const letter = /^\P{L}*\p{Ll}/u.test(words) ? 'small' : 'capital';
  return { indent: line.length - words.length, marker: words.startsWith('|') ? '|' : (bullet ?? letter) };
}

export function blocks_of(markdown: string): Block[] {
  const blocks = split_blocks(markdown);
  const openings: Opening[] = [];
  for (const [index, block] of blocks.entries()) {
    const before = blocks[index - 1];
    if (block.kind === 'heading') openings.length = 0;
    else block.lead = before && lead_of(markdown, block, before, openings);
    const is_opening = block.kind === 'text' && /:[*_\\]*$/.test(markdown.slice(block.end - 4, block.end));
    if (is_opening && openings.length < NESTED_MAX) openings.push({ block });
  }
  return blocks;
}

/** Finds the opening that a block belongs to, and closes the lists that have ended. */
function lead_of(markdown: string, block: ShapedBlock, before: ShapedBlock, openings: Opening[]): Block | undefined {
  if (block.kind === 'row' && before.kind === 'row' && !/\n\s*\n/.test(markdown.slice(before.end, block.start)))
    return before.lead?.kind === 'row' ? before.lead : before;
  const end_of = ({ end }: Block) => markdown.charAt(end - 1);
  const has_bullet = block.marker.length === 1 || /[.)°]$/.test(block.marker);
  if (before.kind === 'text' && openings.at(-1)?.block !== before) {
    // What stands before an omission leads on to what follows, and so does what a small letter continues.
    const continues = block.marker === 'small' && !/[.!?]/.test(end_of(before)) && !before.lead;
    if (openings.length < NESTED_MAX && (block.follows_omission || continues)) openings.push({ block: before });
  }
  for (let opening = openings.at(-1); opening; opening = openings.at(-1)) {
    const { items } = opening;
    if (!items && !(has_bullet && is_same(block, opening.block))) {
      opening.items = block;
      return opening.block;
    }
    // Without a bullet, a list goes on after ";", or from one phrase to the next.
    const goes_on = /[;,]/.test(end_of(before)) || !/[.!?:]/.test(end_of(before) + end_of(block));
    if (items && (block.indent > items.indent || (is_same(block, items) && (block.marker !== 'capital' || goes_on))))
      return opening.block;
    openings.pop();
  }
  return undefined;
}

const is_same = (one: Shape, other: Shape) => one.indent === other.indent && one.marker === other.marker;

/** Lines that were broken by hand make one block, since a sentence may go on from one to the next. */
function split_blocks(markdown: string): ShapedBlock[] {
  const blocks: ShapedBlock[] = [];
  /** The line above, unless it is blank. */
  let above = '';
  let follows_omission = false;
  let next = 0;
  for (const source of markdown.split('\n')) {
    const line = source.trimEnd();
    const [shape, end] = [shape_of(line), next + line.length];
    const start = next + shape.indent;
    next += source.length + 1;
    const last = blocks.at(-1);
    if (!line || /^\s*```/.test(line)) {
      above = '';
      continue;
    }
    if (line === OMISSION || line === `| ${OMISSION} |`) {
      follows_omission = above === '';
      above &&= line;
      continue;
    }
    const is_broken =
      above === OMISSION ||
      (!BULLET.test(line.trimStart()) &&
        !/[:;]$/.test(above.trimEnd()) &&
        (shape.marker === 'small' || (above.length >= BROKEN_LENGTH && !/(?: {2}|\\)$/.test(above))));
    const kind = /^#{1,6} /.test(line) ? 'heading' : shape.marker === '|' ? 'row' : 'text';
    const continues = kind === 'row' ? SEPARATOR.test(line.trimStart()) : kind === 'text' && is_broken;
    if (last && above !== '' && last.kind === kind && continues) last.end = end;
    else blocks.push({ start, end, kind, lead: undefined, ...shape, follows_omission });
    above = kind === 'heading' ? '' : source;
    follows_omission = false;
  }
  return blocks;
}

/** Whether a block is a list item, a table row or half a sentence that nothing in its text leads on to. */
export const needs_heading = ({ lead, marker }: Block): boolean => (lead ? needs_heading(lead) : marker !== 'capital');

export type Sentence = {
  text: string;
  /** What leads on to it: the openings of its lists. */
  opening: string;
  /** The column names above a table row. */
  columns: string;
  block: Block;
};

/** The sentences of a Markdown text as the reader shows them. */
export function sentences_of(markdown: string): Sentence[] {
  const blocks = blocks_of(markdown);
  const before = new Map(blocks.map((block, index) => [block, blocks[index - 1]]));
  const texts = new Map(blocks.map((block) => [block, plain_text(markdown.slice(block.start, block.end))]));
  const text_of = (block: Block) => texts.get(block) ?? '';
  // Half a row would stand under the wrong column names.
  const split = (block: Block) =>
    (block.kind === 'row' ? [text_of(block)] : text_of(block).split(SENTENCE_END)).filter(Boolean);

  const gap_after = (lead: Block, follows: Block | undefined) =>
    follows !== lead || LEFT_OUT.test(markdown.slice(lead.end, lead.end + 20));
  function opening_of({ lead }: Block, follows: Block | undefined): string {
    if (!lead) return '';
    if (lead.kind === 'row') return opening_of(lead, has_column_names(markdown, lead) ? before.get(lead) : undefined);
    const gap = gap_after(lead, follows) ? `${OMISSION} ` : '';
    return `${opening_of(lead, before.get(lead))}${split(lead).at(-1)} ${gap}`;
  }
  function columns_of({ lead }: Block, follows: Block | undefined): string {
    if (!lead || !has_column_names(markdown, lead)) return '';
    return `${text_of(lead)} ${gap_after(lead, follows) ? OMISSION : '/'} `;
  }
  return blocks.flatMap((block) =>
    split(block).map((text, index) => {
      const follows = index === 0 ? before.get(block) : undefined;
      return { text, opening: opening_of(block, follows), columns: columns_of(block, follows), block };
    }),
  );
}

/** A cell with nothing but an amount or a count. A year may name a column. */
const FIGURE_CELL = /\| *[-–(]?\d{1,3}(?:[ .\u00a0\u202f]\d{3})*(?:,\d+)?[ €%)]*\|/;

/** Any row may be the first of a table: where the paper names no columns, or where the table was cut. */
function has_column_names(markdown: string, { kind, start, end }: Block): boolean {
  const row = markdown.slice(start, end);
  return kind === 'row' && row.includes('\n') && !FIGURE_CELL.test(row);
}

const plain_text = (source: string) =>
  source
    .replace(/^(?:#{1,6}|(?:> ?)+|[-*+]|\d+\.)\s+/, '')
    .replace(/^\|[-|: ]+$/gm, '')
    .replace(/!?\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\\([^\w\s]|_)|\[\^\w+\]:?|[*`]+|(\|)/g, (_match, escaped, bar) => escaped ?? (bar ? ' | ' : ''))
    .replace(/\\?\s+/g, ' ')
    .trim()
    .replace(/^\| ?| ?\|$/g, '');
