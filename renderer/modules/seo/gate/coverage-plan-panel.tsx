/*
 * Lets a person submit a library document for analysis and then decide on each theme that comes
 * back. `CoveragePlanPanel` owns the form and the id of the last successful run, and shows either
 * the plan or the error. The plan goes down to `PlanSummary` for the counts and to `PlanLines` for
 * the table, which sends the keep and discard decisions. Row contents and the rule for who may be
 * decided on come from the coverage row helpers.
 */
import { type SubmitEvent, useMemo, useState } from 'react';
import {
  type CoverageSummary,
  FANOUT_THEMES_DEFAULT,
  FANOUT_THEMES_MAX,
  type SeoCoverageRun,
} from '#contract/seo/coverage-and-findings.ts';
import { LiveInput } from '#renderer/core/views/cells/live-input.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { ChoiceSelect, site_choices } from '../data/choice-select.tsx';
import {
  useFanoutSeoDocument,
  useRouteSeoIntention,
  useSeoCoveragePlan,
  useTransitionSeoIntention,
} from '../data/intentions-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { SeoTable } from '../data/seo-table.tsx';
import type { SeoSite } from '../data/site-rows.ts';
import {
  awaits_decision,
  type CoverageRow,
  coverage_columns,
  coverage_row,
  DOCUMENT_UUID_PATTERN,
  typed_leads,
} from './coverage-rows.ts';

/** The table measures its actions column in icon buttons: the two labelled buttons are as wide as this many. */
const DECISION_BUTTONS_WIDTH = 6;

/**
 * The same id names the row in the table and the intention that a decision changes.
 */
const line_id = ({ intention_id }: CoverageRow) => intention_id;

/** Cuts a document of the library into article themes, each judged by the gate, to keep or discard one by one. */
export function CoveragePlanPanel({ sites }: { sites: readonly SeoSite[] }) {
  const t = useTranslate();
  // Holds only an explicit choice. The site in use is worked out from it at each render.
  const [chosen_id, choose] = useState<string>();
  const [document_text, set_document_text] = useState('');
  const [leads, set_leads] = useState(FANOUT_THEMES_DEFAULT);
  // Changes only when an analysis succeeds, so the plan of the former run remains the stored one
  // while a new analysis is pending or after it fails.
  const [run_id, set_run_id] = useState<string | null>(null);
  const fanout = useFanoutSeoDocument();
  const stored = useSeoCoveragePlan(run_id);
  // These columns serve the table that shows an error. `PlanLines` builds its own.
  const columns = useMemo(() => coverage_columns(t), [t]);
  // A choice that is no longer in the list falls back to the first site. The return for an empty
  // list must stay below the hooks, because React needs them called in the same order at each
  // render.
  const site = sites.find(({ id }) => id === chosen_id) ?? sites[0];
  if (!site) return null;

  // The answer of the analysis fills the gap until the stored plan has been read. The stored plan
  // then takes precedence, since it can be read again after a decision while the mutation's answer
  // stays as it was.
  const plan = stored.data ?? fanout.data;
  const error = fanout.error ?? stored.error;
  // The trimmed id is both the one tested and the one sent, so spaces pasted around a valid id do
  // no harm.
  const request = { document_id: document_text.trim(), site_id: site.id, cap: leads };
  const is_uuid = DOCUMENT_UUID_PATTERN.test(request.document_id);
  const may_submit = is_uuid && !fanout.isPending;
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // The run id is recorded only on success, which switches `stored` to the new run. The same
    // `may_submit` disables the button, so a second analysis cannot start while one is pending.
    if (may_submit) fanout.mutate(request, { onSuccess: (run) => set_run_id(run.coverage_run_id) });
  }

  // A plan on screen hides the error table, and a failed new analysis then shows as an alert above
  // the old plan. Without a plan, the table carries the error. Its retry reads the stored plan
  // again, so it is removed while `run_id` is null and there is no run to read: the explicit
  // undefined works because `SeoTable` spreads the remaining props after its own `onRetry`. Keying
  // `PlanLines` by run remounts it, so that a message about a decision in one run does not linger
  // over the next.
  return (
    <SeoPanel
      slot="seo-coverage-panel"
      title={t('seo.coverage_plan_panel.title')}
      description={
        <RichText
          text="seo.coverage_plan_panel.intro"
          bold={{
            analysis: 'seo.coverage_plan_panel.intro_analysis',
            bounded: 'seo.coverage_plan_panel.intro_bounded',
            coverage_plan: 'seo.coverage_plan_panel.intro_coverage_plan',
            keep: 'seo.coverage_plan_panel.intro_keep',
            discard: 'seo.coverage_plan_panel.intro_discard',
          }}
        />
      }
    >
      <form className={SEO_TOOLBAR_CLASSES} onSubmit={submit}>
        <ChoiceSelect
          label={t('seo.coverage_plan_panel.site_selector')}
          placeholder={t('seo.maps_space.site_placeholder')}
          choices={site_choices(sites)}
          value={site.id}
          onChange={choose}
        />
        <Input
          className="max-w-[24rem] flex-1 basis-[14rem]"
          aria-label={t('seo.coverage_plan_panel.document_id')}
          placeholder={t('seo.coverage_plan_panel.document_placeholder')}
          value={document_text}
          onChange={(event) => set_document_text(event.target.value)}
        />
        {/* biome-ignore lint/a11y/noLabelWithoutControl: `LiveInput` is the control */}
        <label className={`flex items-center gap-2 whitespace-nowrap ${SEO_NOTE_CLASSES}`}>
          {t('seo.coverage_plan_panel.leads', { max: FANOUT_THEMES_MAX })}
          <LiveInput
            type="count"
            className="w-[4.5rem]"
            aria-label={t('seo.coverage_plan_panel.leads_aria', {
              default: FANOUT_THEMES_DEFAULT,
              max: FANOUT_THEMES_MAX,
            })}
            value={String(leads)}
            onChange={(text) => set_leads(typed_leads(text, leads))}
          />
        </label>
        <Button type="submit" variant="primary" disabled={!may_submit}>
          {t(fanout.isPending ? 'seo.coverage_plan_panel.analyzing' : 'seo.coverage_plan_panel.analyze')}
        </Button>
      </form>
      {request.document_id !== '' && !is_uuid && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.coverage_plan_panel.uuid_invalid')}</p>
      )}
      {fanout.isPending && (
        <PendingState label={t('seo.coverage_plan_panel.waiting')}>
          <Skeleton className="h-(--row-h)" />
        </PendingState>
      )}
      {plan && (
        <>
          <SeoErrorAlert slot="seo-coverage-analysis-error" error={fanout.error} />
          <PlanSummary {...plan.synthese} />
          <PlanLines key={plan.coverage_run_id} lines={plan.lignes} />
        </>
      )}
      {!plan && !fanout.isPending && error && (
        <SeoTable
          slot="seo-coverage-table"
          read={{ isPending: false, error, refetch: stored.refetch }}
          {...(run_id === null && { onRetry: undefined })}
          descriptors={columns}
          getRowId={line_id}
        />
      )}
    </SeoPanel>
  );
}

