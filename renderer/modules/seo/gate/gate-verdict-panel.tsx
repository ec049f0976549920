/*
 * Checks a typed target against a chosen site and explains the verdict. `GateVerdictPanel` holds
 * the form and the mutation, whose answer is the only source of what `VerdictBlock` shows. That
 * block picks its texts by verdict and stage, then lists the pages and the evidence behind them.
 * When `nearest_page` finds a page, a warning about that page takes the place of the usual
 * explanation.
 */
import { type SubmitEvent, useState } from 'react';
import {
  type GateEvidence,
  type GatePage,
  nearest_page,
  type SeoGateStage,
  type SeoGateVerdict,
  type SeoVerdict,
} from '#contract/seo/gate-and-intentions.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { ChoiceSelect, site_choices } from '../data/choice-select.tsx';
import { SEO_VERDICT_TONES } from '../data/intention-labels.ts';
import { useCheckSeoGate } from '../data/intentions-data.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import {
  SEO_BOX_CLASSES,
  SEO_NOTE_CLASSES,
  SEO_SUBTITLE_CLASSES,
  SEO_TOOLBAR_CLASSES,
  SeoPanel,
} from '../data/seo-panel.tsx';
import type { SeoSite } from '../data/site-rows.ts';
import { GatePagesTable } from './gate-pages-table.tsx';

/**
 * Typed as a full record, so a verdict added to the contract fails type checking until it has both
 * texts here.
 */
const GATE_VERDICT_PRESENTATION: Record<SeoVerdict, { label: TextKey; explanation: TextKey }> = {
  creer: { label: 'seo.gate_verdict_panel.create', explanation: 'seo.gate_verdict_panel.create_explanation' },
  enrichir: { label: 'seo.gate_verdict_panel.enrich', explanation: 'seo.gate_verdict_panel.enrich_explanation' },
  conflit: { label: 'seo.gate_verdict_panel.conflict', explanation: 'seo.gate_verdict_panel.conflict_explanation' },
};

const GATE_STAGE_LABEL_KEYS: Record<SeoGateStage, TextKey> = {
  ontologie: 'seo.gate_verdict_panel.stage_ontology',
  serp_similaire: 'seo.gate_verdict_panel.stage_serp_similar',
  embeddings: 'seo.gate_verdict_panel.stage_embeddings',
};

/** Says whether the pages of a site already cover a target, before anything is written. */
export function GateVerdictPanel({ sites }: { sites: readonly SeoSite[] }) {
  const t = useTranslate();
  const check = useCheckSeoGate();
  const [chosen_id, choose] = useState<string>();
  const [text, set_text] = useState('');
  // Without a choice, or when the chosen site has left the list, the first site is used. The empty
  // case returns only after the hooks above have run, as React requires.
  const site = sites.find(({ id }) => id === chosen_id) ?? sites[0];
  if (!site) return null;

  // The target is sent trimmed, and one made only of spaces counts as empty and cannot be
  // submitted.
  const request = { site_id: site.id, cible: text.trim() };
  const may_submit = request.cible !== '' && !check.isPending;
  function submit(event: SubmitEvent) {
    // Stops the browser from submitting the form itself, which would reload the page and lose the
    // state.
    event.preventDefault();
    if (may_submit) check.mutate(request);
  }

  // Starting a new check clears the mutation's former data and error, so the old verdict gives way
  // to the waiting state. Editing the text or changing the site does not clear it: the verdict
  // stays until the next submission, and it names its own target, which may differ from the text
  // now in the field.
  return (
    <SeoPanel
      slot="seo-gate-panel"
      title={t('seo.gate_verdict_panel.title')}
      description={
        <RichText
          text="seo.gate_verdict_panel.intro"
          bold={{
            create: 'seo.gate_verdict_panel.create_lower',
            enrich: 'seo.gate_verdict_panel.enrich_lower',
            conflict: 'seo.gate_verdict_panel.conflict_lower',
          }}
        />
      }
    >
      <form className={SEO_TOOLBAR_CLASSES} onSubmit={submit}>
        <ChoiceSelect
          label={t('seo.gate_verdict_panel.site_aria')}
          placeholder={t('seo.maps_space.site_placeholder')}
          choices={site_choices(sites)}
          value={site.id}
          onChange={choose}
        />
        <Input
          className="max-w-[32rem] flex-1 basis-[16rem]"
          aria-label={t('seo.gate_verdict_panel.intention_aria')}
          placeholder={t('seo.gate_verdict_panel.intention_placeholder')}
          value={text}
          onChange={(event) => set_text(event.target.value)}
        />
        <Button type="submit" variant="primary" disabled={!may_submit}>
          {t(check.isPending ? 'seo.gate_verdict_panel.analyzing' : 'seo.gate_verdict_panel.render_verdict')}
        </Button>
      </form>
      {check.isPending && (
        <PendingState label={t('seo.gate_verdict_panel.waiting')}>
          <Skeleton className="h-(--row-h)" />
        </PendingState>
      )}
      <SeoErrorAlert slot="seo-gate-verdict-error" error={check.error} />
      {check.data && <VerdictBlock {...check.data} />}
    </SeoPanel>
  );
}

