/*
 * Follows the article of one intention: a button opens its document, a status line tells how far
 * the check has come, and a warning lists the findings. The intention drives all of it through
 * intention_facts. While the panel is visible, useFollowArticle has the intentions refreshed, and
 * the newer intention then changes the status line and the query key of Findings, which reads the
 * findings anew.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef } from 'react';
import type { SeoIntention } from '#contract/seo/gate-and-intentions.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { read_seo_article_findings } from '../data/intention-calls.ts';
import { useInvalidateSeoIntentions } from '../data/intentions-data.ts';
import { SeoErrorMessage } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { is_current, RIN_PROHIBITION_LABELS } from '../sites/analysis-rows.ts';
import { intention_facts } from './intention-facts.ts';

const REVIEW_POLL_MS = 3000;

/** Leads to the document in which the article is written, and says what keeps it from its review. */
export function ArticlePanel({ intention }: { intention: SeoIntention }) {
  const t = useTranslate();
  const { open } = useOpenDocumentTab();
  const refresh = useInvalidateSeoIntentions();
  const { document_id, retained_keyword, review, is_being_checked } = intention_facts(intention);
  // Stays above the early return, because React needs the same hooks in the same order on every
  // render, with or without a document.
  useFollowArticle(is_being_checked, refresh);
  if (!document_id) return null;

  // The order of the cases matters. A running check hides the result of an earlier review. Without
  // a review, the status 'briefe' means that the article is still to be written, and another
  // status that its review failed. With a minimum of 800 words, 799 reads as too short and 800 as
  // a plain word count.
  function progress(): string {
    if (is_being_checked) return t('seo.article_panel.reviewing');
    if (!review)
      return t(intention.statut === 'briefe' ? 'seo.article_panel.to_write' : 'seo.article_panel.review_failed');
    const { mots: count, mots_min: min } = review;
    return count < min ? t('seo.article_panel.too_short', { count, min }) : t('seo.article_panel.words', { count });
  }

  return (
    <SeoPanel
      slot="seo-article-panel"
      className={SEO_BOX_CLASSES}
      headingLevel="h4"
      title={t('seo.article_panel.title')}
    >
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button
          size="sm"
          onClick={() => open({ id: document_id, title: retained_keyword ?? intention.cible }, { newTab: true })}
        >
          {t('seo.article_panel.open')}
        </Button>
        <Button size="sm" variant="tertiary" onClick={refresh}>
          {t('seo.article_panel.refresh')}
        </Button>
        <span role="status" className={SEO_NOTE_CLASSES}>
          {progress()}
        </span>
      </div>
      {review && review.signalements > 0 && (
        <InlineAlert
          tone="warning"
          slot="seo-article-findings"
          title={t('seo.article_panel.findings', { count: review.signalements })}
        >
          <Findings intention={intention} documentId={document_id} />
        </InlineAlert>
      )}
    </SeoPanel>
  );
}

/** The article is saved in another tab and checked in the background: refreshes on return, and until the check ends. */
function useFollowArticle(is_being_checked: boolean, refresh: () => void): void {
  const is_visible = useRecordPanelActive();
  // Starts from the current visibility, so that mounting a visible panel does not count as a
  // return to it. Only a change from hidden to visible triggers the refresh.
  const was_visible = useRef(is_visible);
  // An effect event calls the latest refresh without being a dependency. As a dependency, a
  // refresh function that changed between renders would restart the timer each time.
  const read_again = useEffectEvent(refresh);

  useEffect(() => {
    if (is_visible && !was_visible.current) read_again();
    was_visible.current = is_visible;
  }, [is_visible]);

  useEffect(() => {
    // Hiding the panel or the end of the check reruns this effect: the cleanup clears the timer
    // and this line starts no new one.
    if (!is_visible || !is_being_checked) return;
    const timer = setInterval(() => read_again(), REVIEW_POLL_MS);
    return () => clearInterval(timer);
  }, [is_visible, is_being_checked]);
}

function Findings({ intention: { site_id, updated_at }, documentId }: { intention: SeoIntention; documentId: string }) {
  const t = useTranslate();
  // With updated_at in the key, a changed intention leads to a new read instead of the findings
  // cached for its former state.
  const { data, error } = useQuery({
    queryKey: [...useQueryKeys().seoRinFindings(site_id), documentId, updated_at],
    staleTime: 0,
    queryFn: async () => value_or_throw(await read_seo_article_findings(site_id, documentId)).findings,
  });
  if (error) return <SeoErrorMessage error={error} />;
  // "Spécialiste" is not counted: the lawyer may hold the certificate.
  const blocking = data?.filter(
    (finding) => is_current(finding) && finding.interdit_type !== 'specialiste_sans_certificat',
  );
  // Until the answer arrives, blocking is undefined and the list is empty, although the warning
  // title already shows its count.
  return (
    <ul>
      {blocking?.map(({ id, interdit_type, extrait }) => (
        <li key={id}>
          {t('seo.article_panel.finding', { prohibition: t(RIN_PROHIBITION_LABELS[interdit_type]), excerpt: extrait })}
        </li>
      ))}
    </ul>
  );
}
