/*
 * Reads the briefs of one intention and shows the first one as a plan without any editing. Loading
 * comes first, then a missing brief, and only then the card, whose optional sections (secondary
 * terms, relations, pages involved) are left out when their lists are empty.
 */
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { useSeoBriefs } from '../data/intentions-data.ts';
import { SEO_NOTE_CLASSES, SEO_SUBTITLE_CLASSES, SEO_TOOLBAR_CLASSES } from '../data/seo-panel.tsx';
import { GatePagesTable } from '../gate/gate-pages-table.tsx';
import { positioning_label } from '../maps/positioning-labels.ts';
import { brief_verbalisations } from './intention-facts.ts';
import { TermList } from './term-list.tsx';

/** The writing plan of an intention. */
export function BriefCard({ intentionId }: { intentionId: string }) {
  const t = useTranslate();
  // The query gives a list and the card uses its first entry. The empty default covers the time
  // when there is no data, during loading or after a failed read, where destructuring undefined
  // would throw.
  const { data: [brief] = [], isPending, error, refetch } = useSeoBriefs(intentionId);
  if (isPending) {
    return (
      <PendingState label={t('seo.brief_routing_panel.loading')}>
        <Skeleton className="h-(--row-h)" />
      </PendingState>
    );
  }
  // Covers two cases: a failed read shows its own message, and an empty answer the "not found"
  // text. The test is on the brief and not on the error, so a brief read earlier stays on screen
  // when a later refetch fails.
  if (!brief) {
    return <ErrorState message={error_user_message(error) ?? t('seo.brief_routing_panel.not_found')} retry={refetch} />;
  }

  // Blank and repeated sentences are already removed, which lets each sentence serve as its own
  // React key below.
  const verbalisations = brief_verbalisations(brief);
  return (
    <div data-slot="seo-brief-card" className="flex min-w-0 flex-col gap-2 wrap-anywhere">
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone="success">{t('seo.brief_routing_panel.created')}</Badge>
        {brief.verdict_ref['force'] === true && <Badge tone="warning">{t('seo.brief_routing_panel.forced')}</Badge>}
        <strong className={SEO_SUBTITLE_CLASSES}>
          {t('seo.intentions_panel.quoted_target', { target: brief.primary })}
        </strong>
      </div>
      <TermList
        terms={[
          [t('seo.brief_routing_panel.priority'), brief.priorite ?? '—'],
          [t('seo.brief_routing_panel.depth'), brief.profondeur_cible ?? '—'],
          [t('seo.brief_routing_panel.positioning'), positioning_label(brief.positionnement)],
        ]}
      />
      {brief.secondary.length > 0 && (
        <p className={SEO_NOTE_CLASSES}>
          {t('seo.brief_routing_panel.secondary', { items: brief.secondary.join(' · ') })}
        </p>
      )}
      {verbalisations.length > 0 && (
        <>
          <h5 className={SEO_SUBTITLE_CLASSES}>{t('seo.maps_space.relations_title')}</h5>
          <ul className={`flex flex-col gap-1 ${SEO_NOTE_CLASSES}`}>
            {verbalisations.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </>
      )}
      {brief.pages_en_cause.length > 0 && (
        <>
          <h5 className={SEO_SUBTITLE_CLASSES}>{t('seo.brief_routing_panel.pages_involved')}</h5>
          <GatePagesTable pages={brief.pages_en_cause} />
        </>
      )}
    </div>
  );
}
