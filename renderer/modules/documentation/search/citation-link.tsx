import { EntityContextMenu } from '#renderer/core/records/inspector/entity-context-menu.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { Passage } from './chunk-viewer.tsx';
import { passage_ref, useOpenChunk } from './open-chunk.tsx';

type CitationLinkProps = {
  passage: Passage;
  excerpt?: string | null;
  /** The name of a passage that has no heading. */
  unnamed?: string;
};

/** Names a passage by its headings, and opens it. */
export function CitationLink({ passage, excerpt, unnamed }: CitationLinkProps) {
  const t = useTranslate();
  const { open_in_place, open_in_new_tab } = useOpenChunk(passage, undefined, excerpt);
  const { actionsFor, errorToast } = useObjectActions();
  const label = passage.heading_path.join(' › ') || unnamed || t('search.citation_link.document');
  const reference = passage_ref(passage, passage.title ?? label);
  const actions = actionsFor(
    reference,
    { openChunk: open_in_new_tab },
    { open: t('search.citation_link.open_new_tab') },
  );
  return (
    <>
      <EntityContextMenu entityRef={reference} actions={actions}>
        <button
          type="button"
          data-slot="citation-link"
          title={passage.title ? `${passage.title}\n${label}` : label}
          className="inline-flex min-h-5 min-w-0 max-w-full cursor-pointer items-center gap-1 rounded-sm text-accent text-meta hover:underline"
          onClick={open_in_place}
        >
          <Icon.FileText className="size-3.5 shrink-0" />
          <span className="truncate">{label}</span>
        </button>
      </EntityContextMenu>
      {errorToast}
    </>
  );
}
