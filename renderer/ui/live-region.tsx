import type { ReactNode } from 'react';

export type LiveRegionProps = {
  children?: ReactNode;
  /** `span` where the region stands inside a text. */
  as?: 'div' | 'span';
  /** Read the whole region at each change, not only what changed. */
  atomic?: boolean;
  slot?: string;
  className?: string;
};

/** A place whose changes screen readers read out when they are idle. */
export function LiveRegion({ children, as: Element = 'div', atomic = false, slot, className }: LiveRegionProps) {
  return (
    <Element aria-live="polite" aria-atomic={atomic || undefined} data-slot={slot} className={className}>
      {children}
    </Element>
  );
}
