import type { ComponentProps } from 'react';
import type { Components, ExtraProps } from 'react-markdown';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { heading_anchor_id } from './markdown-titles.ts';

/** No element of a text can be activated, and none loads anything. The look is in `markdown-view.css`. */
export const MARKDOWN_COMPONENTS: Components = {
  h1: Heading,
  h2: Heading,
  h3: Heading,
  h4: Heading,
  h5: Heading,
  h6: Heading,
  a: InertLink,
  img: ImageName,
  input: TaskMark,
  pre: ScrollingCode,
  table: ScrollingTable,
};

const HEADING_TAGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'] as const;

function Heading({ node, children }: ComponentProps<'h1'> & ExtraProps) {
  const Level = HEADING_TAGS.find((tag) => tag === node?.tagName) ?? 'h6';
  return <Level id={heading_anchor_id(node, children)}>{children}</Level>;
}

function InertLink({ href, children }: ComponentProps<'a'>) {
  const t = useTranslate();
  return (
    <span data-slot="markdown-link" className="text-text-secondary">
      <span className="underline decoration-dotted underline-offset-2">{children}</span>
      {href && (
        <span data-annotation className="text-small italic">
          {` ${t('search.markdown_view.link', { url: href })}`}
        </span>
      )}
    </span>
  );
}

function ImageName({ alt }: ComponentProps<'img'>) {
  const t = useTranslate();
  return (
    <span data-slot="markdown-image" data-annotation className="text-small text-text-secondary italic">
      {alt ? t('search.markdown_view.image_alt', { alt }) : t('search.markdown_view.image')}
    </span>
  );
}

function TaskMark({ checked }: ComponentProps<'input'>) {
  return <span data-slot="markdown-task">{checked ? '☑' : '☐'}</span>;
}

function ScrollingCode({ children }: ComponentProps<'pre'>) {
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
  return <pre tabIndex={0}>{children}</pre>;
}

function ScrollingTable({ children }: ComponentProps<'table'>) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    <div data-slot="markdown-table" tabIndex={0} className="overflow-x-auto">
      <table>{children}</table>
    </div>
  );
}

/** What `place_slice` needs of a node of the Markdown syntax tree. */
type SyntaxNode = {
  type: string;
  label?: string | null;
  value?: string;
  data?: object;
  children?: SyntaxNode[];
  position?: { start: { line: number; offset?: number } };
};

export type SlicePlace = {
  /** The length of the borrowed definitions that precede the slice. */
  borrowed: number;
  /** Turns a line of the parsed text into a line of the whole text. */
  line_shift: number;
};

const GROUPED_DIGITS = /(?<!\d)\d{1,3}(?: \d{3})+(?!\d)/g;
/** Longer ones are lists: "lots 101 102 103 104 105". */
const AMOUNT_MAX = '999 999 999 999'.length;

/** At the end of a line, "2 307,33" would read as two numbers. So an amount keeps together, also with its unit. */
const keep_amounts_together = (text: string) =>
  text
    .replace(GROUPED_DIGITS, (digits) => (digits.length > AMOUNT_MAX ? digits : digits.replaceAll(' ', '\u00a0')))
    .replace(/(?<=\d) (?=[€%])/g, '\u00a0');

/**
 * A remark plugin that makes a slice look as it does in the whole text. Footnotes keep their label and their place:
 * by default each slice would number its own from 1 and list them at its end.
 */
export function place_slice({ borrowed, line_shift }: SlicePlace) {
  const mark = ({ label }: SyntaxNode): SyntaxNode => ({
    type: 'emphasis',
    data: { hName: 'sup', hProperties: { dataAnnotation: true } },
    children: [{ type: 'text', value: label ?? '' }],
  });

  function place(node: SyntaxNode): SyntaxNode {
    if (node.type === 'footnoteReference') return mark(node);
    if (node.type === 'text') node.value = keep_amounts_together(node.value ?? '');
    if (node.type === 'heading' && node.position) node.position.start.line += line_shift;
    if (node.children) node.children = node.children.map(place);
    if (node.type !== 'footnoteDefinition') return node;
    const data = { hName: 'div', hProperties: { dataSlot: 'markdown-footnote' } };
    return { type: 'blockquote', data, children: [mark(node), ...(node.children ?? [])] };
  }

  const is_shown = ({ type, position }: SyntaxNode) =>
    type !== 'footnoteDefinition' || (position?.start.offset ?? 0) >= borrowed;

  return (root: SyntaxNode) => {
    root.children = root.children?.filter(is_shown).map(place);
  };
}
