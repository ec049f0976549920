/*
 * Draws the panel in which one tag is merged into another. `TagMergePanel` calls `useTagMerge`
 * once and hands the result to its parts, so they share one form, one preview read and one
 * mutation. A pair comes from a collision row, from the two search fields or from an incoming
 * request, and its preview then appears. The merge button stores that preview in
 * `form.confirming`, which opens the dialog; the dialog's writer adapter runs the mutation. Both
 * outcomes close the dialog and are reported in the panel.
 */
import { type Ref, useId, useImperativeHandle, useRef } from 'react';
import type { MergePreview } from '#contract/classification/tag-merges.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { ProjectionProcessDialog } from '#renderer/core/records/sheet/projection-controls.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { Button } from '#renderer/ui/button.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { OutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { RetainChoice } from './tag-controls.tsx';
import { offers_equivalence, type TagMergeRequest } from './tag-merge-form.ts';
import { TagCollisions, TagMergeJournal } from './tag-merge-tables.tsx';
import {
  preview_labels,
  preview_sentences,
  TAG_MERGE_BLOCKER_KEYS,
  TAG_MERGE_REASON_MAX,
  tag_merge_equivalence_note,
  tag_merge_error_detail,
  tag_merge_error_message,
} from './tag-merge-texts.ts';
import { TagSearchField } from './tag-search-field.tsx';
import { type TagMerge, useTagMerge } from './use-tag-merge.ts';

/**
 * Serves both to look up the owning module and as the projection id of the dialog, so the two
 * props stay in step.
 */
const PROJECTION_ID = 'manual_tag_merge';

/**
 * A handle rather than a prop, because scrolling and focusing are one-off actions that a caller
 * may want to repeat without any change of state.
 */
export type TagMergePanelHandle = {
  /** Scrolls the panel into view and focuses its title. */
  amener: () => void;
};

type TagMergePanelProps = {
  /** The persisted code of the tags; it only scopes the cache keys. */
  code: string;
  /**
   * A request whose `jeton` equals the dismissed one leaves the source alone. Asking again for the
   * same label after a manual choice therefore needs a new `jeton`.
   */
  demande?: TagMergeRequest | null;
  ref?: Ref<TagMergePanelHandle>;
};

/** Lets an administrator merge one tag into another, after a preview and a typed confirmation. */
export function TagMergePanel({ code, demande, ref }: TagMergePanelProps) {
  const t = useTranslate();
  const merge = useTagMerge(code, demande);
  const { form, write, done } = merge;
  const title_id = useId();
  const section = useRef<HTMLElement>(null);
  const title = useRef<HTMLHeadingElement>(null);
  // There is no dependency list, so the handle is rebuilt on each render. It reads the refs when
  // called, which lets a handle obtained earlier still reach the mounted elements.
  useImperativeHandle(ref, () => ({
    amener() {
      // Scrolls first, then focuses with `preventScroll`. Without that option the browser could
      // scroll again to show the title and undo the alignment of the section.
      section.current?.scrollIntoView({ block: 'start' });
      title.current?.focus({ preventScroll: true });
    },
  }));

  // The title has `tabIndex={-1}` so that `amener` can focus it without adding it to the tab
  // order. The alerts, the toast and the dialog sit outside `PreviewBlock`, so they don't vanish
  // with it when the pair is no longer complete.
  return (
    <section
      ref={section}
      data-slot="tag-merge-panel"
      aria-labelledby={title_id}
      className="flex scroll-mt-4 flex-col gap-3"
    >
      <h4 ref={title} id={title_id} tabIndex={-1} className="self-start text-body font-semibold text-text-primary">
        {t('settings.tags_merge.title')}
      </h4>
      <TagCollisions code={code} onPrepare={merge.choose} />
      <SideChoice code={code} merge={merge} />
      {merge.request_message && (
        <InlineAlert tone="error" slot="tag-merge-request">
          {merge.request_message}
        </InlineAlert>
      )}
      {merge.has_pair && <PreviewBlock merge={merge} />}
      {form.preview_changed && (
        <InlineAlert tone="error" slot="tag-merge-preview-changed">
          {t('settings.tags_merge.preview_changed')}
        </InlineAlert>
      )}
      <OutcomeToast {...done} />
      {write.error && (
        <ErrorState message={tag_merge_error_message(write.error, t)} detail={tag_merge_error_detail(write.error)} />
      )}
      <MergeConfirmation merge={merge} />
      <TagMergeJournal code={code} />
    </section>
  );
}

/**
 * Each field replaces its own side and passes the other back unchanged, since `choose` takes the
 * whole pair, source first. The reverse button swaps the arguments: source A and target B become
 * `choose(B, A)`. It also works with one side filled: source A alone becomes the target.
 */
function SideChoice({ code, merge: { form, choose } }: { code: string; merge: TagMerge }) {
  const t = useTranslate();
  const { source, target } = form;
  return (
    <div className="flex flex-wrap items-end gap-3">
      <TagSearchField
        code={code}
        slot="source"
        label={t('settings.tags_merge.tag_to_absorb')}
        valeur={source}
        exclure={target?.id}
        onChange={(tag) => choose(tag, target)}
      />
      <TagSearchField
        code={code}
        slot="cible"
        label={t('settings.tags_merge.surviving_tag')}
        valeur={target}
        exclure={source?.id}
        onChange={(tag) => choose(source, tag)}
      />
      <Button size="field" disabled={!source && !target} onClick={() => choose(target, source)}>
        {t('settings.tags_merge.reverse')}
      </Button>
    </div>
  );
}

