import { useQuery } from '@tanstack/react-query';
import { useEffect, useId, useRef } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { MarkdownView } from '#renderer/core/files/markdown-view.tsx';
import { useMembers } from '#renderer/core/records/sheet/use-members.ts';
import { useLocaleFormat } from '#renderer/core/views/model/locale-formats.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { type CurrentDocument, read_last_writing } from '../data/text-replacement.ts';
import { clear_cited_highlight, highlight_cited_passage } from './cited-passage.ts';

type OtherTextProps = {
  other: CurrentDocument;
  /** The text that both have changed. */
  former: string;
  /** Absent while there is nothing to save. */
  onKeepMine: (() => void) | undefined;
  onGoOn: () => void;
};

/** The text that somebody saved while this person was writing, and the choice between the two. */
export function OtherText({ other, former, onKeepMine, onGoOn }: OtherTextProps) {
  const t = useTranslate();
  const title = useTitle(other.id);
  const title_id = useId();
  const body = useRef<HTMLDivElement>(null);
  const text = other.content_markdown ?? '';

  useEffect(() => {
    // Not within the effect: a long text formats the passage at once.
    const timer = setTimeout(() => {
      if (!body.current) return;
      highlight_cited_passage(body.current, first_new_line(text, former));
      // The person may have been writing far below.
      body.current.scrollIntoView({ block: 'center' });
    });
    return () => {
      clearTimeout(timer);
      clear_cited_highlight();
    };
  }, [text, former]);

  return (
    <section
      aria-labelledby={title_id}
      data-slot="other-text"
      className="flex flex-col gap-2 rounded-md border border-border-strong bg-surface-raised p-3 shadow-sm"
    >
      <h2 id={title_id} className="font-semibold text-small">
        {title}
      </h2>
      <div
        ref={body}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
        tabIndex={0}
        className="relative max-h-[40vh] overflow-y-auto rounded-sm bg-surface-core px-3 py-2"
      >
        <MarkdownView>{text}</MarkdownView>
      </div>
      <p className="text-small text-text-secondary">{t('documentation.document_view.other_text_choice')}</p>
      <div className="flex flex-wrap justify-end gap-2">
        <Button size="sm" onClick={onGoOn}>
          {t('documentation.document_view.go_on_from_other')}
        </Button>
        <Button size="sm" disabled={!onKeepMine} onClick={onKeepMine}>
          {t('documentation.document_view.keep_mine')}
        </Button>
      </div>
    </section>
  );
}

function first_new_line(text: string, former: string): string {
  const known = new Set(former.split('\n'));
  return text.split('\n').find((line) => line.trim() !== '' && !known.has(line)) ?? '';
}

/** Names the author and the time, if the back end and this person's rights tell them. */
function useTitle(document_id: string): string {
  const t = useTranslate();
  const { format_date } = useLocaleFormat();
  const { directory, user_id } = useMembers();
  const { data: writing } = useQuery({
    queryKey: [...useQueryKeys().documentView(document_id), 'last-writing'],
    queryFn: () => read_last_writing(document_id),
    staleTime: 0,
    gcTime: 0,
  });
  if (!writing?.written_at) return t('documentation.document_view.other_text');
  const date = format_date(writing.written_at, { dateStyle: 'long', timeStyle: 'short' });
  if (writing.user_id === user_id) return t('documentation.document_view.other_text_mine', { date });
  const email = directory.data?.members.find((member) => member.user_id === writing.user_id)?.email;
  return email
    ? t('documentation.document_view.other_text_by', { email, date })
    : t('documentation.document_view.other_text_at', { date });
}