function VerdictBlock(judged: SeoGateVerdict) {
  const { verdict, etage, cible, pages, preuves, signaux, cross_site, latence_ms } = judged;
  const t = useTranslate();
  // When this finds a page, it changes the explanation, the heading and the table below. The
  // evidence still looks its titles up in the full `pages` list.
  const nearest = nearest_page(judged);
  const { label, explanation } = GATE_VERDICT_PRESENTATION[verdict];
  // A `creer` reached at the `embeddings` stage with no candidates means that there was nothing to
  // compare with, so the verdict needs a caution. The test is strict: a `candidates_count` of 0
  // shows the warning, while 3 or a missing count does not.
  const compared_nothing = verdict === 'creer' && etage === 'embeddings' && signaux['candidates_count'] === 0;
  // The evidence and cross-site parts are left out when their lists are empty, whereas the pages
  // table stays and shows its own empty message. Other sites are given as a count, without their
  // names.
  return (
    <div data-slot="seo-gate-verdict" className={SEO_BOX_CLASSES}>
      <div role="status" className={SEO_TOOLBAR_CLASSES}>
        <Badge tone={SEO_VERDICT_TONES[verdict]}>{t(label)}</Badge>
        <span className="text-body font-medium text-text-primary wrap-anywhere">
          {t('seo.gate_verdict_panel.for_target', { target: cible })}
        </span>
        <span className={SEO_NOTE_CLASSES}>
          {t('seo.gate_verdict_panel.decision_stage', { stage: t(GATE_STAGE_LABEL_KEYS[etage]) })}
        </span>
        <span className={SEO_NOTE_CLASSES}>
          {t('seo.gate_verdict_panel.local_cascade', { latency: String(latence_ms) })}
        </span>
      </div>
      {nearest ? <NearestPage {...nearest} /> : <p className="text-small text-text-primary">{t(explanation)}</p>}
      {compared_nothing && (
        <InlineAlert tone="warning" slot="seo-gate-empty-library">
          {t('seo.gate_verdict_panel.empty_library_nuance')}
        </InlineAlert>
      )}
      <h4 className={SEO_SUBTITLE_CLASSES}>
        {t(nearest ? 'seo.gate_verdict_panel.nearest_page' : 'seo.gate_verdict_panel.pages_involved')}
      </h4>
      <GatePagesTable pages={nearest ? [nearest] : pages} />
      {preuves.length > 0 && (
        <div className="flex flex-col gap-1">
          <h4 className={SEO_SUBTITLE_CLASSES}>{t('seo.gate_verdict_panel.evidence')}</h4>
          {preuves.map((proof) => (
            <Proof key={proof.document_id} proof={proof} pages={pages} />
          ))}
        </div>
      )}
      {cross_site.length > 0 && (
        <p className={SEO_NOTE_CLASSES}>{t('seo.gate_verdict_panel.cross_site', { count: cross_site.length })}</p>
      )}
    </div>
  );
}

/** No page competes by its figures, but this one may well answer the target in other words. */
export function NearestPage({ page_title, page_url }: GatePage) {
  // The title is preferred, then the address, and a question mark stands in when both are null, so
  // the sentence is never left with a gap.
  const t = useTranslate();
  return (
    <InlineAlert tone="warning" slot="seo-gate-nearest-page">
      {t('seo.gate_verdict_panel.nearest_explanation', { page: page_title ?? page_url ?? '?' })}
    </InlineAlert>
  );
}

function Proof({ proof: { document_id, chunk_ids, density }, pages }: { proof: GateEvidence; pages: GatePage[] }) {
  const t = useTranslate();
  // `||` is used so that an empty title, like a missing one or a document absent from `pages`,
  // falls back to the document id.
  const page = pages.find((candidate) => candidate.document_id === document_id)?.page_title || document_id;
  // Starts closed, with the passage count and the density in its title, so the raw passage ids
  // show only on request.
  return (
    <Disclosure
      nested
      titleVariant="row"
      defaultOpen={false}
      title={t('seo.gate_verdict_panel.passage_summary', { page, count: chunk_ids.length, density })}
    >
      <ul className="font-mono text-meta text-text-secondary">
        {chunk_ids.map((id) => (
          <li key={id}>{id}</li>
        ))}
      </ul>
    </Disclosure>
  );
}
