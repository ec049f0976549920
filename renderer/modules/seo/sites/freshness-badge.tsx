/*
 * Compares the newest fetch time of some rows with a clock held in state, and draws a fresh or
 * stale badge. The clock ticks by itself, so a page left open can turn stale without new data.
 */
import { useEffect, useMemo, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';

const FRESHNESS_CLOCK_MS = 10 * 60_000;

type FreshnessBadgeProps = { rows: readonly { fetched_at: string }[] | undefined; staleAfterMs: number };

/** Says whether the latest of the rows was fetched recently enough. Draws nothing without rows. */
export function FreshnessBadge({ rows, staleAfterMs }: FreshnessBadgeProps) {
  const t = useTranslate();
  const [now, set_now] = useState(Date.now);
  // The cleanup stops the timer on unmount; the empty dependency list keeps one timer per mounted
  // badge.
  useEffect(() => {
    const clock = setInterval(() => set_now(Date.now()), FRESHNESS_CLOCK_MS);
    return () => clearInterval(clock);
  }, []);
  // Undefined rows give undefined and an empty list gives 0, and the test below hides the badge
  // for both.
  const latest = useMemo(() => rows?.reduce((max, row) => Math.max(max, Date.parse(row.fetched_at)), 0), [rows]);

  if (!latest) return null;
  // An age exactly equal to the limit still counts as fresh. Rows fetched after the last tick give
  // a negative age, which is fresh too.
  return now - latest > staleAfterMs ? (
    <Badge tone="warning">{t('seo.site_provider_data_panel.stale')}</Badge>
  ) : (
    <Badge tone="success">{t('seo.site_provider_data_panel.fresh')}</Badge>
  );
}
