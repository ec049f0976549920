/*
 * Shows one intention and the actions on it: choosing a keyword, estimating or resolving its
 * search volume, crossing the gate, and abandoning or reactivating it. The keyword text goes from
 * KeywordChoice up to IntentionDetail, which trims it and sends it with the resolve call;
 * Resolution turns the answer into status lines. The gate's verdict lives only in its mutation
 * here, and is handed down to BriefRoutingPanel, which needs it to offer a route. Remounting the
 * component therefore means crossing the gate again before routing.
 */
import { useState } from 'react';
import {
  NO_KEYWORD_PROVIDER,
  nearest_page,
  type SeoIntention,
  type SeoIntentionResolveResponse,
} from '#contract/seo/gate-and-intentions.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import {
  INTENTION_STATUS_LABELS,
  INTENTION_STATUS_TONES,
  intention_source,
  intention_verdict_label,
  SEO_VERDICT_TONES,
} from '../data/intention-labels.ts';
import {
  useCheckSeoIntentionGate,
  useResolveSeoIntentionKeyword,
  useTransitionSeoIntention,
} from '../data/intentions-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TITLE_CLASSES, SEO_TOOLBAR_CLASSES } from '../data/seo-panel.tsx';
import { NearestPage } from '../gate/gate-verdict-panel.tsx';
import { BriefRoutingPanel } from './brief-routing-panel.tsx';
import { format_search_volume, intention_facts } from './intention-facts.ts';
import { PublicationStateBadge } from './publication-panel.tsx';

