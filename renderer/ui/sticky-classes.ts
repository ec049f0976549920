import { merge_classes } from './merge-classes.ts';

/** A menu has a 4 px inset around its content, a panel 12 px; header and footer span both. */
export type StickyKind = 'menu' | 'panel';

export function sticky_header_classes(kind: StickyKind = 'menu'): string {
  return merge_classes(
    'sticky z-band flex min-h-(--row-h) items-center justify-between rounded-t-md border-border-subtle border-b bg-surface-elevated font-semibold text-small text-text-primary',
    kind === 'menu' ? '-top-1 -mx-1 -mt-1 mb-1 px-2' : '-top-3 -mx-3 -mt-3 mb-2 px-3',
  );
}

export function sticky_footer_classes(kind: StickyKind = 'menu'): string {
  return merge_classes(
    'sticky z-band rounded-b-md border-border-subtle border-t bg-surface-structure',
    kind === 'menu' ? '-bottom-1 -mx-1 mt-1 -mb-1 p-1' : '-bottom-3 -mx-3 mt-2 -mb-3 p-2',
  );
}
