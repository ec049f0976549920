/*
 * Renders a placeholder block from optional parts: an icon, a title, a description and a call to
 * action, each left out when not given. The density picks one row of a class table, which styles
 * the root, title and description together, and it also decides which element holds the title. The
 * component keeps no state, so the output follows from its props alone.
 */
import type { ComponentProps, ReactNode } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import type { GlyphComponent } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

/** "default" fills an empty area, "band" is a short note in a section, "inline" a line inside running content. */
export type EmptyStateDensity = 'default' | 'band' | 'inline';
export type HeadingLevel = 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6';

/**
 * The div's own `title` is removed because here it is visible text and may be a descriptor;
 * `children` is removed because the body is built from the named parts.
 */
export type EmptyStateProps = Omit<ComponentProps<'div'>, 'title' | 'children'> & {
  title?: string | MessageDescriptor;
  description?: ReactNode;
  /** The call to action, usually a primary button. */
  cta?: ReactNode;
  icon?: GlyphComponent;
  headingLevel?: HeadingLevel;
  density?: EmptyStateDensity;
};

const NOTE = 'max-w-[28rem] text-body leading-chrome text-text-secondary';

/**
 * Keyed by the density type, so a new density doesn't compile until it has a row here.
 */
const DENSITY_CLASSES: Record<EmptyStateDensity, { root: string; title: string; description: string }> = {
  default: {
    root: 'flex flex-col items-center justify-center gap-3 px-5 py-7 text-center',
    title: 'text-h4 leading-heading font-semibold text-text-primary',
    description: NOTE,
  },
  band: {
    root: 'flex flex-col gap-1 text-small text-text-secondary',
    title: 'text-small font-normal text-text-secondary',
    description: 'max-w-(--reading-width) text-meta',
  },
  inline: { root: 'text-meta text-text-secondary', title: 'font-normal', description: NOTE },
};

/** Shown in place of empty content, with an optional call to action. */
export function EmptyState({
  title,
  description,
  cta,
  icon: IconGlyph,
  headingLevel = 'h3',
  density = 'default',
  className,
  ...props
}: EmptyStateProps) {
  const classes = DENSITY_CLASSES[density];
  // An inline note stays out of the heading outline: with "inline", a `headingLevel` of "h2" still
  // gives a span, while "band" without a level gives an h3.
  const Title = density === 'inline' ? 'span' : headingLevel;
  return (
    <div
      data-slot="empty-state"
      data-density={density}
      role="status"
      className={merge_classes(classes.root, className)}
      {...props}
    >
      {IconGlyph && <IconGlyph data-slot="icon" strokeWidth={0.75} className="size-8 text-text-secondary" />}
      {title && (
        <Title data-slot="title" className={classes.title}>
          <Message value={title} />
        </Title>
      )}
      {description && (
        <p data-slot="description" className={classes.description}>
          {description}
        </p>
      )}
      {cta && <div data-slot="cta">{cta}</div>}
    </div>
  );
}
