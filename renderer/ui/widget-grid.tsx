import type { CSSProperties, ReactNode } from 'react';
import { merge_classes } from './merge-classes.ts';

type WidgetGridProps = {
  /** The narrowest column, as a CSS length. */
  minColumn?: string;
  label?: string;
  children?: ReactNode;
  className?: string;
};

/** Lays widgets out in as many equal columns as fit. */
export function WidgetGrid({ minColumn = '16rem', label, children, className }: WidgetGridProps): ReactNode {
  const columns: CSSProperties = { gridTemplateColumns: `repeat(auto-fill, minmax(min(${minColumn}, 100%), 1fr))` };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form fields
    <div
      data-slot="widget-grid"
      role="group"
      aria-label={label}
      className={merge_classes('grid min-w-0 content-start gap-3', className)}
      style={columns}
    >
      {children}
    </div>
  );
}
