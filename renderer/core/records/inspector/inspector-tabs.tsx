import { createContext, type ReactNode } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import {
  INSPECTOR_PANEL_KEYS,
  type InspectorPanelKey,
  type InspectorPanels,
  type InspectorTabKey,
} from '#renderer/shell/state/inspector-panels.ts';
import { ContextMenu } from '#renderer/ui/context-menu.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';

/** What the conversation tab shows; the application provides it around the frame. */
export const InspectorConversationContext = createContext<ReactNode>(null);

type TabLook = { icon: GlyphComponent; label: TextKey };

export const INSPECTOR_TABS: Record<InspectorPanelKey | 'conversation', TabLook> = {
  conversation: { icon: Icon.Sparkles, label: 'core.inspector.ai' },
  preview: { icon: Icon.Eye, label: 'core.inspector.preview' },
  plan: { icon: Icon.ListTree, label: 'core.inspector.outline' },
  meta: { icon: Icon.List, label: 'core.inspector.metadata' },
  graph: { icon: Icon.Network, label: 'core.inspector.graph' },
  actions: { icon: Icon.Play, label: 'core.inspector.actions' },
};
const STATISTICS_TAB: TabLook = { icon: Icon.Gallery, label: 'core.inspector.statistics' };

/** The two tabs that may be shown side by side, left one first. */
export type InspectorSplitKeys = readonly [InspectorTabKey, InspectorTabKey];

export type PanelTab = { key: InspectorTabKey; icon: GlyphComponent; label: string; content: ReactNode };

/** The tabs of the panels that have content, in display order. */
export function panel_tabs(panels: InspectorPanels | null, t: Translate): PanelTab[] {
  if (!panels) return [];
  const extras = (panels.extras ?? [])
    .filter((extra, index, all) => all.findIndex(({ value }) => value === extra.value) === index)
    .map(({ value, icon, label, content }): PanelTab => ({ key: `extra:${value}`, icon, label, content }));

  return INSPECTOR_PANEL_KEYS.flatMap((key) => {
    const { icon, label } = key === 'meta' && panels.mode === 'view' ? STATISTICS_TAB : INSPECTOR_TABS[key];
    const tab: PanelTab = { key, icon, label: t(label), content: panels[key] };
    return key === 'meta' ? [tab, ...extras] : [tab];
  }).filter(({ content }) => content !== undefined && content !== null);
}

/** The two tabs of a split, when they differ and both exist. */
export function split_pair(
  tabs: readonly PanelTab[],
  split: InspectorSplitKeys | undefined,
): [PanelTab, PanelTab] | undefined {
  const [first, second] = (split ?? []).map((key) => tabs.find((tab) => tab.key === key));
  return first && second && first !== second ? [first, second] : undefined;
}

type InspectorTabMenuProps = { label: string; onSelect: () => void; children: ReactNode };

/** The one-item context menu of a tab. */
export function InspectorTabMenu({ label, onSelect, children }: InspectorTabMenuProps) {
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger>
        {/* The menu and the tab both write `data-state`, so each gets its own element. */}
        <span className="flex">{children}</span>
      </ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={onSelect}>{label}</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>
  );
}
