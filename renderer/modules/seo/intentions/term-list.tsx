/*
 * Renders label and value pairs as a description list.
 */
import type { ReactNode } from 'react';

/**
 * The label is also the React key, so it must be unique among the terms of one list.
 */
export type Term = readonly [label: string, value: ReactNode];

/** Labelled values on one line that wraps. */
export function TermList({ terms }: { terms: readonly Term[] }) {
  return (
    <dl className="flex flex-wrap gap-x-5 gap-y-1 text-small">
      {terms.map(([label, value]) => (
        <div key={label} className="flex min-w-0 items-baseline gap-1">
          <dt className="shrink-0 text-text-secondary">{label}</dt>
          <dd className="text-text-primary wrap-anywhere">{value}</dd>
        </div>
      ))}
    </dl>
  );
}
