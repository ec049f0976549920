/*
 * Shows the proof for one site in three parts: a line of counters, a table of conflicts by query
 * and a table of phantom pairs. Each part has its own read, so one can fail or load without the
 * others. Selecting a row in a table enables the dismiss button below it, and both buttons go
 * through one shared review mutation, whose error appears above the tables.
 */
import { useMemo, useState } from 'react';
import type { PairKind } from '#contract/seo/h1-proof-and-returns.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_NOTE_CLASSES, SEO_SUBTITLE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { useSeoH1Confrontation, useSeoH1Counters, useSeoH1Phantom, useSetSeoH1PairReview } from '../data/sites-data.ts';
import {
  conflict_row,
  format_ratio_percent,
  type H1ConflictRow,
  type H1PhantomRow,
  phantom_pair_row,
} from './analysis-rows.ts';

const H1_CONFLICT_COLUMNS = projection_column_descriptors('seo', 'heading_confrontation');
const H1_PHANTOM_COLUMNS = projection_column_descriptors('seo', 'heading_phantom');

/**
 * With satisfies, the values are checked as translation keys while the exact property names
 * survive, and H1Counters uses those names to limit which counters can be asked for.
 */
const H1_COUNTER_LABELS = {
  conflits_anticipes: 'seo.h1_fields.anticipated_conflicts',
  conflits_reels: 'seo.h1_fields.actual_conflicts',
  faux_negatifs: 'seo.h1_fields.false_negatives',
  taux_forcage: 'seo.h1_fields.force_rate',
  phantom_count: 'seo.h1_fields.phantom_count',
  serp_exploitabilite: 'seo.h1_fields.serp_usability',
} satisfies Record<string, TextKey>;

/** Compares the conflicts that the gate anticipated with those that Search Console observes. */
export function H1ProofPanel({ siteId }: { siteId: string }) {
  const t = useTranslate();
  const conflicts = useSeoH1Confrontation(siteId);
  const phantoms = useSeoH1Phantom(siteId);
  // Shared by both tables: while one dismissal is pending, both buttons are disabled.
  const review = useSetSeoH1PairReview();
  // Each table has its own selection, so choosing a conflict leaves the chosen phantom pair alone.
  // The row is kept whole because the table needs its id and the dismissal needs its pair_key.
  const [conflict, select_conflict] = useState<H1ConflictRow | null>(null);
  const [phantom, select_phantom] = useState<H1PhantomRow | null>(null);
  // Depends on t as well, because the status label is translated while the row is built. Phantom
  // rows contain no translated text and depend on their data only.
  const conflict_rows = useMemo(
    () => conflicts.data?.conflicts.map((found) => conflict_row(found, t)),
    [conflicts.data, t],
  );
  const phantom_rows = useMemo(() => phantoms.data?.pairs.map(phantom_pair_row), [phantoms.data]);

  // Builds the button for either table. pair_kind tells the back end how to read pair_key: a
  // search query for 'gsc_conflit', two document ids joined by a bar for 'fantome'. The check on
  // row inside the handler repeats the disabled condition so that the type is narrowed before
  // pair_key is read.
  const dismiss_button = (pair_kind: PairKind, row: { pair_key: string } | null) => (
    <Button
      size="sm"
      disabled={!row || review.isPending}
      onClick={() =>
        row && review.mutate({ site_id: siteId, pair_kind, pair_key: row.pair_key, disposition: 'ecarte' })
      }
    >
      {t('seo.h1_panel.dismiss')}
    </Button>
  );

  // The false-negative term in the description reuses the status label of the conflict rows in
  // lower case, so the explanation and the table use the same word. Both tables turn a missing
  // selection into null, which states explicitly that no row is active.
  return (
    <SeoPanel
      slot="seo-h1-panel"
      title={t('seo.h1_panel.title')}
      description={
        <RichText
          text="seo.h1_panel.description"
          bold={{ gate: 'seo.h1_panel.gate', gsc: 'seo.h1_panel.gsc', unanticipated: 'seo.h1_panel.unanticipated' }}
          values={{ false_negative: <strong>{t('seo.h1_panel.false_negative').toLowerCase()}</strong> }}
        />
      }
    >
      <H1Counters siteId={siteId} />
      <SeoErrorAlert slot="seo-h1-review-error" error={review.error} />
      <SeoTable
        slot="seo-h1-conflicts-table"
        read={conflicts}
        descriptors={H1_CONFLICT_COLUMNS}
        data={conflict_rows}
        getRowId={row_id}
        activeRowId={conflict?.id ?? null}
        onActiveRowChange={(row) => select_conflict(row)}
        emptyTitle={t('seo.h1_panel.no_conflict')}
        emptyDescription={t('seo.h1_panel.no_conflict_description')}
      />
      <div className={SEO_TOOLBAR_CLASSES}>
        {dismiss_button('gsc_conflit', conflict)}
        <span className={SEO_NOTE_CLASSES}>{t('seo.h1_panel.dismissed_hint')}</span>
      </div>
      <h4 className={`mt-2 ${SEO_SUBTITLE_CLASSES}`}>{t('seo.h1_panel.phantom_title')}</h4>
      <SeoTable
        slot="seo-h1-phantom-table"
        read={phantoms}
        descriptors={H1_PHANTOM_COLUMNS}
        data={phantom_rows}
        getRowId={row_id}
        activeRowId={phantom?.id ?? null}
        onActiveRowChange={(row) => select_phantom(row)}
        emptyTitle={t('seo.h1_panel.no_phantom')}
        emptyDescription={t('seo.h1_panel.no_phantom_description')}
      />
      <div>{dismiss_button('fantome', phantom)}</div>
    </SeoPanel>
  );
}

/** A counter that was not read shows a dash, never 0. */
function H1Counters({ siteId }: { siteId: string }) {
  const t = useTranslate();
  // Only the data is used here, so a read that is still loading or has failed without data shows
  // up as dashes.
  const counters = useSeoH1Counters(siteId).data;
  // Looks a counter up by name and puts it after its label. The typeof test lets a real 0 through,
  // where a plain truth test would turn it into a dash. Counts use the default String, and ratios
  // pass format_ratio_percent, so 0.125 reads 13%.
  const text = (name: keyof typeof H1_COUNTER_LABELS, format: (value: number) => string = String) => {
    const value = counters?.[name];
    const label = t(H1_COUNTER_LABELS[name]);
    return t('seo.h1_panel.counter_value', { label, value: typeof value === 'number' ? format(value) : '—' });
  };
  // False negatives are missing from this line because they get the badge in front of it.
  const line = [
    text('conflits_anticipes'),
    text('conflits_reels'),
    text('taux_forcage', format_ratio_percent),
    text('phantom_count'),
    text('serp_exploitabilite', format_ratio_percent),
  ];
  // The badge warns only for a nonzero count. Zero and unread are both neutral, and its text tells
  // them apart: 0 or a dash.
  return (
    <Widget title={t('seo.h1_panel.counters')} headingLevel="h4">
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone={counters?.faux_negatifs ? 'warning' : 'neutral'}>{text('faux_negatifs')}</Badge>
        <span className={SEO_NOTE_CLASSES}>{line.join(' · ')}</span>
      </div>
    </Widget>
  );
}
