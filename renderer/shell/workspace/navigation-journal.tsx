/*
 * Hands the tabs of both panes to a single journal function whenever one of the lists or another
 * dependency changes, and draws nothing itself. When the journal reports a write, the recent
 * consultations are invalidated so that the new-tab page reads them again.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { useTabModuleResolver } from '#renderer/shell/state/tab-resolution.ts';
import { open_journal } from './journal-queue.ts';

/** Records what enters and leaves the two panes. The new-tab page lists the recent consultations from that journal. */
export function NavigationJournal() {
  const { primary, secondary } = useWorkspaceSplit();
  const module_of = useTabModuleResolver();
  const client = useQueryClient();
  const keys = useQueryKeys();
  // The lazy initializer keeps one journal function for the life of the component, so a render
  // alone does not re-run the effect.
  const [journal] = useState(() => open_journal());

  useEffect(() => {
    const on_written = () => client.invalidateQueries({ queryKey: keys.consultationsRecentes });
    void journal({ tabs: [...primary.tabs, ...secondary.tabs], module_of, on_written });
  }, [primary.tabs, secondary.tabs, module_of, client, keys, journal]);

  return null;
}
