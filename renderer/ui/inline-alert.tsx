import type { ReactNode } from 'react';
import { type GlyphComponent, Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

export type InlineAlertTone = 'warning' | 'error' | 'info';

export const INLINE_ALERT_TONE_CLASSES: Record<InlineAlertTone, string> = {
  warning: 'border-(--badge-border-warning) bg-(--badge-bg-warning)',
  error: 'border-(--badge-border-error) bg-(--badge-bg-error)',
  info: 'border-(--badge-border-info) bg-(--badge-bg-info)',
};

export const INLINE_ALERT_TEXT_CLASSES: Record<InlineAlertTone, string> = {
  warning: 'text-(--badge-text-warning)',
  error: 'text-(--badge-text-error)',
  info: 'text-(--badge-text-info)',
};

export const INLINE_ALERT_ICONS: Record<InlineAlertTone, GlyphComponent> = {
  warning: Icon.AlertTriangle,
  error: Icon.AlertTriangle,
  info: Icon.Dot,
};

export type InlineAlertProps = {
  tone: InlineAlertTone;
  /** Prefix of the `data-slot` of every part of the alert. */
  slot: string;
  children?: ReactNode;
  title?: ReactNode;
  /** A control offered with the alert, such as a retry button. */
  action?: ReactNode;
  /** For the `aria-describedby` of the field that the alert is about. */
  messageId?: string;
  /** Errors always interrupt the screen reader; this makes another tone do so. */
  urgent?: boolean;
  /** "inline" for tight places, such as a table cell. */
  density?: 'default' | 'inline';
  icon?: boolean;
  messageClassName?: string;
  className?: string;
};

/** A refusal, a warning or an information, next to what it concerns. */
export function InlineAlert(props: InlineAlertProps) {
  const { tone, slot, children, title, action, messageId, urgent = false, icon = true } = props;
  const role = urgent || tone === 'error' ? 'alert' : 'status';
  const ToneGlyph = INLINE_ALERT_ICONS[tone];

  if (props.density === 'inline') {
    return (
      <span
        data-slot={slot}
        data-tone={tone}
        className={merge_classes('inline-flex min-w-0 items-center gap-1 align-bottom', props.className)}
      >
        {icon && (
          <ToneGlyph data-slot={`${slot}-icone`} className={merge_classes('size-4', INLINE_ALERT_TEXT_CLASSES[tone])} />
        )}
        <span
          id={messageId}
          data-slot={`${slot}-message`}
          role={role}
          className={merge_classes('min-w-0', props.messageClassName)}
        >
          {title && (
            <>
              <span data-slot={`${slot}-titre`} className="font-semibold">
                {title}
              </span>{' '}
            </>
          )}
          <span data-slot={`${slot}-texte`}>{children}</span>
        </span>
        {action && <span data-slot={`${slot}-action`}>{action}</span>}
      </span>
    );
  }

  return (
    <div
      data-slot={slot}
      data-tone={tone}
      className={merge_classes(
        'flex items-start gap-3 rounded-md border px-4 py-3',
        INLINE_ALERT_TONE_CLASSES[tone],
        props.className,
      )}
    >
      {icon && (
        <ToneGlyph data-slot={`${slot}-icone`} className={merge_classes('mt-0.5', INLINE_ALERT_TEXT_CLASSES[tone])} />
      )}
      {/* The first line stands beside the middle of the glyph. */}
      <div className={merge_classes('flex min-w-0 flex-1 flex-col gap-1', icon && 'pt-1')}>
        <div
          id={messageId}
          data-slot={`${slot}-message`}
          role={role}
          className={merge_classes('flex flex-col gap-1 wrap-anywhere', props.messageClassName)}
        >
          {title && (
            <p data-slot={`${slot}-titre`} className="text-small font-semibold text-text-primary">
              {title}
            </p>
          )}
          <div data-slot={`${slot}-texte`} className="text-small leading-reading text-text-primary">
            {children}
          </div>
        </div>
        {action && (
          <div data-slot={`${slot}-action`} className="self-start">
            {action}
          </div>
        )}
      </div>
    </div>
  );
}
