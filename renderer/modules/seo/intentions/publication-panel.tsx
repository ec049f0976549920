/*
 * Lets a user simulate the WordPress publication of an intention's article and then send it as a
 * draft. An intention that is not yet at "qa" or "deploye" gets an explanation in place of the
 * controls. The simulation's result opens a card with the payload and the warnings; from there a
 * confirmation leads to the sending, which carries the hash of the simulated content. The stored
 * publication is read separately and feeds the badge and the table. Two mutations, a confirmation
 * flag and a guard against double clicks are the shared state.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react';
import type {
  BriefPage,
  EditedPost,
  SeoPublication,
  SeoPublicationResult,
  WpPayload,
} from '#contract/seo/briefs-and-publication.ts';
import type { SeoIntention } from '#contract/seo/gate-and-intentions.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Card } from '#renderer/ui/card.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import {
  usePreviewSeoPublication,
  usePublishSeoPublication,
  useSeoBriefs,
  useSeoPublication,
} from '../data/intentions-data.ts';
import { PUBLICATION_STATE_LABELS, PUBLICATION_STATE_TONES, publication_state } from '../data/publication-state.ts';
import { SeoErrorAlert } from '../data/seo-error-message.tsx';
import { SEO_BOX_CLASSES, SEO_NOTE_CLASSES, SEO_TOOLBAR_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { type Term, TermList } from './term-list.tsx';

/**
 * Computed once when the module loads, so the table gets the same descriptors at each render.
 */
const PUBLICATION_COLUMNS = projection_column_descriptors('seo', 'publications');

/** The outcome of a simulation or a sending is the last thing on the page, often below what is in view. */
function scroll_into_view(element: HTMLElement | null): void {
  // Used as a React ref callback, which receives the element when it mounts and null when it
  // unmounts, hence the optional call. Because the function is declared outside the components its
  // identity never changes, so a mere rerender does not scroll again. "nearest" leaves the page
  // still when the element is already in view.
  element?.scrollIntoView({ block: 'nearest' });
}

export function PublishPanel({ intention: { id, statut } }: { intention: SeoIntention }) {
  const t = useTranslate();
  // The work is in a component of its own so that its hooks, and the reads they start, do not run
  // for an intention that is not ready.
  if (statut === 'qa' || statut === 'deploye') return <Publication intentionId={id} />;
  return (
    <SeoPanel
      slot="seo-publish-panel"
      className={SEO_BOX_CLASSES}
      headingLevel="h4"
      title={t('seo.publish_panel.title')}
      description={t('seo.publish_panel.not_ready')}
    />
  );
}

