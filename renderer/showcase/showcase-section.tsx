import type { ComponentProps, ReactNode } from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

/** The centred column of a gallery page. */
export const PAGE_CLASSES = 'mx-auto flex w-full max-w-[1080px] flex-col gap-5 p-6';
export const PAGE_TITLE_CLASSES = 'font-semibold text-h2 leading-heading';
export const ROW_CLASSES = 'flex flex-wrap items-center gap-3';
export const CAPTION_CLASSES = 'text-small text-text-secondary';

/** The handler of an action that the gallery shows but doesn't perform. */
export function do_nothing(): void {}

type ShowcaseSectionProps = Omit<ComponentProps<'section'>, 'title'> & { title: ReactNode };

export function ShowcaseSection({ title, className, children, ...attributes }: ShowcaseSectionProps) {
  return (
    <section
      className={merge_classes('flex flex-col gap-3 border-border-subtle border-b pb-5', className)}
      {...attributes}
    >
      <h2 className="font-semibold text-h3 leading-heading">{title}</h2>
      {children}
    </section>
  );
}

export function Caption({ children }: { children: ReactNode }) {
  return <p className={CAPTION_CLASSES}>{children}</p>;
}

/** Fixture rows are identified by their `id`. */
export function fixture_row_id(row: { readonly id?: unknown }): string {
  return String(row.id);
}
