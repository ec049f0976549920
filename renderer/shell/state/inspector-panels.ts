import { createContext, type ReactNode, useContext } from 'react';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';

/** In display order. */
export const INSPECTOR_PANEL_KEYS = ['preview', 'plan', 'meta', 'graph', 'actions'] as const;
export type InspectorPanelKey = (typeof INSPECTOR_PANEL_KEYS)[number];

/** A standard panel, or "extra:" followed by the value of an extra panel. */
export type InspectorTabKey = InspectorPanelKey | `extra:${string}`;

export type InspectorExtra = { value: string; label: string; icon: GlyphComponent; content: ReactNode };

/** What a screen hands to the nearest inspector. A panel that is undefined or null is not shown. */
export type InspectorPanels = Partial<Record<InspectorPanelKey, ReactNode>> & {
  /** What the panels describe: a selected row, an opened object, or a whole view. */
  mode: 'selection' | 'object' | 'view';
  subjectTitle: string;
  /** Shown right after the metadata panel. */
  extras?: readonly InspectorExtra[];
  focusTab?: InspectorTabKey;
  /** A new value brings `focusTab` forward again. */
  focusNonce?: number;
  /** When given, the inspector offers a close button. */
  onClose?: () => void;
};

export type SetInspectorPanels = (panels: InspectorPanels | null) => void;
export type InspectorHost = { panels: InspectorPanels | null; setPanels: SetInspectorPanels };

export type InspectorTabPanels = {
  setPanelsForTab: (tab_id: string, panels: InspectorPanels | null) => void;
  removeTabPanels: (tab_id: string) => void;
};

/** The nearest host: a workspace tab, a local inspector host, or the frame itself. */
export const InspectorPanelsContext = createContext<InspectorHost | null>(null);
export const InspectorTabPanelsContext = createContext<InspectorTabPanels | null>(null);
export const InspectorPanelsByTabContext = createContext<ReadonlyMap<string, InspectorPanels | null> | null>(null);
export const LocalInspectorContext = createContext(false);

export const ignore_inspector_panels: SetInspectorPanels = () => {};

export function useInspectorPanels(): InspectorPanels | null {
  return useContext(InspectorPanelsContext)?.panels ?? null;
}

/**
 * A screen sets its panels in an effect and sets null in the cleanup. Setting them redraws the caller, so the panels
 * must be memoised.
 */
export function useSetInspectorPanels(): SetInspectorPanels {
  return useContext(InspectorPanelsContext)?.setPanels ?? ignore_inspector_panels;
}

export function useLocalInspector(): boolean {
  return useContext(LocalInspectorContext);
}
