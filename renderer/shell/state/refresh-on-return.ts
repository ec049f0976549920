import { useEffect, useEffectEvent } from 'react';
import { useRecordPanelActive } from './tab-context.ts';

type Read = { isStale: boolean; isFetching: boolean; refetch: () => unknown };

/** Tabs stay mounted while they are hidden: a read that has grown old meanwhile is made again when its tab is shown. */
export function useRefreshOnReturn({ isStale, isFetching, refetch }: Read): void {
  const is_tab_active = useRecordPanelActive();
  const refresh_if_stale = useEffectEvent(() => {
    if (isStale && !isFetching) void refetch();
  });
  useEffect(() => {
    if (is_tab_active) refresh_if_stale();
  }, [is_tab_active]);
}
