/*
 * Lists the subjects for which an article idea can be generated and runs that generation, either
 * for all the missing ones at once or for the selected row. One read supplies the table, the count
 * on the main button and the selected candidate. The two mutations are independent: each has its
 * own pending state and result, while their errors share a single alert. Only the id of the
 * selection is kept in state, and the candidate itself is looked up again in the latest data.
 */
import { useMemo, useState } from 'react';
import type { SeoIdeasCampaign } from '#contract/seo/ideas-and-site-reads.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { useGenerateSeoIdea, useGenerateSeoIdeasCampaign, useSeoIdeas } from '../data/maps-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { idea_candidate_row } from './map-rows.ts';

/**
 * Worked out once when the module loads, so the table receives the same descriptors on every
 * render.
 */
const IDEA_CANDIDATE_FIELDS = projection_column_descriptors('seo', 'idea_candidates');

/** One article to write for each primary subject that no intention covers yet. */
export function OntologyIdeasPanel({ siteId: site_id }: { siteId: string }) {
  const t = useTranslate();
  const preview = useSeoIdeas(site_id);
  const campaign = useGenerateSeoIdeasCampaign();
  const single = useGenerateSeoIdea();
  const [selected_id, select] = useState<string | null>(null);

  const candidates = preview.data?.candidates;
  // Undefined until the preview is read, which is not the same as zero. Both disable the main
  // button, but its label shows '—' in the first case and 0 in the second.
  const missing_count = preview.data?.generatable_count;
  // Stays undefined without data, so an unread list is not passed to the table as an empty one.
  // The memo keeps the same rows until the candidates or the translator change.
  const rows = useMemo(() => candidates?.map((candidate) => idea_candidate_row(candidate, t)), [candidates, t]);
  // Searching the current candidates keeps the covered flag up to date after a new read. If the
  // selected subject is no longer listed, nothing is found and the button for a single idea
  // disappears.
  const selected = candidates?.find(({ entite_noeud_id }) => entite_noeud_id === selected_id);

  // The note that no idea is left needs a count of exactly zero and a list that is not empty,
  // since an empty list already has its own message in the table. A single generation can succeed
  // as a request and still create nothing: any status but 'created' is then reported with its
  // reason, or with a generic one. When both mutations hold an error, the campaign's is the one
  // shown.
  return (
    <SeoPanel
      slot="seo-ideas-panel"
      className={SEO_BOX_CLASSES}
      headingLevel="h4"
      title={t('seo.maps_space.ideas_title')}
      description={
        <RichText
          text="seo.maps_space.ideas_description"
          bold={{ deterministic: 'seo.maps_space.ideas_deterministic', free: 'seo.maps_space.ideas_free' }}
        />
      }
    >
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button
          variant="primary"
          size="sm"
          disabled={campaign.isPending || !missing_count}
          onClick={() => campaign.mutate({ site_id })}
        >
          {campaign.isPending
            ? t('seo.maps_space.generating')
            : t('seo.maps_space.generate_missing', { count: String(missing_count ?? '—') })}
        </Button>
        {missing_count === 0 && candidates?.length !== 0 && (
          <span className={SEO_NOTE_CLASSES}>{t('seo.maps_space.no_idea')}</span>
        )}
      </div>
      <SeoTable
        slot="seo-ideas-table"
        read={preview}
        descriptors={IDEA_CANDIDATE_FIELDS}
        data={rows}
        getRowId={row_id}
        activeRowId={selected_id}
        onActiveRowChange={(row) => select(row?.id ?? null)}
        emptyTitle={t('seo.maps_space.no_primary_entity')}
        emptyDescription={t('seo.maps_space.no_primary_entity_description')}
      />
      {selected && (
        <div className={SEO_TOOLBAR_CLASSES}>
          <Button
            size="sm"
            disabled={single.isPending || selected.covered}
            onClick={() => single.mutate({ site_id, entite_noeud_id: selected.entite_noeud_id })}
          >
            {single.isPending
              ? t('seo.maps_space.generating')
              : t('seo.maps_space.generate_one', { label: selected.label })}
          </Button>
          {selected.covered && <span className={SEO_NOTE_CLASSES}>{t('seo.maps_space.already_covered')}</span>}
        </div>
      )}
      {campaign.data && <CampaignResult campaign={campaign.data} />}
      {single.data && single.data.status !== 'created' && (
        <p role="status" className={SEO_NOTE_CLASSES}>
          {t('seo.maps_space.idea_not_generated', { reason: single.data.reason ?? t('seo.maps_space.unknown_reason') })}
        </p>
      )}
      <SeoErrorAlert slot="seo-idea-generation-error" error={campaign.error ?? single.error} />
    </SeoPanel>
  );
}

/**
 * The created count is shown even at zero, so a finished campaign has a visible result. Skipped
 * and failed counts appear only above zero: 3 created, 0 skipped and 1 failed gives two badges.
 * The cap is mentioned only when the campaign was truncated.
 */
function CampaignResult({ campaign: { created, skipped, failed, truncated, cap } }: { campaign: SeoIdeasCampaign }) {
  const t = useTranslate();
  return (
    <div role="status" className={SEO_TOOLBAR_CLASSES}>
      <Badge tone="success">{t('seo.maps_space.created_count', { count: String(created) })}</Badge>
      {skipped > 0 && <Badge>{t('seo.maps_space.skipped_count', { count: String(skipped) })}</Badge>}
      {failed > 0 && <Badge tone="warning">{t('seo.maps_space.failed_count', { count: String(failed) })}</Badge>}
      {truncated && (
        <span className={SEO_NOTE_CLASSES}>{t('seo.maps_space.truncated_notice', { cap: String(cap) })}</span>
      )}
    </div>
  );
}
