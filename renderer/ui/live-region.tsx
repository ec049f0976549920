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

/** A region whose changes screen readers announce when idle. */
export function LiveRegion({ children, as: Element = 'div', atomic = false, slot, className }: LiveRegionProps) {
  return (
    <Element aria-live="polite" aria-atomic={atomic || undefined} data-slot={slot} className={className}>
      {children}
    </Element>
  );
}