/** A real sending is only offered after a simulation, and behind a confirmation. It always sends a draft. */
function Publication({ intentionId: intention_id }: { intentionId: string }) {
  const t = useTranslate();
  const read = useSeoPublication(intention_id);
  const preview = usePreviewSeoPublication();
  const publish = usePublishSeoPublication();
  // Taken from the first brief. While the briefs load, or when there is none, the list is empty
  // and no warning is shown.
  const existing_pages = useSeoBriefs(intention_id).data?.[0]?.pages_en_cause ?? [];
  // The simulation stays on screen after its sending, which has replaced what it warned of.
  const sent = publish.submittedAt > preview.submittedAt ? publish.data : undefined;
  // Once the draft is sent, the warning about edits in WordPress no longer applies and disappears
  // with this value.
  const edited_post = sent ? undefined : preview.data?.edited_post;
  const [is_confirming, set_confirming] = useState(false);
  // A ref and not a state, because its new value is visible at once. A second click within the
  // same render would still read the old value of a state.
  const is_sending = useRef(false);
  // A query can keep its earlier data when a new read fails. Dropping it here avoids presenting an
  // old publication state as the current one.
  const stored = read.isError ? undefined : read.data;
  // One row at most. Its status is replaced with a translated label for display, for example
  // "draft" with dry_run false becomes the draft label, while `stored` keeps the raw value that
  // the badge and the error note compare.
  const rows = useMemo(() => {
    if (!stored) return [];
    return [{ ...stored, wp_status: t(PUBLICATION_STATE_LABELS[publication_state(stored.wp_status, stored.dry_run)]) }];
  }, [stored, t]);

  // Closes an open confirmation, since it referred to the previous result, and clears the message
  // of a failed sending. A successful one needs no reset: the comparison of times above already
  // sets it aside.
  function simulate() {
    set_confirming(false);
    if (publish.isError) publish.reset();
    preview.mutate(intention_id);
  }

  // Takes the result that is on screen, so that the hash sent back is that of the content the user
  // has seen.
  function send({ content_hash: simulated_hash }: SeoPublicationResult) {
    // The second half of a double click comes before the button is disabled, and its refusal would hide the outcome.
    if (is_sending.current) return;
    is_sending.current = true;
    // `replaced_text` carries the mark of the edited post shown in the warning, and is undefined
    // when the simulation reported no such edit.
    publish.mutate(
      { intention_id, dry_run: false, status: 'draft', simulated_hash, replaced_text: edited_post?.mark },
      {
        // Only success closes the confirmation. After a failure it stays, so the user can try
        // again or cancel.
        onSuccess: () => set_confirming(false),
        // Runs after success and failure alike. Without it a failed sending would leave the guard
        // set, and later clicks on the confirmation would be ignored.
        onSettled() {
          is_sending.current = false;
        },
      },
    );
  }

  // The card exists as long as there is simulation data. A new simulation clears that data when it
  // starts, so the card unmounts, then mounts with the next result and scrolls into view again.
  return (
    <SeoPanel
      slot="seo-publish-panel"
      className={SEO_BOX_CLASSES}
      headingLevel="h4"
      title={t('seo.publish_panel.title')}
      action={stored && <PublicationStateBadge {...stored} />}
      description={<RichText text="seo.publish_panel.intro" bold={{ no_publish: 'seo.publish_panel.no_publish' }} />}
    >
      <SeoTable
        slot="seo-publication-table"
        read={read}
        descriptors={PUBLICATION_COLUMNS}
        data={rows}
        getRowId={row_id}
        emptyTitle={t('seo.publish_panel.never_published')}
        emptyDescription={t('seo.publish_panel.empty_description')}
      />
      {stored?.wp_status === 'error' && <p className={SEO_NOTE_CLASSES}>{t('seo.publish_panel.unconfirmed')}</p>}
      <Button size="sm" className="self-start" disabled={preview.isPending} onClick={simulate}>
        {t(preview.isPending ? 'seo.publish_panel.simulating' : 'seo.publish_panel.simulate')}
      </Button>
      {preview.error && (
        <div ref={scroll_into_view}>
          <SeoErrorAlert slot="seo-publish-preview-error" error={preview.error} />
        </div>
      )}
      {preview.data && (
        <SimulationCard payload={preview.data.payload} sent={sent}>
          {existing_pages.length > 0 && <ExistingPages pages={existing_pages} />}
          {edited_post && <PostEdit {...edited_post} />}
          {is_confirming ? (
            <Confirmation
              sending={publish.isPending}
              replaces={edited_post !== undefined}
              onConfirm={() => send(preview.data)}
              onCancel={() => set_confirming(false)}
            />
          ) : (
            <Button size="sm" variant="primary" className="self-start" onClick={() => set_confirming(true)}>
              {t('seo.publish_panel.publish_real')}
            </Button>
          )}
        </SimulationCard>
      )}
      {publish.error && (
        <div ref={scroll_into_view}>
          <SeoErrorAlert slot="seo-publish-submit-error" error={publish.error} />
        </div>
      )}
      {publish.data?.dry_run === false && (
        <Toast.Root defaultOpen type="background" tone="success">
          <Toast.Title>{t(outcome_key(publish.data.wp_status, existing_pages.length > 0))}</Toast.Title>
        </Toast.Root>
      )}
    </SeoPanel>
  );
}

/**
 * Chooses the message after a real sending: "draft" with pages that already cover the subject
 * gives draft_sent_apart, "draft" without them draft_sent, and another status such as "publish"
 * gives success.
 */
function outcome_key(wp_status: string, has_existing_pages: boolean): TextKey {
  if (wp_status !== 'draft') return 'seo.publish_panel.success';
  return has_existing_pages ? 'seo.publish_panel.draft_sent_apart' : 'seo.publish_panel.draft_sent';
}

/**
 * Needs the raw status. A translated label, as in the table rows, would be unknown to
 * publication_state and show up as a draft.
 */
export function PublicationStateBadge({ wp_status, dry_run }: Pick<SeoPublication, 'wp_status' | 'dry_run'>) {
  const t = useTranslate();
  const state = publication_state(wp_status, dry_run);
  return <Badge tone={PUBLICATION_STATE_TONES[state]}>{t(PUBLICATION_STATE_LABELS[state])}</Badge>;
}

