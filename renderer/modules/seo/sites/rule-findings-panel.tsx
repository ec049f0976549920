/*
 * Lists the findings of the advertising audit for one site and lets the user run the audit again.
 * The read feeds both a summary by type and the table, after rin_finding_row has made the labels.
 * A rerun has three outcomes, each shown in its own place: a toast when the audit was queued, a
 * warning in the panel when it was not, and an error alert when the request failed.
 */
import { useMemo } from 'react';
import type { RinFinding, RinForbiddenType } from '#contract/seo/coverage-and-findings.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { useRerunSeoRinAudit, useSeoRinFindings } from '../data/sites-data.ts';
import { count_findings, RIN_PROHIBITION_LABELS, rin_finding_row } from './analysis-rows.ts';

const RIN_FINDING_COLUMNS = projection_column_descriptors('seo', 'rin_findings');

/**
 * Sets only the colour of the summary badges; the wording comes from RIN_PROHIBITION_LABELS, which
 * has the same keys.
 */
const RIN_PROHIBITION_TONES: Record<RinForbiddenType, BadgeTone> = {
  superlatif: 'warning',
  promesse_resultat: 'warning',
  temoignage_nominatif: 'warning',
  // The lawyer may well hold the certificate.
  specialiste_sans_certificat: 'info',
  manipulation_classement: 'warning',
};

/**
 * The key type admits undefined so that an optional reason can be looked up directly. A missing or
 * unlisted reason finds nothing and falls back to the general 'not queued' text.
 */
const NOT_QUEUED_MESSAGES = new Map<string | undefined, TextKey>([
  ['already_running', 'seo.rin_findings_panel.not_queued_running'],
  ['up_to_date', 'seo.rin_findings_panel.not_queued_up_to_date'],
]);

/** The passages of a site that may break the profession's rules on advertising (RIN, article 10). */
export function RinFindingsPanel({ siteId }: { siteId: string }) {
  const t = useTranslate();
  const read = useSeoRinFindings(siteId);
  const rerun = useRerunSeoRinAudit();
  const { report, toast } = useOutcomeToast();
  // After an error the findings count as unknown, so neither old rows nor an old summary are shown
  // beside the failure.
  const findings = read.isError ? undefined : read.data?.findings;
  // Rebuilt when the findings or t change, since each row contains translated labels.
  const rows = useMemo(() => findings?.map((finding) => rin_finding_row(finding, t)), [findings, t]);

  // Runs when the request succeeds, which does not mean that an audit was queued. If it was not,
  // null is reported instead of a success, and the warning in the panel explains why.
  function report_answer({ queued }: { queued: boolean }) {
    report(queued ? { tone: 'success', title: describe_message('seo.rin_findings_panel.rerun_success') } : null);
  }

  // The warning tests for queued being exactly false, because the data is undefined before the
  // first rerun. The summary is skipped for an empty list, which leaves the table's own empty text
  // to speak alone. The toast comes from the hook as an element and has to be placed in the tree
  // to appear.
  return (
    <SeoPanel
      slot="seo-rin-panel"
      title={t('seo.rin_findings_panel.title')}
      description={
        <RichText
          text="seo.rin_findings_panel.description"
          bold={{ regulation: 'seo.rin_findings_panel.regulation', excerpt: 'seo.rin_findings_panel.excerpt' }}
        />
      }
      action={
        <Button size="sm" disabled={rerun.isPending} onClick={() => rerun.mutate(siteId, { onSuccess: report_answer })}>
          {t(rerun.isPending ? 'seo.rin_findings_panel.rerunning' : 'seo.rin_findings_panel.rerun')}
        </Button>
      }
    >
      {rerun.data?.queued === false && (
        <InlineAlert tone="warning" slot="seo-rin-rerun-not-queued">
          {t(NOT_QUEUED_MESSAGES.get(rerun.data.reason) ?? 'seo.rin_findings_panel.not_queued')}
        </InlineAlert>
      )}
      <SeoErrorAlert slot="seo-rin-rerun-error" error={rerun.error} />
      {findings && findings.length > 0 && <FindingsSummary findings={findings} />}
      <SeoTable
        slot="seo-rin-table"
        read={read}
        descriptors={RIN_FINDING_COLUMNS}
        data={rows}
        getRowId={row_id}
        emptyTitle={t('seo.rin_findings_panel.empty_title')}
        emptyDescription={t('seo.rin_findings_panel.empty_description')}
      />
      {toast}
    </SeoPanel>
  );
}

/**
 * Expects at least one finding, which the panel checks before rendering it.
 */
function FindingsSummary({ findings }: { findings: readonly RinFinding[] }) {
  const t = useTranslate();
  // Findings whose passage was removed are included, since count_findings does not look at
  // is_current; the totals thus match the rows of the table.
  const { by_type, articles } = count_findings(findings);
  // The text depends on the number of articles, not of findings: three findings in one article
  // take the one-article key with a count of 3.
  const counts_key =
    articles === 1 ? 'seo.rin_findings_panel.counts_one_article' : 'seo.rin_findings_panel.counts_other_articles';
  // Badges follow the order in which the types first occur among the findings, and a type without
  // findings gets no badge. The type works as the key because by_type holds it once.
  return (
    <Widget title={t('seo.rin_findings_panel.summary')} headingLevel="h4">
      <div className={SEO_TOOLBAR_CLASSES}>
        {by_type.map(([type, count]) => (
          <Badge key={type} tone={RIN_PROHIBITION_TONES[type]}>
            {t('core.common.label_detail', { label: t(RIN_PROHIBITION_LABELS[type]), detail: count })}
          </Badge>
        ))}
        <span className={SEO_NOTE_CLASSES}>{t(counts_key, { count: findings.length, articles })}</span>
      </div>
    </Widget>
  );
}
