/*
 * Chooses the next step for an intention once its gate has been considered: its brief, a reminder
 * to cross the gate, or the buttons that send a route. BriefRoutingPanel holds the routing
 * mutation and RoutingChoices only reports the chosen route to it. The verdict comes from the
 * parent, while status and brief_id come from the intention, so the step changes when the
 * intention is read again after a routing. The article follows once routing is past.
 */
import type { SeoRoute } from '#contract/seo/briefs-and-publication.ts';
import type { SeoIntention, SeoVerdict } from '#contract/seo/gate-and-intentions.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { intention_verdict_label, SEO_VERDICT_TONES } from '../data/intention-labels.ts';
import { useRouteSeoIntention } from '../data/intentions-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { ArticlePanel } from './article-panel.tsx';
import { BriefCard } from './brief-card.tsx';
import { PublishPanel } from './publication-panel.tsx';

type BriefRoutingPanelProps = {
  intention: SeoIntention;
  /** Absent until the gate has been crossed on this screen. */
  verdict: SeoVerdict | undefined;
};

/** What follows the verdict: the route or the brief, the article, and its publication. */
export function BriefRoutingPanel({ intention, verdict }: BriefRoutingPanelProps) {
  const t = useTranslate();
  // Held here and not in RoutingChoices, so that the error or the no_op answer stays visible when
  // the buttons give way to the brief.
  const routing = useRouteSeoIntention();
  const { id: intention_id, statut, brief_id } = intention;
  // Whoever writes the article still needs its brief, and has no gate left to cross.
  const is_past_routing = brief_id !== null && statut !== 'idee' && statut !== 'abandonne';

  // The status 'briefe' is enough to show the brief, even if brief_id is null. An intention that
  // is back to 'idee' or 'abandonne' has to pass the gate again although it may still carry a
  // brief_id: with 'idee' and no verdict it shows the reminder, and with a verdict the buttons.
  function routing_step() {
    if (statut === 'briefe' || is_past_routing) return <BriefCard intentionId={intention_id} />;
    if (!verdict) return <p className={SEO_NOTE_CLASSES}>{t('seo.brief_routing_panel.cross_gate_first')}</p>;
    return (
      <RoutingChoices
        verdict={verdict}
        pending={routing.isPending}
        onRoute={(route) => routing.mutate({ intention_id, route })}
      />
    );
  }

  return (
    <>
      <SeoPanel
        slot="seo-brief-routing"
        className={SEO_BOX_CLASSES}
        headingLevel="h4"
        title={t('seo.brief_routing_panel.title')}
      >
        {routing_step()}
        <SeoErrorAlert slot="seo-brief-route-error" error={routing.error} />
        {routing.data?.outcome === 'no_op' && (
          <p role="status" className={SEO_NOTE_CLASSES}>
            {t('seo.brief_routing_panel.warning_honored')}
          </p>
        )}
      </SeoPanel>
      {is_past_routing && <ArticlePanel intention={intention} />}
      <PublishPanel intention={intention} />
    </>
  );
}

type RoutingChoicesProps = { verdict: SeoVerdict; pending: boolean; onRoute: (route: SeoRoute) => void };

/**
 * Without a conflict there is one button, which sends 'suivre'. A conflict keeps that route under
 * another label, since following then means heeding the warning, and adds 'forcer' and
 * 'abandonner'. All of them are disabled while a route is pending, so a second one cannot be sent
 * meanwhile.
 */
function RoutingChoices({ verdict, pending, onRoute }: RoutingChoicesProps) {
  const t = useTranslate();
  const is_conflict = verdict === 'conflit';
  // Seen only without a conflict: in a conflict the main button keeps its label and is merely
  // disabled.
  const follow_label = pending ? 'seo.brief_routing_panel.creating' : 'seo.brief_routing_panel.create_brief';
  return (
    <>
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone={SEO_VERDICT_TONES[verdict]}>{intention_verdict_label(verdict, t)}</Badge>
        <span className={SEO_NOTE_CLASSES}>
          {t(is_conflict ? 'seo.brief_routing_panel.conflict_hint' : 'seo.brief_routing_panel.ready_hint')}
        </span>
      </div>
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button size="sm" variant="primary" disabled={pending} onClick={() => onRoute('suivre')}>
          {t(is_conflict ? 'seo.brief_routing_panel.follow_warning' : follow_label)}
        </Button>
        {is_conflict && (
          <>
            <Button size="sm" disabled={pending} onClick={() => onRoute('forcer')}>
              {t('seo.brief_routing_panel.force')}
            </Button>
            <Button size="sm" variant="tertiary" disabled={pending} onClick={() => onRoute('abandonner')}>
              {t('seo.brief_routing_panel.abandon')}
            </Button>
          </>
        )}
      </div>
    </>
  );
}
