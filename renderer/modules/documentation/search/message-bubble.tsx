import { memo, type ReactNode } from 'react';
import type { ConverseSource } from '#contract/documents/conversation.ts';
import { MarkdownView } from '#renderer/core/files/markdown-view.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import type { ConversationMessage } from './conversation-state.ts';
import { SurfaceSlot } from './surface-slot.tsx';

const source_item_key = ({ marker, document_id, index_chunk }: ConverseSource) =>
  [marker, document_id, index_chunk].join('-');

export const MessageBubble = memo(function MessageBubble({ message }: { message: ConversationMessage }) {
  const t = useTranslate();
  const { role, content, sources = [], interrupted, meta } = message;
  if (role === 'user') {
    return (
      <p
        data-slot="conversation-question"
        className="wrap-anywhere ms-auto w-fit max-w-[85%] whitespace-pre-wrap rounded-lg bg-accent-subtle px-3 py-2"
      >
        {content}
      </p>
    );
  }
  return (
    <AnswerFrame text={content}>
      {interrupted && <Warning slot="conversation-interrupted">{t('conversation.message_bubble.interrupted')}</Warning>}
      {meta?.stale_sources && (
        <Warning slot="conversation-stale">{t('conversation.message_bubble.stale_source')}</Warning>
      )}
      {sources.length > 0 && (
        <div>
          <h3 className={band_text_classes('colonne')}>{t('conversation.message_bubble.sources')}</h3>
          <ListView
            virtualized={false}
            items={sources}
            getItemKey={source_item_key}
            renderItem={(source) => <SurfaceSlot surface="conversation_source" item={source} />}
          />
        </div>
      )}
    </AnswerFrame>
  );
});

/** An answer, finished or not, with what follows its text. */
export function AnswerFrame({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div data-slot="conversation-answer" className="flex gap-2">
      <Icon.Sparkles className="mt-0.5 size-4 shrink-0 text-accent" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        {text !== '' && <MarkdownView className="text-body">{text}</MarkdownView>}
        {children}
      </div>
    </div>
  );
}

function Warning({ slot, children }: { slot: string; children: string }) {
  return (
    <InlineAlert tone="warning" density="inline" slot={slot} className="text-(--badge-text-warning) text-meta">
      {children}
    </InlineAlert>
  );
}
