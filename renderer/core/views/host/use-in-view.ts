import { type RefObject, useEffect, useState } from 'react';

/** Becomes true when the element first enters the viewport, and stays true. */
export function useInView(element: RefObject<Element | null>): boolean {
  const [was_seen, set_seen] = useState(typeof IntersectionObserver === 'undefined');
  useEffect(() => {
    if (was_seen || !element.current) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) set_seen(true);
    });
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, was_seen]);
  return was_seen;
}
