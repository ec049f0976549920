import { type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { merge_classes } from './merge-classes.ts';

export type ExpandableContentProps = {
  children?: ReactNode;
  /** Without it everything is shown. */
  repliable?: boolean;
};

/** A long text or list, cut after three lines until the reader asks for more. */
export function ExpandableContent({ children, repliable = true }: ExpandableContentProps) {
  const translate = useTranslate();
  const body_id = useId();
  const body = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [expanded, set_expanded] = useState(false);
  const [overflowing, set_overflowing] = useState(false);
  const clamped = repliable && !expanded;

  // Overflow can't be measured while expanded, so the last measurement keeps the collapse button visible.
  useLayoutEffect(() => {
    if (!clamped || !content.current) return;
    const measure = () => {
      if (body.current) set_overflowing(body.current.scrollHeight > body.current.clientHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(content.current);
    return () => observer.disconnect();
  }, [clamped]);

  return (
    <div data-slot="expandable-content">
      <div
        ref={body}
        id={body_id}
        data-slot="expandable-content-body"
        className={merge_classes(
          // What an alert asks is never cut.
          clamped && 'max-h-(--content-preview-h) overflow-hidden has-[[role=alert]]:max-h-none',
          // The preview is three lines and 8 px high: those 8 px would show the top of the fourth line.
          clamped && overflowing && '-mb-2 [clip-path:inset(0_0_8px)]',
        )}
      >
        <div ref={content}>{children}</div>
      </div>
      {repliable && overflowing && (
        <button
          type="button"
          aria-controls={body_id}
          aria-expanded={expanded}
          onClick={() => set_expanded(!expanded)}
          className="relative mt-1 rounded-sm text-small text-accent hover:text-accent-hover hover:underline"
        >
          {translate(expanded ? 'ui.expandable_content.show_less' : 'ui.expandable_content.show_more')}
        </button>
      )}
    </div>
  );
}