/** Give it the intention's id as key: the picked keyword and the verdict belong to one intention. */
export function IntentionDetail({ intention }: { intention: SeoIntention }) {
  const t = useTranslate();
  // One mutation serves both the estimate and the real resolution, so its data and error describe
  // the latest call only: the answer of a resolution takes the place of the estimate.
  const resolve = useResolveSeoIntentionKeyword();
  const gate = useCheckSeoIntentionGate();
  const transition = useTransitionSeoIntention();
  // Undefined means that nothing was picked or typed yet, and the retained keyword is shown. An
  // emptied field holds '', which the ?? below keeps, so clearing the field does not bring the
  // retained keyword back.
  const [picked, pick] = useState<string>();

  const { id: intention_id, statut, wp_status } = intention;
  const { is_idea, candidates, retained_keyword, stored_volume } = intention_facts(intention);
  const source = intention_source(intention.source_entree, t);
  const nearest = gate.data && nearest_page(gate.data);
  const keyword_text = picked ?? retained_keyword ?? '';
  // Sent for ideas only, and trimmed: ' bail rural ' gives 'bail rural', while blank text gives
  // undefined.
  const mot_cle = (is_idea && keyword_text.trim()) || undefined;
  // An idea cannot be resolved before it has a keyword. An intention from another source needs
  // none from this screen.
  const may_resolve = !resolve.isPending && (!is_idea || mot_cle !== undefined);
  // Both buttons are disabled during either call; the variables of the pending call tell which of
  // them shows the progress text.
  const is_estimating = resolve.isPending && resolve.variables.preflight === true;
  const is_resolving = resolve.isPending && !is_estimating;

  // Replacing 'bail rural' by 'bail commercial' clears the verdict on screen, and with it the
  // routing buttons that depend on it. Resolving 'bail rural' again keeps both. The comparison
  // uses the keyword retained at the time of the click, before the refreshed intention brings the
  // new one.
  function resolve_volume() {
    // The back end drops the verdict of a keyword that is replaced.
    const onSuccess = () => mot_cle !== undefined && mot_cle !== retained_keyword && gate.reset();
    resolve.mutate({ intention_id, mot_cle }, { onSuccess });
  }

  // The status button toggles: 'abandonne' goes back to 'idee', another status goes to
  // 'abandonne', and 'deploye' has no button. The call also carries the status shown at the click,
  // as seen. Its error is hidden once the intention has the requested status: if abandoning an
  // 'idee' reports a failure but the intention then reads 'abandonne', no alert remains.
  return (
    <div data-slot="seo-intention-detail" className={SEO_BOX_CLASSES}>
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone={INTENTION_STATUS_TONES[statut]}>{t(INTENTION_STATUS_LABELS[statut])}</Badge>
        {statut === 'deploye' && wp_status && <PublicationStateBadge wp_status={wp_status} dry_run={false} />}
        <strong className={`${SEO_TITLE_CLASSES} wrap-anywhere`}>
          {t('seo.intentions_panel.quoted_target', { target: intention.cible })}
        </strong>
        <Badge tone={source.tone}>{source.label}</Badge>
        {intention.verdict_id && <span className={SEO_NOTE_CLASSES}>{t('seo.intentions_panel.last_verdict')}</span>}
      </div>
      {is_idea && (
        <KeywordChoice candidates={candidates} text={keyword_text} retained={retained_keyword} onPick={pick} />
      )}
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button
          size="sm"
          disabled={!may_resolve}
          onClick={() => resolve.mutate({ intention_id, preflight: true, mot_cle })}
        >
          {t(is_estimating ? 'seo.intentions_panel.preflight_pending' : 'seo.intentions_panel.preflight_cost')}
        </Button>
        <Button size="sm" variant="primary" disabled={!may_resolve} onClick={resolve_volume}>
          {t(is_resolving ? 'seo.intentions_panel.resolving' : 'seo.intentions_panel.resolve_volume')}
        </Button>
        <Button size="sm" disabled={gate.isPending} onClick={() => gate.mutate(intention_id)}>
          {t(gate.isPending ? 'seo.intentions_panel.analyzing' : 'seo.intentions_panel.cross_gate')}
        </Button>
        {statut !== 'deploye' && (
          <Button
            size="sm"
            variant="tertiary"
            disabled={transition.isPending}
            onClick={() =>
              transition.mutate({
                intention_id,
                to_statut: statut === 'abandonne' ? 'idee' : 'abandonne',
                seen: statut,
              })
            }
          >
            {t(statut === 'abandonne' ? 'seo.intentions_panel.reactivate' : 'seo.intentions_panel.abandon')}
          </Button>
        )}
      </div>
      <Resolution answer={resolve.data} storedVolume={stored_volume} />
      <SeoErrorAlert slot="seo-intention-resolve-error" error={resolve.error} />
      {gate.data && (
        <div role="status" className={SEO_TOOLBAR_CLASSES}>
          <Badge tone={SEO_VERDICT_TONES[gate.data.verdict]}>{intention_verdict_label(gate.data.verdict, t)}</Badge>
          <span className={SEO_NOTE_CLASSES}>
            {t('seo.intentions_panel.local_cascade', { latency: String(gate.data.latence_ms) })}
          </span>
        </div>
      )}
      {nearest && <NearestPage {...nearest} />}
      <SeoErrorAlert slot="seo-intention-gate-error" error={gate.error} />
      {/* Only its answer may have been lost. */}
      <SeoErrorAlert
        slot="seo-intention-transition-error"
        error={transition.variables?.to_statut === statut ? null : transition.error}
      />
      <BriefRoutingPanel intention={intention} verdict={gate.data?.verdict} />
    </div>
  );
}

type KeywordChoiceProps = {
  candidates: readonly string[];
  /**
   * The text as typed, held by the parent; only the comparisons here use the trimmed form.
   */
  text: string;
  /** The keyword that the back end holds. */
  retained: string | undefined;
  onPick: (text: string) => void;
};

/**
 * Offers the candidates as toggle buttons when there are some, and a free text field otherwise.
 * Either way the choice goes up through onPick and comes back as text, so this component keeps no
 * state.
 */