type SimulationCardProps = {
  payload: WpPayload | undefined;
  /**
   * Undefined as long as the card stands for a simulation; the badge is then fixed to the
   * simulated state and the explanatory note is shown.
   */
  sent: SeoPublicationResult | undefined;
  children: ReactNode;
};

function SimulationCard({ payload, sent, children }: SimulationCardProps) {
  const t = useTranslate();
  return (
    <Card ref={scroll_into_view} data-slot="seo-publish-preview" className="gap-3">
      <div role="status" className={SEO_TOOLBAR_CLASSES}>
        <PublicationStateBadge {...(sent ?? { wp_status: 'simulated', dry_run: true })} />
        {!sent && <span className={SEO_NOTE_CLASSES}>{t('seo.publish_panel.preview_description')}</span>}
      </div>
      {payload && <PayloadTerms {...payload} />}
      {children}
    </Card>
  );
}

/** A sending never changes the pages that cover the subject already, so it may make one too many. */
function ExistingPages({ pages }: { pages: readonly BriefPage[] }) {
  const t = useTranslate();
  // Title first, then address, then a question mark: a page with a null title is named by its
  // address, so the number of names always equals the count in the sentence.
  const names = pages.map(({ page_title, page_url }) =>
    t('seo.intentions_panel.quoted_target', { target: page_title ?? page_url ?? '?' }),
  );
  return (
    <InlineAlert tone="warning" slot="seo-publish-existing-pages">
      {t('seo.publish_panel.existing_pages', { count: names.length, pages: names.join(', ') })}
    </InlineAlert>
  );
}

/** Somebody's work in WordPress, which is shown before it is replaced. */
function PostEdit({ replaced_passages, more_passages }: EditedPost) {
  // Without passages to list, the alert is reduced to its first sentence. Each passage is its own
  // list key, so the passages have to differ from one another.
  const t = useTranslate();
  return (
    <InlineAlert tone="warning" slot="seo-publish-edited-post">
      <p>{t('seo.publish_panel.edited_post')}</p>
      {replaced_passages.length > 0 && (
        <>
          <p>{t('seo.publish_panel.replaced_passages')}</p>
          <ul className="list-disc ps-5">
            {replaced_passages.map((passage) => (
              <li key={passage} className="wrap-anywhere">
                {passage}
              </li>
            ))}
          </ul>
          {more_passages > 0 && <p>{t('seo.publish_panel.more_passages', { count: more_passages })}</p>}
        </>
      )}
    </InlineAlert>
  );
}

function PayloadTerms({ title, slug, status, meta }: WpPayload) {
  const t = useTranslate();
  const slug_code = <code className="font-mono">{slug}</code>;
  const terms: Term[] = [
    [t('seo.publish_panel.wp_title'), title],
    [t('seo.publish_panel.slug'), slug_code],
    [t('seo.publish_panel.wp_status'), status],
  ];
  // The names of the meta fields are listed, not their values: fields a and b give "a · b". With
  // no fields the term is left out.
  const fields = Object.keys(meta);
  if (fields.length > 0) terms.push([t('seo.publish_panel.rank_math'), fields.join(' · ')]);
  return <TermList terms={terms} />;
}

type ConfirmationProps = {
  /**
   * Disables both buttons while the request runs, so it can neither be repeated nor seem to be
   * cancelled halfway.
   */
  sending: boolean;
  /** What somebody has changed in WordPress is lost. */
  replaces: boolean;
  onConfirm: () => void;
  onCancel: () => void;
};

function Confirmation({ sending, replaces, onConfirm, onCancel }: ConfirmationProps) {
  const t = useTranslate();
  return (
    <fieldset aria-label={t('seo.publish_panel.confirm_aria')} className="flex min-w-0 flex-col gap-3">
      <div className={SEO_TOOLBAR_CLASSES}>
        <Badge tone="warning">{t('seo.publish_panel.warning')}</Badge>
        <span className="text-small text-text-primary">
          {t(replaces ? 'seo.publish_panel.confirm_replacement' : 'seo.publish_panel.confirm_description')}
        </span>
      </div>
      <div className={SEO_TOOLBAR_CLASSES}>
        <Button size="sm" variant="primary" disabled={sending} onClick={onConfirm}>
          {t(sending ? 'seo.publish_panel.publishing' : 'seo.publish_panel.confirm_real')}
        </Button>
        {/* The button that had the focus is gone. It moves here, so that a second Enter sends nothing. */}
        <Button autoFocus size="sm" variant="tertiary" disabled={sending} onClick={onCancel}>
          {t('seo.publish_panel.cancel')}
        </Button>
      </div>
    </fieldset>
  );
}
