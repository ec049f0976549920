import { useEffect, useState } from 'react';
import { empty_filter_tree } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterTree } from '#renderer/core/views/model/types.ts';
import { type ProcessRunsTarget, useProcessRunsSettingsTarget } from '#renderer/shell/state/open-settings.ts';
import { useFullscreenResourceKind } from '#renderer/ui/settings-dataset.tsx';
import { type CarriedRecord, with_document_condition } from './runs-filter.ts';

type HistoryState = {
  /** What the settings were opened on when this state was made. */
  target: ProcessRunsTarget | null;
  carried: CarriedRecord | null;
  tree: FilterTree;
  /** The run whose detail is open. */
  run: string | null;
};

const RUNS_HISTORY_STATE_BY_COMPANY = new Map<string, HistoryState>();

function history_state_from_target(target: ProcessRunsTarget | null): HistoryState {
  if (!target) return { target, carried: null, tree: empty_filter_tree(), run: null };
  const carried = { ...target.record, label: target.record_label };
  const tree = with_document_condition(empty_filter_tree(), carried);
  return { target, carried, tree, run: target.process_run_id ?? null };
}

/** The filter and the open run. They follow the target of the settings and are remembered for the firm. */
export function useHistoryState(company_id: string) {
  const target = useProcessRunsSettingsTarget();
  // Opening the table in a tab closes the settings: the tab keeps the filter that was shown there.
  const follows_target = useFullscreenResourceKind() === null;
  const [state, set_state] = useState(
    () => RUNS_HISTORY_STATE_BY_COMPANY.get(company_id) ?? history_state_from_target(target),
  );
  const current = follows_target && state.target !== target ? history_state_from_target(target) : state;
  if (current !== state) set_state(current);

  useEffect(() => {
    RUNS_HISTORY_STATE_BY_COMPANY.set(company_id, current);
  }, [company_id, current]);
  return [current, set_state] as const;
}
