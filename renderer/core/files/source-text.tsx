import { memo } from 'react';
import { count_line_ends, slice_lines } from './markdown-slices.ts';

const CHARACTERS_PER_LINE = 90;

/** A text as it is, in a monospace face. Only the blocks near the screen are laid out. */
export const SourceText = memo(function SourceText({ text, slot }: { text: string; slot: string }) {
  return (
    <div data-slot={slot} className="font-mono text-mono text-text-primary leading-reading">
      {slice_lines(text).map((slice) => (
        <pre
          key={slice.start}
          className="wrap-anywhere whitespace-pre-wrap [content-visibility:auto]"
          style={{ containIntrinsicHeight: `auto ${estimated_lines(slice.text)}lh` }}
        >
          {slice.text}
        </pre>
      ))}
    </div>
  );
});

const estimated_lines = (text: string) => count_line_ends(text) + Math.ceil(text.length / CHARACTERS_PER_LINE);
