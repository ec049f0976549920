import { Popover as PopoverPrimitive } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { with_escape_capture } from './escape-capture.ts';
import { MENU_COLLISION_PADDING } from './menu-classes.ts';
import { merge_classes } from './merge-classes.ts';
import { useFocusReturn } from './overlay-focus.ts';
import { OverlayFrame, ROW_PANEL_BLEED_CLASSES, useInsideOverlayFrame } from './overlay-frame.tsx';
import { name_after_trigger, useOpenPanel } from './overlay-panel.ts';
import { sticky_header_classes } from './sticky-classes.ts';

export type PopoverRootProps = ComponentProps<typeof PopoverPrimitive.Root> & {
  /** Places the content against this element, or anything with a bounding box, rather than against the trigger. */
  anchorRef?: ComponentProps<typeof PopoverPrimitive.Anchor>['virtualRef'];
};

/** Non-modal inside an overlay, unless `modal` is set. */
export function PopoverRoot({ modal, anchorRef, children, ...props }: PopoverRootProps) {
  const inside_overlay = useInsideOverlayFrame();
  return (
    <PopoverPrimitive.Root modal={modal ?? (inside_overlay ? false : undefined)} {...props}>
      {anchorRef && <PopoverPrimitive.Anchor virtualRef={anchorRef} />}
      {children}
    </PopoverPrimitive.Root>
  );
}

export type PopoverContentProps = ComponentProps<typeof PopoverPrimitive.Content> & {
  /** No inner space, clipped: for contents that lay out their own edges. */
  flush?: boolean;
};

export function PopoverContent(props: PopoverContentProps) {
  return (
    <PopoverPrimitive.Portal>
      <PopoverPanel {...props} />
    </PopoverPrimitive.Portal>
  );
}

/** Mounted only while the popover is open. */
function PopoverPanel({
  ref,
  align = 'center',
  sideOffset = 4,
  flush = false,
  className,
  children,
  onEscapeKeyDown,
  onCloseAutoFocus,
  onInteractOutside,
  ...props
}: PopoverContentProps) {
  const panel = useOpenPanel(ref, name_after_trigger);
  const { return_focus, forget_opener } = useFocusReturn(onCloseAutoFocus);
  return (
    <PopoverPrimitive.Content
      ref={panel}
      data-slot="content"
      align={align}
      sideOffset={sideOffset}
      collisionPadding={MENU_COLLISION_PADDING}
      {...props}
      onCloseAutoFocus={return_focus}
      onEscapeKeyDown={with_escape_capture(onEscapeKeyDown)}
      onInteractOutside={(event) => {
        onInteractOutside?.(event);
        // After a click outside, focus goes there instead of back to the trigger.
        if (!event.defaultPrevented) forget_opener();
      }}
      className={merge_classes(
        'z-popover max-h-(--radix-popover-content-available-height) min-w-[11rem] max-w-[24rem] overflow-y-auto',
        'rounded-md border border-border-strong bg-surface-elevated p-3 text-body text-text-primary shadow-md outline-none',
        ROW_PANEL_BLEED_CLASSES.coupure,
        flush && 'overflow-hidden p-0',
        className,
      )}
    >
      <OverlayFrame>{children}</OverlayFrame>
    </PopoverPrimitive.Content>
  );
}

export type PopoverHeaderProps = {
  /** "menu" for a content that was given the 4 px inset of a menu. */
  pad?: 'panel' | 'menu';
  actions?: ReactNode;
  children?: ReactNode;
  className?: string;
};

/** Its title names the popover. */
export function PopoverHeader({ pad = 'panel', actions, children, className }: PopoverHeaderProps) {
  return (
    <div data-slot="popover-header" className={merge_classes(sticky_header_classes(pad), className)}>
      <PopoverPrimitive.Title asChild>
        <span data-slot="popover-header-title" className="min-w-0 wrap-break-word">
          {children}
        </span>
      </PopoverPrimitive.Title>
      {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
    </div>
  );
}

/** A floating panel against its trigger; Escape or a press outside closes it. */
export const Popover = {
  Root: PopoverRoot,
  Trigger: PopoverPrimitive.Trigger,
  Anchor: PopoverPrimitive.Anchor,
  Content: PopoverContent,
  Header: PopoverHeader,
};