function KeywordChoice({ candidates, text, retained, onPick }: KeywordChoiceProps) {
  const t = useTranslate();
  const keyword = text.trim();
  const has_candidates = candidates.length > 0;
  // Only typed text is reported as unsaved, since a candidate can be picked again with one click.
  // The comparison is on trimmed text: adding a space after the retained keyword is no change, but
  // emptying the field is one.
  useUnsavedInput(!has_candidates && keyword !== (retained ?? ''));
  return (
    <div data-slot="seo-intention-keywords" className="flex flex-col gap-2">
      <p className={SEO_NOTE_CLASSES}>
        {t(has_candidates ? 'seo.intentions_panel.candidates_hint' : 'seo.intentions_panel.candidates_empty')}
      </p>
      {has_candidates ? (
        <div className="flex flex-wrap gap-2">
          {candidates.map((candidate) => (
            <Button
              key={candidate}
              size="sm"
              variant={candidate === keyword ? 'primary' : 'tertiary'}
              aria-pressed={candidate === keyword}
              onClick={() => onPick(candidate)}
            >
              {candidate}
            </Button>
          ))}
        </div>
      ) : (
        <Input
          className="max-w-[24rem]"
          aria-label={t('seo.intentions_panel.keyword_field')}
          placeholder={t('seo.intentions_panel.keyword_placeholder')}
          value={text}
          onChange={(event) => onPick(event.target.value)}
        />
      )}
      {keyword && (
        <p className={`flex flex-wrap gap-x-3 ${SEO_NOTE_CLASSES}`}>
          <span className="text-text-primary wrap-anywhere">
            {t('seo.intentions_panel.keyword_selected', { keyword })}
          </span>
          {keyword !== retained && <span>{t('seo.intentions_panel.keyword_unsaved')}</span>}
        </p>
      )}
    </div>
  );
}

type ResolutionProps = { answer: SeoIntentionResolveResponse | undefined; storedVolume: unknown };

/**
 * Builds the lines from the latest answer and the volume already stored, so one render can show
 * several: an estimate that succeeds beside a stored volume gives the credits line and then the
 * volume line.
 */
function Resolution({ answer, storedVolume }: ResolutionProps) {
  const t = useTranslate();
  // Before the first answer all of these are undefined except the cost, and only the stored volume
  // can produce a line.
  const { mode, ok, reason, estimated_cost = 1, volumetrie } = answer ?? {};
  const lines: string[] = [];
  if (mode === 'preflight' && ok)
    lines.push(t('seo.intentions_panel.credits_available', { cost: String(estimated_cost) }));
  // This reason has its own line in both modes, and is kept out of the two failure cases below so
  // that it is not reported twice.
  const has_no_provider = reason === NO_KEYWORD_PROVIDER;
  if (has_no_provider) lines.push(t('seo.intentions_panel.no_keyword_provider'));
  if (mode === 'preflight' && !ok && !has_no_provider) {
    lines.push(
      t('seo.intentions_panel.resolution_unavailable', { reason: reason ?? t('seo.maps_space.unknown_reason') }),
    );
  }
  // Unlike a failed estimate, which falls back to an unknown reason, a failed resolution without a
  // reason adds no line.
  if (mode === 'execute' && !ok && reason && !has_no_provider) {
    const has_no_key = reason === 'no_provider_credential';
    const advice = t(has_no_key ? 'seo.intentions_panel.no_provider_key' : 'seo.intentions_panel.resume_possible');
    lines.push(`${t('seo.intentions_panel.degraded_resolution', { reason })} ${advice}`);
  }
  // The volume of the answer wins over the stored one: with 1200 stored and 90 in the answer, 90
  // is shown. The stored volume also stays visible beside a failed answer. A successful resolution
  // with neither still gets a line, through the fallback text of format_search_volume.
  if ((mode === 'execute' && ok) || storedVolume) {
    lines.push(`${t('seo.intentions_panel.volume')} ${format_search_volume(volumetrie ?? storedVolume, t)}`);
  }
  return lines.map((line) => (
    <p key={line} role="status" className={SEO_NOTE_CLASSES}>
      {line}
    </p>
  ));
}
