/*
 * Turns the panels published by a screen into icon tabs with one visible content, next to an
 * optional conversation tab. Each render rebuilds the tabs from the panels, folds a pair into one
 * merged tab if the split is on, and then derives the active tab from the user's choice, the
 * screen's focus request and the state of the conversation. The stored choice may name a tab that
 * doesn't exist at the moment; it is skipped, not erased. A context also lets panels open a
 * process run in the settings.
 */
import { type ReactNode, useContext, useMemo, useState } from 'react';
import { ProcessRunSelectContext } from '#renderer/core/records/sheet/process-run-select.ts';
import type { ProcessRunSelection } from '#renderer/core/records/slots/record-panel-entry.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import { type InspectorPanels, useInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { useOpenProcessRunsSettings } from '#renderer/shell/state/open-settings.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tabs } from '#renderer/ui/tabs.tsx';
import { InspectorPane } from './inspector-pane.tsx';
import { InspectorSplit } from './inspector-split.tsx';
import {
  INSPECTOR_TABS,
  InspectorConversationContext,
  type InspectorSplitKeys,
  InspectorTabMenu,
  type PanelTab,
  panel_tabs,
  split_pair,
} from './inspector-tabs.tsx';

type InspectorProps = {
  /** Whether the AI conversation has a tab. */
  conversation?: boolean;
  /**
   * Left key first. It has an effect while both panels have content, and its first key is the one
   * selected after separating.
   */
  split?: InspectorSplitKeys;
};

const CONVERSATION = 'conversation';
/**
 * Shares the key space of the panel tabs. Keys of extras start with `extra:`, so an extra whose
 * value is "split" doesn't clash with it.
 */
const MERGED = 'split';

/** Shows the panels that the focused screen has handed to the nearest inspector host, as icon tabs. */
export function Inspector({ conversation = true, split }: InspectorProps) {
  const t = useTranslate();
  const panels = useInspectorPanels();
  const [selected, select] = useSelectedTab(panels);
  // Set when focus enters the conversation and cleared when a tab is chosen, so it can outlast a
  // change of panels.
  const [is_conversing, set_conversing] = useState(false);
  const [is_split_on, set_split_on] = useState(true);
  const process_run_select = useProcessRunSelect(panels?.subjectTitle);
  useAnnounceOnChange(
    panels?.subjectTitle ? t('core.inspector.subject', { title: panels.subjectTitle }) : t('core.inspector.label'),
  );

  const tabs = panel_tabs(panels, t);
  // Holds the very objects of `tabs`, which is why `includes(tab)` below can compare by identity.
  // It must come from the same render's array.
  const pair = split_pair(tabs, split);
  // `pair` says that the two tabs could be merged, `merged` that they are. The difference decides
  // whether a tab offers to be shown side by side.
  const merged = is_split_on ? pair : undefined;
  // Maps a panel's own key to the merged tab while it is part of one, so a choice or focus request
  // for either half lands on the pair.
  const shown_key = (key: string | undefined) => (merged?.some((tab) => tab.key === key) ? MERGED : key);
  const panel_keys = new Set(tabs.map((tab) => shown_key(tab.key)));
  // Undefined is never a tab, so candidates that are not set fall through.
  const exists = (key: string | undefined) => panel_keys.has(key) || (conversation && key === CONVERSATION);
  // Opening a cited source, which asks for no tab, must not hide the answer; a clicked record asks for its own.
  const otherwise = is_conversing ? CONVERSATION : tabs[0]?.key;
  // The first candidate that exists wins. With "graph" chosen but absent, no focus request, and
  // preview and metadata merged, the list becomes graph, undefined, split, split, and the merged
  // tab is active. With no panel at all the value is the conversation's, even if that tab is
  // turned off.
  const active = [selected, panels?.focusTab, otherwise, tabs[0]?.key].map(shown_key).find(exists) ?? CONVERSATION;

  function choose(key: string) {
    select(key);
    set_conversing(false);
  }

  /** Somebody who writes there has left the tab that was chosen before: it doesn't come back over the question. */
  function converse() {
    // If the conversation itself was chosen, that choice is kept. Otherwise, such as when it
    // showed for lack of panels, the hidden choice is dropped.
    if (selected !== CONVERSATION) select(undefined);
    set_conversing(true);
  }

  function merge() {
    // The split must be on for the merged key to exist; both updates land in the same render.
    set_split_on(true);
    select(MERGED);
  }

  function separate() {
    set_split_on(false);
    // The merged tab is about to vanish, so the left half takes over the selection.
    select(split?.[0]);
  }

  function trigger_of(tab: PanelTab): ReactNode {
    if (merged?.includes(tab)) {
      // The merged trigger takes the place of whichever half comes first in display order, which
      // may be the right one of the split. The other half renders nothing.
      const comes_first = tab === tabs.find((candidate) => merged.includes(candidate));
      return comes_first && <MergedTrigger key={MERGED} pair={merged} onSeparate={separate} />;
    }
    const trigger = <IconTrigger key={tab.key} value={tab.key} icon={tab.icon} label={tab.label} />;
    // A tab outside the pair gets no menu. This point is reached for a half of the pair when the
    // split has been turned off.
    if (!pair?.includes(tab)) return trigger;
    return (
      <InspectorTabMenu key={tab.key} label={t('core.inspector.side_by_side')} onSelect={merge}>
        {trigger}
      </InspectorTabMenu>
    );
  }

  return (
    <ProcessRunSelectContext value={process_run_select}>
      <aside data-slot="inspector" aria-label={t('core.inspector.label')} className="h-full min-w-0 bg-surface-sidebar">
        <Tabs.Root value={active} onValueChange={choose} className="flex h-full flex-col">
          <div data-band="frame" className={merge_classes(frame_band_classes({ tone: 'sidebar' }), 'gap-0 px-1')}>
            <Tabs.List
              aria-label={t('core.inspector.object_context')}
              className="flex min-w-0 flex-1 flex-wrap gap-0.5 border-b-0 py-1 ps-1"
            >
              {conversation && (
                <IconTrigger
                  value={CONVERSATION}
                  icon={INSPECTOR_TABS.conversation.icon}
                  label={t(INSPECTOR_TABS.conversation.label)}
                />
              )}
              {tabs.map(trigger_of)}
            </Tabs.List>
            {panels?.onClose && (
              <Button
                variant="icon"
                data-slot="inspector-close"
                aria-label={t('core.inspector.close_panel')}
                title={t('core.inspector.close_panel')}
                onClick={() => panels.onClose?.()}
              >
                <Icon.X />
              </Button>
            )}
          </div>
          {conversation && (
            // It stays mounted while hidden, so that a conversation in progress keeps its state.
            <Tabs.Content value={CONVERSATION} forceMount onFocus={converse} {...CONTENT_PROPS}>
              <Conversation />
            </Tabs.Content>
          )}
          {merged && (
            <Tabs.Content value={MERGED} {...CONTENT_PROPS}>
              <InspectorSplit
                left={merged[0].content}
                right={merged[1].content}
                leftLabel={merged[0].label}
                rightLabel={merged[1].label}
                handleLabel={t('core.inspector.resize_panes')}
              />
            </Tabs.Content>
          )}
          {tabs
            .filter((tab) => !merged?.includes(tab))
            .map(({ key, label, content }) => (
              <Tabs.Content key={key} value={key} {...CONTENT_PROPS}>
                <InspectorPane titre={label}>{content}</InspectorPane>
              </Tabs.Content>
            ))}
        </Tabs.Root>
      </aside>
    </ProcessRunSelectContext>
  );
}