/**
 * Shows what the merge would do, then collects the reason and opens the confirmation. The reason
 * field and the button don't depend on the preview's state, so the user can type while it loads or
 * after it has failed; `can_merge` decides whether the button works.
 */
function PreviewBlock({ merge }: { merge: TagMerge }) {
  const t = useTranslate();
  const { form, change, preview } = merge;
  const reason_id = useId();
  const help_id = useId();
  // The click stores the very preview on screen, so the dialog keeps describing what was read even
  // if the query later brings another answer. It also clears the warning left by an earlier
  // changed preview. With no data, `confirming` stays null and no dialog opens.
  return (
    <div
      data-slot="tag-merge-preview"
      className="flex flex-col gap-3 rounded-md border border-border-subtle bg-surface-raised p-3"
    >
      {preview.isPending && <Skeleton className="h-16" />}
      <ReadFailure message="settings.tags_merge.preview_error" read={preview} />
      {preview.isSuccess && (
        <>
          <TagMergePreviewSummary preview={preview.data} />
          {preview.data.bloquants.map((blocker) => (
            <InlineAlert key={blocker} tone="error" slot="tag-merge-blocker">
              {t(TAG_MERGE_BLOCKER_KEYS[blocker])}
            </InlineAlert>
          ))}
          {offers_equivalence(preview.data) ? (
            <RetainChoice checked={form.retain} onChange={(retain) => change({ retain })}>
              {t('settings.tags_merge.retain_equivalence', preview_labels(preview.data))}
            </RetainChoice>
          ) : (
            <p className="text-small wrap-anywhere text-text-secondary">
              {tag_merge_equivalence_note(preview.data, t)}
            </p>
          )}
        </>
      )}
      <div className="flex flex-col gap-1">
        <Label.Root htmlFor={reason_id} required>
          {t('settings.tags_merge.reason')}
        </Label.Root>
        <Input
          id={reason_id}
          required
          maxLength={TAG_MERGE_REASON_MAX}
          aria-describedby={help_id}
          value={form.reason}
          onChange={(event) => change({ reason: event.target.value })}
        />
        <p id={help_id} className="text-meta text-text-secondary">
          {t('settings.tags_merge.reason_help', { count: TAG_MERGE_REASON_MAX })}
        </p>
      </div>
      <Button
        variant="destructive"
        className="self-start"
        disabled={!merge.can_merge}
        onClick={() => change({ confirming: preview.data ?? null, preview_changed: false })}
      >
        {t('settings.tags_merge.merging')}
      </Button>
    </div>
  );
}

/**
 * The sentence doubles as the React key, so two sentences of one preview must not have the same
 * text.
 */
function TagMergePreviewSummary({ preview }: { preview: MergePreview }) {
  const t = useTranslate();
  return (
    <ul className="flex list-disc flex-col gap-1 ps-4 text-body wrap-anywhere text-text-primary">
      {preview_sentences(preview, t).map((sentence) => (
        <li key={sentence}>{sentence}</li>
      ))}
    </ul>
  );
}

/**
 * Stays mounted while nothing is being confirmed; `confirming` alone decides whether the dialog is
 * open and which pair it names.
 */
function MergeConfirmation({ merge: { form, change, write } }: { merge: TagMerge }) {
  const t = useTranslate();
  const { confirming } = form;
  const labels = confirming ? preview_labels(confirming) : { source: '', target: '' };
  // Clears the confirmation but leaves the pair, the reason and the equivalence choice as they
  // are, so a failed merge can be tried again without typing them anew.
  const close = () => change({ confirming: null });
  // Turns the dialog's untyped `p_` inputs into a merge order. Anything but a strict `true` counts
  // as not keeping the equivalence. `mutateAsync` returns a promise, so the caller can wait for
  // the outcome.
  const adapters: WriterAdapters = {
    'etiquettes.fusionner': (inputs) =>
      write.mutateAsync({
        source_id: String(inputs['p_source']),
        cible_id: String(inputs['p_cible']),
        motif: String(inputs['p_motif']),
        empreinte: String(inputs['p_empreinte']),
        retenir_equivalence: inputs['p_retenir_equivalence'] === true,
      }),
  };
  // `empreinte` comes from the confirmed preview, which ties the order to what the administrator
  // has read. The user's equivalence choice is sent when the checkbox was offered, and `true`
  // otherwise: after unticking it for one pair, a pair with outcome `alias_existant` still sends
  // `true`, not the leftover choice.
  return (
    <ProjectionProcessDialog
      module_id={projection_owner(PROJECTION_ID)}
      projection_id={PROJECTION_ID}
      field_key="source_id"
      value={confirming?.source.id}
      context={{
        cible_id: confirming?.cible.id,
        motif: form.reason.trim(),
        empreinte: confirming?.empreinte,
        retenir_equivalence: confirming && offers_equivalence(confirming) ? form.retain : true,
      }}
      writer_adapters={adapters}
      open={confirming !== null}
      on_open_change={close}
      title={t('settings.tags_merge.confirm_title')}
      description={t('settings.tags_merge.confirm_description', labels)}
      details={t('settings.tags_merge.confirm_details', labels)}
      confirm_label={t('settings.tags_merge.confirm_merge')}
      confirm_phrase={t('settings.tags_merge.confirm_phrase')}
      pending={write.isPending}
      // The mutation reports both outcomes in the panel.
      on_success={close}
      on_error={close}
    />
  );
}
