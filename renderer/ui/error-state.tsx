/*
 * Builds an alert block from a required message and optional parts: an explanation, a retry button
 * and a collapsed technical text. It holds no state and catches nothing itself; the caller decides
 * when to show it and what a retry does. Message, detail and button label may be plain strings or
 * descriptors, and all go through the same message component.
 */
import type { ComponentProps } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { Button } from './button.tsx';
import { Disclosure } from './disclosure.tsx';
import { Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

export type ErrorStateProps = Omit<ComponentProps<'div'>, 'children'> & {
  message: string | MessageDescriptor;
  /** An explanation under the message. */
  detail?: string | MessageDescriptor;
  /** Without it there is no retry button. */
  retry?: () => void;
  /**
   * Has no effect without `retry`, since the button that carries it is not rendered.
   */
  retryLabel?: string | MessageDescriptor;
  /**
   * Collapsed, and shown unmodified: pass anything that may hold a URL, credential or token through `redact_error_text`
   * first.
   */
  technicalDetail?: string;
};

/**
 * Created once when the module loads, so these are descriptors passed on at render rather than
 * finished text.
 */
const RETRY = describe_message('ui.error_state.retry');
const TECHNICAL_DETAIL = describe_message('ui.error_state.technical_detail');

/** A failure that stops a screen or a panel. */
export function ErrorState({
  message,
  detail,
  retry,
  retryLabel = RETRY,
  technicalDetail,
  className,
  ...props
}: ErrorStateProps) {
  // The caller's props are spread last and can replace `data-slot` or `role`, whereas `className`
  // is taken out first and merged with the block's own classes. Empty strings count as absent, so
  // `detail=""` renders no paragraph. The retry handler is wrapped so that the callback doesn't
  // receive the click event.
  return (
    <div
      data-slot="error-state"
      role="alert"
      className={merge_classes(
        'flex flex-col items-center gap-3 rounded-md border border-error/20 bg-surface-raised p-5 text-center',
        className,
      )}
      {...props}
    >
      <Icon.AlertTriangle className="size-6 text-error" />
      <p data-slot="message" className="max-w-full wrap-anywhere text-body font-medium text-error">
        <Message value={message} />
      </p>
      {detail && (
        <p data-slot="detail" className="max-w-full wrap-anywhere text-small text-text-secondary">
          <Message value={detail} />
        </p>
      )}
      {retry && (
        <Button variant="secondary" onClick={() => retry()}>
          <Message value={retryLabel} />
        </Button>
      )}
      {technicalDetail && (
        <Disclosure
          data-slot="technical-detail"
          className="max-w-full text-start"
          title={<Message value={TECHNICAL_DETAIL} />}
          defaultOpen={false}
          nested
        >
          <pre className="wrap-anywhere whitespace-pre-wrap text-meta text-text-secondary">{technicalDetail}</pre>
        </Disclosure>
      )}
    </div>
  );
}
