/*
 * Shows where a field's value comes from as a short text, an error or nothing, and offers to open
 * the process run behind it when a host supplies `select`. Inside a group, a line whose origin is
 * unavailable registers its id through context and draws nothing, and the group shows a single
 * notice as long as an id is registered. Lines can therefore sit at any depth below the group.
 */
import { createContext, type ReactNode, useContext, useEffect, useId, useMemo, useState } from 'react';
import type { ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import type { CellOrigin } from './cell-provenance.ts';
import { ProcessRunSelectContext } from './process-run-select.ts';

const STATE_TEXTS = {
  known: 'core.cell_provenance.known',
  unknown_legacy: 'core.cell_provenance.unknown_legacy',
  loading: 'core.cell_provenance.loading',
  not_applicable: 'core.cell_provenance.not_applicable',
  missing: 'core.cell_provenance.unavailable',
  unavailable: 'core.cell_provenance.unavailable',
} as const;

type ProvenanceGroup = { register: (line_id: string, unavailable: boolean) => void };
export const CellProvenanceGroupContext = createContext<ProvenanceGroup | null>(null);

/** Says under a field where its value comes from. */
export function CellProvenanceLine({ origin }: { origin?: CellOrigin }) {
  const t = useTranslate();
  const group = useContext(CellProvenanceGroupContext);
  const line_id = useId();
  // A ready origin still has a state of its own inside the cell, and that one counts: a ready cell
  // can be 'missing', which is treated like 'unavailable'.
  const state = origin?.state === 'ready' ? origin.cell.provenance_state : origin?.state;
  const unavailable = state === 'unavailable' || state === 'missing';

  // Registration has to be an effect placed before the early return, because a line that draws
  // nothing must still report itself. The cleanup withdraws the id, so the notice goes away with
  // the last such line.
  useEffect(() => {
    group?.register(line_id, unavailable);
    return () => group?.register(line_id, false);
  }, [group, line_id, unavailable]);

  if (!origin || (group && unavailable)) return null;
  if (origin.state === 'error') {
    // An error without a `retry` is shown without a button.
    const retry = origin.retry && (
      <Button variant="tertiary" size="sm" onClick={origin.retry}>
        {t('ui.error_state.retry')}
      </Button>
    );
    return (
      <InlineAlert tone="error" density="inline" slot="cell-provenance-error" className="text-meta" action={retry}>
        {t('core.cell_provenance.error')}
      </InlineAlert>
    );
  }
  return (
    <span data-slot="cell-provenance" className="flex flex-wrap items-center gap-1 text-meta text-text-secondary">
      {t(STATE_TEXTS[origin.state === 'ready' ? origin.cell.provenance_state : origin.state])}
      {origin.state === 'ready' && state === 'known' && <OpenRunButton cell={origin.cell} />}
    </span>
  );
}

function OpenRunButton({ cell: { target, process_run } }: { cell: ProvenanceCell }) {
  const t = useTranslate();
  const { select } = useContext(ProcessRunSelectContext);
  // Both are needed: a host that can open runs, and a run that can be read.
  if (!select || process_run.state !== 'available') return null;
  const record = { table_id: target.table_id, row_id: target.row_id };
  // A new scope keeps the reads of the run apart from those of the sheet.
  const open_run = () => select({ record, process_run_id: process_run.id, permission_scope: crypto.randomUUID() });
  return (
    <Button variant="tertiary" size="sm" onClick={open_run}>
      {t('core.record_processes.open_run')}
    </Button>
  );
}

/** Replaces the "unavailable" lines inside it by one notice at its end. Only the outermost group does so. */
export function CellProvenanceGroup({ children }: { children: ReactNode }) {
  // A nested group finds the context already set and passes its children through, so their lines
  // register with the outer group and no second notice appears.
  return useContext(CellProvenanceGroupContext) ? children : <OutermostGroup>{children}</OutermostGroup>;
}

function OutermostGroup({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const [unavailable_lines, set_unavailable_lines] = useState<ReadonlySet<string>>(new Set());
  const group = useMemo<ProvenanceGroup>(
    () => ({
      // The update works from the previous set, so the memo needs no dependencies. A new `group`
      // after each registration would make every line's effect run again.
      register: (line_id, unavailable) =>
        set_unavailable_lines((lines) => {
          // Returning the same set spares a render. This is the usual case for a line with a known
          // origin, which registers false for an id that was never in the set.
          if (lines.has(line_id) === unavailable) return lines;
          return new Set(unavailable ? [...lines, line_id] : [...lines].filter((id) => id !== line_id));
        }),
    }),
    [],
  );
  return (
    <CellProvenanceGroupContext value={group}>
      {children}
      {unavailable_lines.size > 0 && (
        <InlineAlert
          tone="info"
          density="inline"
          slot="cell-provenance-group-unavailable"
          className="text-meta text-text-secondary"
        >
          {t('core.cell_provenance.unavailable')}
        </InlineAlert>
      )}
    </CellProvenanceGroupContext>
  );
}
