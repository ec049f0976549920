import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';
import { WidgetPlacementContext } from './widget.tsx';

/** The resource kind of the table that a workspace tab shows alone; null everywhere else. */
export const FullscreenResourceKindContext = createContext<string | null>(null);

/** The element of that tab which receives the table; null until it is attached. */
export const FullscreenStageContext = createContext<HTMLElement | null>(null);

export function useFullscreenResourceKind(): string | null {
  return useContext(FullscreenResourceKindContext);
}

export function useFullscreenStage(): HTMLElement | null {
  return useContext(FullscreenStageContext);
}

type SettingsDatasetProps = { resourceKind: string; children?: ReactNode };

/**
 * Wraps a table of a settings page. A workspace tab that shows one table renders the whole page hidden: the table stays
 * in that tree, with its queries and handlers, and its output is portalled into the tab.
 */
export function SettingsDataset({ resourceKind, children }: SettingsDatasetProps): ReactNode {
  const fullscreen_kind = useFullscreenResourceKind();
  const stage = useFullscreenStage();

  if (fullscreen_kind === null) return children;
  if (fullscreen_kind !== resourceKind || stage === null) return null;
  return createPortal(<WidgetPlacementContext value="fullscreen">{children}</WidgetPlacementContext>, stage);
}
