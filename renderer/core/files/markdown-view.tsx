import { memo, startTransition, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import Markdown from 'react-markdown';
import remark_gfm from 'remark-gfm';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { LONG_TEXTS, scroll_area_of } from './long-texts.ts';
import { MARKDOWN_COMPONENTS, place_slice } from './markdown-elements.tsx';
import {
  count_line_ends,
  type Definitions,
  definitions_for,
  find_definitions,
  type MarkdownSlice,
  SLICE_LENGTH,
  slice_markdown,
} from './markdown-slices.ts';
import { PlainFallback } from './plain-fallback.tsx';
import './markdown-view.css';

/** A text of up to this many slices is formatted to its end in the background; a longer one only where it is read. */
const BACKGROUND_SLICES_MAX = 40;
const BACKGROUND_PAUSE_MS = 50;
/** The height of formatted text in the reading column, for the slices that have not been laid out. */
const PIXELS_PER_CHARACTER = 0.36;
/** The start of a line that opens 40 nested quotes or lists (a rule of dashes opens none): parsing it takes seconds. */
const OVERNESTED_LINE = /^(?![- \t]*$|[* \t]*$)(?=(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){40})/gm;
/** Invisible; a line that starts with it is ordinary text. */
const WORD_JOINER = '\u2060';
const NO_DEFINITIONS: Definitions = new Map();

export type MarkdownViewProps = { children: string; className?: string };

/** A Markdown text, read-only. The time to its first screen does not depend on its length. */
export const MarkdownView = memo(function MarkdownView({ children: text, className }: MarkdownViewProps) {
  const classes = merge_classes('markdown-text font-serif text-reading text-text-primary leading-reading', className);
  if (text.length > 2 * SLICE_LENGTH) return <LongMarkdown text={text} className={classes} />;
  return (
    <div data-slot="markdown-view" className={classes}>
      <Formatted text={text} lead="" line={0} definitions={NO_DEFINITIONS} />
    </div>
  );
});

function LongMarkdown({ text, className }: { text: string; className: string }) {
  const container = useRef<HTMLDivElement>(null);
  const slices = useMemo(() => slice_markdown(text), [text]);
  const definitions = useMemo(() => find_definitions(text), [text]);
  const [formatted, set_formatted] = useState<ReadonlySet<number>>(new Set([0]));

  useLayoutEffect(() => {
    const element = container.current;
    if (!element) return;
    const format = (indexes: number[]) =>
      set_formatted((done) => (indexes.every((index) => done.has(index)) ? done : new Set([...done, ...indexes])));
    // The slice above is included: it would move the target when it changed its height later.
    const around = (offset: number) =>
      [offset - SLICE_LENGTH / 2, offset].map((at) => slices.findLastIndex(({ start }) => start <= Math.max(at, 0)));
    LONG_TEXTS.set(element, {
      element,
      text,
      slices,
      format_at: (offsets) => flushSync(() => format(offsets.flatMap(around))),
    });

    const children = [...element.children];
    const observer = new IntersectionObserver(
      (entries) => {
        const near = entries.filter((entry) => entry.isIntersecting).map(({ target }) => children.indexOf(target));
        // As a transition, the page may paint between two slices.
        startTransition(() => format(near));
      },
      { root: scroll_area_of(element), rootMargin: '100% 0px' },
    );
    for (const child of children) observer.observe(child);
    return () => observer.disconnect();
  }, [text, slices]);

  useEffect(() => {
    const next = slices.findIndex((_, index) => !formatted.has(index));
    if (next === -1 || slices.length > BACKGROUND_SLICES_MAX) return;
    const timer = setTimeout(() => set_formatted((done) => new Set(done).add(next)), BACKGROUND_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [slices, formatted]);

  return (
    <div ref={container} data-slot="markdown-view" className={className}>
      {slices.map((slice, index) => (
        <Slice key={slice.start} slice={slice} definitions={definitions} formatted={formatted.has(index)} />
      ))}
    </div>
  );
}

type SliceProps = { slice: MarkdownSlice; definitions: Definitions; formatted: boolean };

/** Until it is formatted a slice holds its source, so that finding in the page and copying miss nothing. */
const Slice = memo(function Slice({ slice: { text, lead, line }, definitions, formatted }: SliceProps) {
  if (!formatted) {
    return (
      <div data-slot="markdown-slice" data-unformatted style={{ height: text.length * PIXELS_PER_CHARACTER }}>
        {text}
      </div>
    );
  }
  return (
    <div data-slot="markdown-slice">
      <Formatted text={text} lead={lead} line={line} definitions={definitions} />
    </div>
  );
});

type FormattedProps = Omit<MarkdownSlice, 'start'> & { definitions: Definitions };

const Formatted = memo(function Formatted({ text, lead, line, definitions }: FormattedProps) {
  const borrowed = definitions_for(text, definitions);
  const place = { borrowed: borrowed.length, line_shift: line - count_line_ends(borrowed + lead) };
  return (
    <PlainFallback text={text}>
      <Markdown
        // A single tilde means "about" in these texts, as in "~20 m²".
        remarkPlugins={[
          [remark_gfm, { singleTilde: false }],
          [place_slice, place],
        ]}
        components={MARKDOWN_COMPONENTS}
        urlTransform={keep_address}
      >
        {borrowed + lead + text.replace(OVERNESTED_LINE, WORD_JOINER)}
      </Markdown>
    </PlainFallback>
  );
});

/** Addresses are only ever shown as text. */
const keep_address = (address: string) => address;
