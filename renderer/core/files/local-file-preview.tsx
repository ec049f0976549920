/*
 * Previews a local file under two tabs, an excerpt and the full source. The kind of the file
 * decides what each tab holds, and only text is read here: a hook reads a first slice at once and
 * keeps the blocks in one state object that both tabs share. The excerpt uses the start of those
 * blocks, while the source tab asks for further slices as its end comes near the visible area. A
 * PDF is handed to the original file viewer instead.
 */
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { render_in_frame_band, useFrameBandTarget } from '#renderer/shell/state/frame-band-target.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Tabs } from '#renderer/ui/tabs.tsx';
import { create_slice_reader, excerpt_of, is_markdown_file, preview_kind } from './local-file-slices.ts';
import { scroll_area_of } from './long-texts.ts';
import { markdown_title_matches } from './markdown-titles.ts';
import { MarkdownView } from './markdown-view.tsx';
import { OriginalFileViewer } from './original-file-viewer.tsx';

export type LocalFilePreviewProps = { file?: File | null; title: string; className?: string };

const TAB_CLASSES = 'flex min-h-0 flex-1 flex-col pt-0 -outline-offset-2';

/** Shows a file of this machine before it is sent. It never calls the back end. */
export function LocalFilePreview({ file, title, className }: LocalFilePreviewProps) {
  const t = useTranslate();
  const band = useFrameBandTarget();
  const kind = preview_kind(file);
  // Stays undefined until the user picks a tab, so the default follows the kind: source for a PDF,
  // excerpt for text. A choice outlives a change of file while the component stays mounted.
  const [chosen_tab, choose_tab] = useState<string>();
  const read = useTextSlices(kind === 'text' ? file : undefined);
  const classes = merge_classes('flex min-h-0 flex-1 flex-col', className);
  const heading = <PreviewTitle title={title} className="px-4 py-3" />;

  // This return must stay below the hooks, because React needs the same hooks to run on each
  // render.
  if (!file || kind === 'unavailable') {
    return (
      <section data-slot="local-preview" data-kind="unavailable" className={classes}>
        {heading}
        <EmptyState
          data-slot="local-preview-unavailable"
          title={t('core.local_file_preview.unavailable_title')}
          description={t('core.local_file_preview.unavailable_description')}
        />
      </section>
    );
  }

  const trigger_classes = band === undefined ? 'py-1 text-small' : 'h-(--row-h) px-2 py-0 text-small';
  const tab_list = (
    <Tabs.List aria-label={t('core.local_file_preview.modes')} className="border-b-0">
      <Tabs.Trigger value="excerpt" className={trigger_classes}>
        {t('core.local_file_preview.excerpt')}
      </Tabs.Trigger>
      <Tabs.Trigger value="source" className={trigger_classes}>
        {t('core.local_file_preview.source')}
      </Tabs.Trigger>
    </Tabs.List>
  );
  const unread = (
    <>
      {heading}
      {read?.echec ? (
        <ErrorState className="mx-4" message={t('core.local_file_preview.read_failed')} />
      ) : (
        <PendingState slot="local-preview-loading" className="px-4" label={t('core.local_file_preview.reading')} />
      )}
    </>
  );
  // An empty file still counts as read, since its first block is an empty string. No block at all
  // means that the first read is pending or has failed, and `unread` tells the two apart.
  const has_text = read !== undefined && read.blocs.length > 0;

  return (
    <Tabs.Root
      data-slot="local-preview"
      data-kind={kind}
      value={chosen_tab ?? (kind === 'pdf' ? 'source' : 'excerpt')}
      onValueChange={choose_tab}
      className={classes}
    >
      {render_in_frame_band(band, tab_list, (list) => (
        <div data-slot="local-preview-actions" className="flex justify-end px-2">
          {list}
        </div>
      ))}
      <Tabs.Content value="excerpt" className={TAB_CLASSES}>
        {kind === 'pdf' && (
          <>
            {heading}
            <EmptyState
              data-slot="local-preview-excerpt-unavailable"
              title={t('core.local_file_preview.excerpt_unavailable_title')}
              description={t('core.local_file_preview.excerpt_unavailable_description')}
            />
          </>
        )}
        {kind === 'text' && (has_text ? <Excerpt read={read} title={title} /> : unread)}
      </Tabs.Content>
      <Tabs.Content value="source" className={TAB_CLASSES}>
        {kind === 'pdf' && (
          <>
            {heading}
            <OriginalFileViewer localFile={file} fileName={file.name} />
          </>
        )}
        {kind === 'text' && (has_text ? <Source read={read} title={title} /> : unread)}
      </Tabs.Content>
    </Tabs.Root>
  );
}

type TextRead = {
  file: File;
  blocs: readonly string[];
  /**
   * True once the reader has reached the end of the file; the source tab then drops its sentinel
   * and the excerpt its closing ellipsis.
   */
  fini: boolean;
  /** A further slice is being read. */
  attente: boolean;
  echec: boolean;
  load_next_slice: () => void;
};

/**
 * Each new file gets its own reader and its own `read` object inside the effect. Components see
 * copies of that object through the state, and call its `load_next_slice` to go further.
 */