/** The pane's scrolling body is the tab stop, not the panel around it. */
const CONTENT_PROPS = { tabIndex: -1, className: 'min-h-0 flex-1 rounded-none pt-0 outline-none' };

/** The user's choice, which each new focus request overrides once. */
function useSelectedTab(panels: InspectorPanels | null) {
  const [selected, select] = useState<string>();
  const nonce = panels?.focusNonce;
  // Starts at the first nonce, so a request present at mount isn't copied into the choice;
  // `focusTab` is honoured then as a candidate of its own.
  const [seen_nonce, set_seen_nonce] = useState(nonce);
  // Updating state during render makes React start over before it shows the old tab. `Object.is`
  // holds for any value compared with itself, so the second pass ends it.
  if (!Object.is(nonce, seen_nonce)) {
    set_seen_nonce(nonce);
    // A nonce that disappears is recorded but leaves the choice alone. The same number coming back
    // afterwards counts as a new request.
    if (nonce !== undefined && panels?.focusTab) select(panels.focusTab);
  }
  return [selected, select] as const;
}

function useProcessRunSelect(record_label: string | undefined) {
  const open_runs = useOpenProcessRunsSettings();
  return useMemo(() => {
    // Without an opener the context has no `select`, which lets a panel tell that runs can't be
    // opened from here.
    if (!open_runs) return {};
    return {
      // Passes on the two fields that the settings need and adds the subject's title as the label;
      // the rest of the selection is left out.
      select: ({ record, process_run_id }: ProcessRunSelection) => open_runs({ record, process_run_id, record_label }),
    };
  }, [open_runs, record_label]);
}

const TRIGGER_CLASSES = merge_classes('border-b-0 p-0', icon_button_classes({ sm: true, tab: true }), 'rounded-md');
const PAIR_TRIGGER_CLASSES = merge_classes(TRIGGER_CLASSES, 'w-auto gap-1 px-2');

function IconTrigger({ value, icon: Glyph, label }: { value: string } & Pick<PanelTab, 'icon' | 'label'>) {
  return (
    <Tabs.Trigger value={value} aria-label={label} title={label} className={TRIGGER_CLASSES}>
      <Glyph />
    </Tabs.Trigger>
  );
}

/**
 * The label names the halves in split order, left then right, as do the two icons. The tooltip
 * wraps the same label in a hint.
 */
function MergedTrigger({ pair: [first, second], onSeparate }: { pair: [PanelTab, PanelTab]; onSeparate: () => void }) {
  const t = useTranslate();
  const label = t('core.inspector.split_tabs', { first: first.label, second: second.label });
  return (
    <InspectorTabMenu label={t('core.inspector.separate')} onSelect={onSeparate}>
      <Tabs.Trigger
        value={MERGED}
        aria-label={label}
        title={t('core.inspector.split_tabs_hint', { tabs: label })}
        className={PAIR_TRIGGER_CLASSES}
      >
        <first.icon />
        <span aria-hidden="true" className="h-4 w-px bg-border-subtle" />
        <second.icon />
      </Tabs.Trigger>
    </InspectorTabMenu>
  );
}

/**
 * Falls back to an empty state when the application provides no conversation element.
 */
function Conversation() {
  const t = useTranslate();
  const element = useContext(InspectorConversationContext);
  return (
    <InspectorPane titre={t(INSPECTOR_TABS.conversation.label)}>
      {element ?? (
        <EmptyState
          title={t('core.inspector.conversation_title')}
          description={t('core.inspector.conversation_description')}
        />
      )}
    </InspectorPane>
  );
}
