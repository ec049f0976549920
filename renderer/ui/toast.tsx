import { Toast as Primitive } from 'radix-ui';
import { type ComponentProps, useCallback, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from './button.tsx';
import { type GlyphComponent, Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';
import { remember_focus_outside } from './overlay-focus.ts';
import './toast.css';
import { OutsideLayers, useOwnEscape } from './toast-layer.tsx';

export type ToastTone = 'success' | 'warning' | 'error' | 'info' | 'neutral';

type ToneLook = { box: string; glyph?: { Glyph: GlyphComponent; className: string } };

const TONES: Record<ToastTone, ToneLook> = {
  success: {
    box: 'border-(--badge-border-success) bg-(--badge-bg-success)',
    glyph: { Glyph: Icon.Check, className: 'text-(--badge-text-success)' },
  },
  warning: {
    box: 'border-(--badge-border-warning) bg-(--badge-bg-warning)',
    glyph: { Glyph: Icon.AlertTriangle, className: 'text-(--badge-text-warning)' },
  },
  error: {
    box: 'border-(--badge-border-error) bg-(--badge-bg-error)',
    glyph: { Glyph: Icon.AlertTriangle, className: 'text-(--badge-text-error)' },
  },
  info: {
    box: 'border-(--badge-border-info) bg-(--badge-bg-info)',
    glyph: { Glyph: Icon.Dot, className: 'text-(--badge-text-info)' },
  },
  neutral: { box: 'border-border-strong bg-surface-elevated' },
};

/** The region at the bottom right of the window; what it can't hold is cut off, the oldest toast first. */
function Viewport({ className, ...props }: ComponentProps<typeof Primitive.Viewport>) {
  return (
    <Primitive.Viewport
      ref={remember_focus_outside}
      data-slot="viewport"
      className={merge_classes(
        'fixed right-5 bottom-5 z-toast flex list-none flex-col justify-end gap-2 overflow-clip outline-none',
        'max-h-[calc(100vh-var(--spacing-7))] w-[24rem] max-w-[calc(100vw-var(--spacing-7))]',
        '[overflow-clip-margin:var(--spacing-4)]',
        // Every region of the page answers F8: an empty one must not take the focus from one that holds a toast.
        'empty:not-focus:hidden',
        className,
      )}
      {...props}
    />
  );
}

export type ToastRootProps = ComponentProps<typeof Primitive.Root> & {
  tone?: ToastTone;
  /** A new number mounts a new toast, which is timed and announced afresh. */
  noticeId?: number;
};

/**
 * The pointer or the focus in the region stops the time of its toasts. When the last toast goes from under them, the
 * region never hears that they have left, and would keep every later toast.
 */
function leave_region_with_last_toast(toast: HTMLElement) {
  const region = toast.closest('[data-slot="viewport"]');
  if (region?.childElementCount === 1) region.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}

/** Title and description share the content column; other children (an action, a close button) go beside it. */
function ToastBox({ tone = 'neutral', className, style, children, ...props }: Omit<ToastRootProps, 'noticeId'>) {
  const { box, glyph } = TONES[tone];
  const [element, set_element] = useState<HTMLElement | null>(null);
  const attach = useCallback((toast: HTMLElement | null) => {
    set_element(toast);
    return () => {
      if (toast) leave_region_with_last_toast(toast);
      set_element(null);
    };
  }, []);
  const opening = useOwnEscape(props, element);
  return (
    <>
      {element && <OutsideLayers element={element} />}
      <Primitive.Root
        ref={attach}
        // Off the list of layers, it would ignore the pointer while a dialog is open.
        style={{ ...style, pointerEvents: 'auto' }}
        data-slot="root"
        data-tone={tone}
        className={merge_classes(
          'grid shrink-0 grid-flow-col-dense grid-rows-[auto_auto] items-start *:row-span-2 gap-x-3 rounded-md border p-3 text-body text-text-primary shadow-md',
          'transition duration-base data-[state=closed]:animate-[toast-leave_var(--duration-base)_forwards]',
          'data-[state=open]:animate-[toast-enter_var(--duration-base)_var(--ease-standard)]',
          'data-[swipe=move]:translate-x-(--radix-toast-swipe-move-x) data-[swipe=move]:transition-none',
          'data-[swipe=end]:translate-x-(--radix-toast-swipe-end-x)',
          glyph
            ? 'grid-cols-[auto_minmax(0,1fr)_auto] [--toast-content-column:2]'
            : 'grid-cols-[minmax(0,1fr)_auto] [--toast-content-column:1]',
          box,
          className,
        )}
        {...props}
        {...opening}
      >
        {glyph && (
          <glyph.Glyph data-slot="tone-icon" className={merge_classes('mt-0.5 size-4 shrink-0', glyph.className)} />
        )}
        {children}
      </Primitive.Root>
    </>
  );
}

function Root({ noticeId, ...props }: ToastRootProps) {
  return <ToastBox key={noticeId} {...props} />;
}

function Title({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="title"
      className={merge_classes(
        'col-start-(--toast-content-column) row-span-1! mb-0.5 wrap-anywhere font-semibold text-text-primary',
        className,
      )}
      {...props}
    />
  );
}

function Description({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="description"
      className={merge_classes(
        'col-start-(--toast-content-column) row-span-1! wrap-anywhere text-small leading-chrome text-text-secondary',
        className,
      )}
      {...props}
    />
  );
}

/**
 * A short notification. Use the type "foreground" for failures and responses to a user action, "background" for other
 * events.
 */
export const Toast = {
  Provider: Primitive.Provider,
  Viewport,
  Root,
  Title,
  Description,
  Action: Primitive.Action,
  Close: Primitive.Close,
};

export function ToastCloseButton() {
  const t = useTranslate();
  return (
    <Toast.Close asChild>
      <Button variant="icon" aria-label={t('core.common.close')}>
        <Icon.X />
      </Button>
    </Toast.Close>
  );
}
