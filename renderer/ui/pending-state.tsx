import { type ReactNode, useId } from 'react';
import { merge_classes } from './merge-classes.ts';

export type PendingStateDensity = 'default' | 'inline';

export type PendingStateProps = {
  /** Says what is pending. */
  label?: ReactNode;
  /** Placeholders for the coming content, usually skeletons. */
  children?: ReactNode;
  /** A decorative mark before the label. */
  indicator?: ReactNode;
  /** When given, the region stays in the page while idle, so that its label is announced when work starts. */
  active?: boolean;
  /** Named by its visible label instead of a name of its own. */
  labelled?: boolean;
  density?: PendingStateDensity;
  slot?: string;
  className?: string;
};

/** Something is being computed or loaded; announced politely. */
export function PendingState({
  label,
  children,
  indicator,
  active,
  labelled = false,
  density = 'default',
  slot = 'pending-state',
  className,
}: PendingStateProps) {
  const label_id = useId();
  const persistent = density === 'inline' || active !== undefined;
  const pending = active ?? true;
  const has_content = children !== undefined && children !== null;
  const has_label = label !== undefined && label !== null;

  // An `aria-label` holds text only: any other label names its region by reference.
  const is_text = typeof label === 'string';
  const named_by_label = has_label && (persistent ? pending : labelled || (has_content && !is_text));
  const region = {
    'aria-busy': persistent ? pending : undefined,
    'aria-labelledby': named_by_label ? label_id : undefined,
  };
  const text_classes = merge_classes('text-text-secondary', density === 'inline' ? 'text-meta' : 'text-small');
  const mark = pending && indicator !== undefined && indicator !== null && (
    <span aria-hidden="true" className="me-2 inline-flex align-middle">
      {indicator}
    </span>
  );

  if (!has_content) {
    return (
      <p role="status" data-slot={slot} {...region} className={merge_classes(text_classes, className)}>
        {mark}
        <span id={label_id}>{pending && label}</span>
      </p>
    );
  }
  return (
    <div
      role="status"
      data-slot={slot}
      {...region}
      aria-label={!persistent && !named_by_label && is_text ? label : undefined}
      className={merge_classes('flex flex-col gap-2', className)}
    >
      {(has_label || mark) && (
        <div className="flex items-center">
          {mark}
          <p id={label_id} className={text_classes}>
            {pending && label}
          </p>
        </div>
      )}
      {pending && children}
    </div>
  );
}
