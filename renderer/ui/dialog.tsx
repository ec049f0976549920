import { Dialog as DialogPrimitive } from 'radix-ui';
import { type ComponentProps, type ComponentPropsWithoutRef, createContext, useContext, useRef } from 'react';
import './dialog.css';
import { with_escape_capture } from './escape-capture.ts';
import { merge_classes } from './merge-classes.ts';
import { top_overlay, useFocusRecovery, useFocusReturn } from './overlay-focus.ts';
import { useInsideOverlayFrame } from './overlay-frame.tsx';

/** For a block inside `Dialog.Body` that spans its full width; a record sheet in it lines up with the dialog's text. */
export const DIALOG_BODY_BLEED_CLASSES = '-mx-(--dialog-body-gutter) [--transposed-gutter:var(--dialog-body-gutter)]';

export type DialogContentProps = ComponentPropsWithoutRef<typeof DialogPrimitive.Content> & {
  /** No inner space, clipped: for a child that draws its own edges. */
  flush?: boolean;
  /** For `Header`, `Body` and `Footer`: only the body scrolls. */
  frame?: boolean;
};

/** False in a hidden tab: its dialogs leave the screen with it, and come back with what their owners hold. */
export const DialogsShownContext = createContext(true);

function DialogRoot({ open, ...props }: ComponentProps<typeof DialogPrimitive.Root>) {
  const are_shown = useContext(DialogsShownContext);
  return <DialogPrimitive.Root {...props} open={open && are_shown} />;
}

/** A dialog that a popover opens, or a screen in an overlay, stands above the popovers there. */
const useLayer = () => (useInsideOverlayFrame() ? 'z-popover' : 'z-modal');

function DialogContent(props: DialogContentProps) {
  const layer = useLayer();
  return (
    <DialogPrimitive.Portal>
      <DialogPrimitive.Overlay
        data-slot="overlay"
        // A press beside the dialog may leave it open: the field that has the focus then keeps it.
        onMouseDown={(event) => event.preventDefault()}
        className={merge_classes(
          'fixed inset-0 bg-scrim data-[state=closed]:animate-[dialog-fade-out_var(--duration-base)_var(--ease-standard)] data-[state=open]:animate-[dialog-fade-in_var(--duration-base)_var(--ease-standard)]',
          layer,
        )}
      />
      <DialogPanel {...props} />
    </DialogPrimitive.Portal>
  );
}

/** Mounted only while the dialog is open. */
function DialogPanel({
  flush = false,
  frame = false,
  className,
  onEscapeKeyDown,
  onCloseAutoFocus,
  onInteractOutside,
  ...props
}: DialogContentProps) {
  const panel = useRef<HTMLDivElement>(null);
  const layer = useLayer();
  const { return_focus } = useFocusReturn(onCloseAutoFocus);
  useFocusRecovery();
  return (
    <DialogPrimitive.Content
      data-slot="content"
      {...props}
      ref={panel}
      onCloseAutoFocus={return_focus}
      onEscapeKeyDown={with_escape_capture(onEscapeKeyDown)}
      onInteractOutside={(event) => {
        onInteractOutside?.(event);
        // A press beside both closes an open popover first, which may still hand over or hold what was typed.
        if (panel.current !== top_overlay()) event.preventDefault();
      }}
      className={merge_classes(
        'fixed top-[round(50%,1px)] left-[round(50%,1px)] translate-x-[round(-50%,1px)] translate-y-[round(-50%,1px)]',
        layer,
        'max-h-[round(85vh,1px)] w-full min-w-[320px] max-w-[512px] overflow-y-auto',
        'rounded-lg border border-border-strong bg-surface-elevated p-5 text-text-primary shadow-lg outline-none',
        'data-[state=closed]:animate-[dialog-zoom-out_var(--duration-base)_var(--ease-standard)] data-[state=open]:animate-[dialog-zoom-in_var(--duration-base)_var(--ease-standard)]',
        (flush || frame) && 'overflow-clip p-0',
        frame && 'flex flex-col',
        className,
      )}
    />
  );
}

type DialogTitleProps = ComponentProps<typeof DialogPrimitive.Title> & {
  /** One truncated line for use inside `Dialog.Header`. */
  band?: boolean;
};

function DialogTitle({ band = false, className, ...props }: DialogTitleProps) {
  return (
    <DialogPrimitive.Title
      data-slot="title"
      {...props}
      className={merge_classes(
        'font-semibold text-text-primary',
        band ? 'min-w-0 flex-1 truncate text-body leading-chrome' : 'mb-2 wrap-break-word text-h3 leading-heading',
        className,
      )}
    />
  );
}

function DialogDescription({ className, ...props }: ComponentProps<typeof DialogPrimitive.Description>) {
  return (
    <DialogPrimitive.Description
      data-slot="description"
      {...props}
      className={merge_classes('text-body leading-chrome text-text-secondary', className)}
    />
  );
}

function DialogHeader({ compact = false, className, ...props }: ComponentProps<'div'> & { compact?: boolean }) {
  return (
    <div
      data-slot="dialog-header"
      data-band="frame"
      {...props}
      className={merge_classes(
        'flex min-h-(--frame) shrink-0 items-center gap-2 border-b border-border-subtle px-5',
        compact && 'px-4',
        className,
      )}
    />
  );
}

function DialogBody({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-body"
      {...props}
      className={merge_classes(
        'flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-(--dialog-body-gutter) py-3',
        className,
      )}
    />
  );
}

function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-footer"
      data-band="frame"
      {...props}
      className={merge_classes(
        'flex shrink-0 items-center gap-2 border-t border-border-subtle bg-surface-structure px-5 py-2',
        className,
      )}
    />
  );
}

/** A modal window over the dimmed page. */
export const Dialog = {
  Root: DialogRoot,
  Trigger: DialogPrimitive.Trigger,
  Content: DialogContent,
  Title: DialogTitle,
  Description: DialogDescription,
  Close: DialogPrimitive.Close,
  Header: DialogHeader,
  Body: DialogBody,
  Footer: DialogFooter,
};