/**
 * The first three badges show even at 0, while the error badge appears only above 0. With
 * `en_erreur` at 0 the person sees three badges and the total.
 */
function PlanSummary({ a_creer, a_enrichir, en_conflit, en_erreur, total }: CoverageSummary) {
  const t = useTranslate();
  return (
    <Widget title={t('seo.coverage_plan_panel.summary_title')} headingLevel="h4">
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone="success">{t('seo.coverage_plan_panel.to_create', { count: a_creer })}</Badge>
        <Badge tone="info">{t('seo.coverage_plan_panel.to_enrich', { count: a_enrichir })}</Badge>
        <Badge tone="warning">{t('seo.coverage_plan_panel.in_conflict', { count: en_conflit })}</Badge>
        {en_erreur > 0 && <Badge>{t('seo.coverage_plan_panel.in_error', { count: en_erreur })}</Badge>}
        <span className={SEO_NOTE_CLASSES}>{t('seo.coverage_plan_panel.themes_total', { count: total })}</span>
      </div>
    </Widget>
  );
}

function PlanLines({ lines }: { lines: SeoCoverageRun['lignes'] }) {
  const t = useTranslate();
  const route = useRouteSeoIntention();
  const transition = useTransitionSeoIntention();
  const columns = useMemo(() => coverage_columns(t), [t]);
  const rows = useMemo(() => lines.map((line) => coverage_row(line, t)), [lines, t]);
  // Both mutations are shared by the whole table, so one pending decision disables the buttons of
  // every row.
  const is_busy = route.isPending || transition.isPending;

  // Keeping and discarding use different calls: the first routes the intention to `suivre`, the
  // second moves it to `abandonne`. The discard also sends, as `seen`, the status that this row
  // was drawn with.
  const decision_buttons = ({ intention_id, statut_intention }: CoverageRow) => (
    <div className="flex gap-1 bg-surface-core *:h-(--row-btn-size) *:min-h-0 *:py-0">
      <Button size="sm" disabled={is_busy} onClick={() => route.mutate({ intention_id, route: 'suivre' })}>
        {t('seo.coverage_plan_panel.keep')}
      </Button>
      <Button
        size="sm"
        variant="tertiary"
        disabled={is_busy}
        onClick={() => transition.mutate({ intention_id, to_statut: 'abandonne', seen: statut_intention })}
      >
        {t('seo.coverage_plan_panel.discard')}
      </Button>
    </div>
  );

  // `awaits_decision` gives false for a line already decided or in error, and the row then has no
  // buttons. A routing that answers `no_op` is not an error, so it gets a status note instead of
  // the alert. If both mutations hold an error, the routing one is shown.
  return (
    <>
      <SeoTable
        slot="seo-coverage-table"
        descriptors={columns}
        data={rows}
        getRowId={line_id}
        emptyTitle={t('seo.coverage_plan_panel.empty_analysis')}
        rowActionsCount={DECISION_BUTTONS_WIDTH}
        rowActions={(row) => awaits_decision(row) && decision_buttons(row)}
      />
      {route.data?.outcome === 'no_op' && (
        <p role="status" className={SEO_NOTE_CLASSES}>
          {t('seo.brief_routing_panel.warning_honored')}
        </p>
      )}
      <SeoErrorAlert slot="seo-coverage-routing-error" error={route.error ?? transition.error} />
    </>
  );
}