function useTextSlices(file: File | null | undefined): TextRead | undefined {
  const [state, set_state] = useState<TextRead>();

  useEffect(() => {
    if (!file) return;
    const reader = create_slice_reader(file);
    // The latest value lives in this variable rather than in the React state, so that
    // `load_next_slice` sees a change at once, before any render. The function itself stays the
    // same for one file, which keeps it stable as an effect dependency.
    let read: TextRead = { file, blocs: [], fini: false, attente: false, echec: false, load_next_slice };
    let is_current = true;

    function update(change: Partial<TextRead>) {
      read = { ...read, ...change };
      // A read can't be cancelled, so one that ends after the file changed or the component
      // unmounted is dropped here.
      if (is_current) set_state(read);
    }
    function load_next_slice() {
      // One request at a time: without the check on `attente`, two calls during one read would
      // receive the same slice from the reader and append it twice.
      if (reader.fini || read.attente) return;
      update({ attente: true });
      reader.suivante().then(
        ({ text, fini }) => {
          // The first slice is kept even when empty, which turns an empty file into one empty
          // block. A later empty slice adds nothing.
          const blocs = text === '' && read.blocs.length > 0 ? read.blocs : [...read.blocs, text];
          update({ blocs, fini, attente: false });
        },
        () => update({ attente: false, echec: true }),
      );
    }

    load_next_slice();
    return () => {
      is_current = false;
    };
  }, [file]);

  // On the first render after a change of file, the state still belongs to the previous one.
  // Comparing the files keeps the old text from showing under the new title.
  return state?.file === file ? state : undefined;
}

type TextTabProps = { read: TextRead; title: string };

function Excerpt({ read: { file, blocs, fini }, title }: TextTabProps) {
  // Works on the blocks read so far and asks for no more. An unfinished file gives an excerpt that
  // ends with an ellipsis, even when the text is short.
  const excerpt = excerpt_of(blocs, fini);
  const is_markdown = is_markdown_file(file);
  // When the Markdown opens with the same title, ours is hidden from sight but left to screen
  // readers.
  const repeats_title = is_markdown && markdown_title_matches(excerpt, title);
  return (
    <ReadingSheet slot="local-preview-excerpt">
      <PreviewTitle title={title} className={repeats_title ? 'sr-only' : 'mb-3'} />
      {is_markdown ? (
        <MarkdownView>{excerpt}</MarkdownView>
      ) : (
        <p className="wrap-anywhere whitespace-pre-wrap font-serif text-small leading-reading">{excerpt}</p>
      )}
    </ReadingSheet>
  );
}

function Source({ read: { blocs, fini, attente, echec, load_next_slice }, title }: TextTabProps) {
  const t = useTranslate();
  const sentinel = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // No observer runs during a read. After a failure the sentinel is gone too, so nothing asks
    // for another slice.
    if (!sentinel.current || attente || blocs.length === 0) return;
    // A new observer reports the sentinel's position as soon as it starts. Rebuilding it after
    // each slice therefore loads the next one if the sentinel is still in range, where an old
    // observer would stay silent for lack of a change. The bottom margin of 100% starts the read
    // one view height ahead.
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && load_next_slice(),
      { root: scroll_area_of(sentinel.current), rootMargin: '0% 0% 100% 0%' },
    );
    observer.observe(sentinel.current);
    return () => observer.disconnect();
  }, [attente, blocs, load_next_slice]);

  return (
    <ReadingSheet>
      <PreviewTitle title={title} className="mb-3" />
      <div data-slot="local-preview-source">
        {blocs.map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever appended
          <PreviewSourceBlock key={index} text={text} />
        ))}
      </div>
      {!fini && !echec && <div ref={sentinel} data-slot="local-preview-sentinel" aria-hidden="true" className="h-px" />}
      {attente && (
        <PendingState
          density="inline"
          slot="local-preview-loading-more"
          label={t('core.local_file_preview.reading_more')}
        />
      )}
      {echec && (
        <InlineAlert tone="error" slot="local-preview-read-more-failed">
          {t('core.local_file_preview.read_failed')}
        </InlineAlert>
      )}
    </ReadingSheet>
  );
}

/**
 * Blocks already shown keep the same text, so `memo` spares them a render when one is appended.
 * Those off screen are also skipped by the browser's layout, with an estimated height in their
 * place.
 */
const PreviewSourceBlock = memo(function PreviewSourceBlock({ text }: { text: string }) {
  return (
    <pre className="wrap-anywhere whitespace-pre-wrap font-mono text-mono [contain-intrinsic-height:auto_var(--local-preview-block-estimate)] [content-visibility:auto]">
      {text}
    </pre>
  );
});

/**
 * The heading is cut to one line, so the tooltip carries the full title.
 */
function PreviewTitle({ title, className }: { title: string; className: string }) {
  return (
    <h3
      data-slot="local-preview-title"
      title={title}
      className={merge_classes('shrink-0 truncate font-semibold font-serif text-h4', className)}
    >
      {title}
    </h3>
  );
}

/**
 * The outer element is the one that scrolls, and so the one `scroll_area_of` finds from the
 * sentinel. Taking `overflow-y-auto` off it would make the observer measure against another
 * ancestor.
 */
function ReadingSheet({ slot, children }: { slot?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    <div tabIndex={0} className="relative min-h-0 flex-1 overflow-y-auto bg-surface-sunken p-3 -outline-offset-2">
      <div data-slot={slot} className="mx-auto max-w-(--reading-width) rounded-md bg-surface-elevated p-5 shadow-sm">
        {children}
      </div>
    </div>
  );
}
