import { type CSSProperties, type ReactNode, startTransition, useEffect, useRef, useState } from 'react';

type NearViewProps = {
  /** Draws the content wherever it is. Set it when there is little to draw. */
  eager: boolean;
  /** The height of the block until its content has been drawn once. */
  estimate?: number | string;
  className?: string;
  style?: CSSProperties;
  children: () => ReactNode;
};

/** Up to this many cards or marks, a template draws them all. */
export const EAGER_ROWS_MAX = 120;

const OBSERVER_OPTIONS = { rootMargin: '400px', scrollMargin: '400px' };
const IN_USE = ':focus, [data-state="editing"], [aria-expanded="true"][aria-haspopup]';

/** A block whose content exists only while it is on screen or close to it, or while the user is working in it. */
export function NearView({ eager, estimate, className, style, children: draw }: NearViewProps) {
  const block = useRef<HTMLDivElement>(null);
  const [is_near, set_near] = useState(false);
  const [measured, set_measured] = useState<{ height: number; estimate: NearViewProps['estimate'] }>();

  useEffect(() => {
    const element = block.current;
    if (eager || !element) return;
    const observer = new IntersectionObserver((entries) => {
      const entry = entries.at(-1);
      if (!entry) return;
      const { top, bottom, height } = entry.boundingClientRect;
      const update = () => {
        set_near(entry.isIntersecting || element.querySelector(IN_USE) !== null);
        if (!entry.isIntersecting && element.firstChild && height > 0) set_measured({ height, estimate });
      };
      // Off screen nobody waits for the block, so it is rendered in slices between the frames of a scroll.
      if (bottom > 0 && top < window.innerHeight) update();
      else startTransition(update);
    }, OBSERVER_OPTIONS);
    observer.observe(element);
    return () => observer.disconnect();
  }, [eager, estimate]);

  const is_drawn = eager || is_near;
  // Another estimate means other content, for which the measured height no longer holds.
  const height = estimate !== undefined && measured?.estimate === estimate ? measured.height : estimate;
  return (
    <div ref={block} className={className} style={is_drawn ? style : { height, ...style }}>
      {is_drawn && draw()}
    </div>
  );
}
