/*
 * Lays out a titled section with an optional description, an optional action and free content
 * below, and holds the class strings that other SEO components reuse for the same text and box
 * styles. The section is labelled by its own heading, so the title also serves as its accessible
 * name.
 */
import { type ReactNode, useId } from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

export const SEO_TITLE_CLASSES = 'text-body font-semibold text-text-primary';
export const SEO_DESCRIPTION_CLASSES = 'max-w-[56rem] text-small leading-chrome text-text-secondary';
export const SEO_NOTE_CLASSES = 'text-small text-text-secondary';
export const SEO_TOOLBAR_CLASSES = 'flex flex-wrap items-center gap-x-3 gap-y-2';
export const SEO_SUBTITLE_CLASSES = 'text-small font-semibold text-text-primary';
export const SEO_BOX_CLASSES = 'flex min-w-0 flex-col gap-3 rounded-lg border border-border-subtle p-3';

type SeoPanelProps = {
  slot: string;
  title: string;
  description?: ReactNode;
  /** Stands beside the title. */
  action?: ReactNode;
  headingLevel?: 'h3' | 'h4';
  className?: string;
  children?: ReactNode;
};

/** One titled block of an SEO page. */
export function SeoPanel(props: SeoPanelProps) {
  // `headingLevel` is renamed to a capitalised variable because JSX reads a lowercase tag as a
  // literal element name. Without a value the title is an `h3`.
  const { slot, title, description, action, headingLevel: Heading = 'h3', className, children } = props;
  // Each mounted panel gets its own id, so two panels on one page never point `aria-labelledby` at
  // the same heading.
  const title_id = useId();
  return (
    <section
      data-slot={slot}
      aria-labelledby={title_id}
      className={merge_classes('flex min-w-0 flex-col gap-3', className)}
    >
      <header className="flex items-start justify-between gap-4">
        <div className="flex min-w-0 flex-col gap-1">
          <Heading id={title_id} className={SEO_TITLE_CLASSES}>
            {title}
          </Heading>
          {description && <p className={SEO_DESCRIPTION_CLASSES}>{description}</p>}
        </div>
        {action && <div className="shrink-0">{action}</div>}
      </header>
      {children}
    </section>
  );
}
