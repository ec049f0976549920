import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

/** Configured with our own sizes; otherwise a text size and a text colour would be treated as conflicting. */
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['kbd', 'meta', 'small', 'mono', 'body', 'reading', 'h4', 'h3', 'h2', 'h1'],
      leading: ['heading', 'chrome', 'reading'],
      ease: ['standard'],
    },
    classGroups: {
      z: [{ z: ['band', 'drawer', 'modal', 'popover', 'toast'] }],
      duration: [{ duration: ['fast', 'base', 'slow'] }],
    },
  },
});

/** Joins class lists; of two classes that set the same style, only the later stays. */
export function merge_classes(...classes: ClassValue[]): string {
  return merge(clsx(classes));
}
