import {
  type ComponentType,
  createContext,
  Fragment,
  memo,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import {
  type InspectorPanels,
  useLocalInspector,
  useSetInspectorPanels,
} from '#renderer/shell/state/inspector-panels.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { useWidgetContext } from '#renderer/ui/widget.tsx';
import type { RowPanelProps, ViewWidgetProps } from './widget-props.ts';

/** Where no inspector is within reach, gives each widget that has a row panel a place to show it. */
export const RowPanelHostContext = createContext<ComponentType<{ children: ReactNode }> | null>(null);

type RowPanelHandoverProps = RowPanelProps &
  Pick<ViewWidgetProps, 'activeRowId' | 'onActiveRowChange'> & { viewName: string };

/**
 * Hands the active row's panels to the nearest inspector. It draws nothing: as a component of its own, it is the only
 * one that redraws when the inspector's panels change.
 */
export const RowPanelHandover = memo(function RowPanelHandover(props: RowPanelHandoverProps) {
  const { rowPanel, rowPanelExtras, rowPanelPreview, rowPanelGraph, onActiveRowChange } = props;
  const row_id = props.activeRowId ?? null;
  const subjectTitle = props.rowPanelTitle ?? props.viewName;
  const is_local = useLocalInspector();
  const has_host = useWidgetContext() === 'fullscreen' || is_local;
  const set_panels = useSetInspectorPanels();
  const shell = useContext(ShellActionsContext);

  const [focus, set_focus] = useState({ row_id, nonce: 0 });
  if (focus.row_id !== row_id) set_focus({ row_id, nonce: focus.nonce + 1 });

  const latest_change = useRef(onActiveRowChange);
  useLayoutEffect(() => {
    latest_change.current = onActiveRowChange;
  });

  const panels = useMemo((): InspectorPanels | null => {
    if (!has_host || !rowPanel || !row_id) return null;
    // The content of another row mounts afresh.
    const keyed = (content: ReactNode) => (content ? <Fragment key={row_id}>{content}</Fragment> : undefined);
    return {
      mode: 'selection',
      subjectTitle,
      meta: keyed(rowPanel),
      extras: rowPanelExtras?.map((extra) => ({ ...extra, content: keyed(extra.content) })),
      preview: keyed(rowPanelPreview),
      graph: keyed(rowPanelGraph),
      focusTab: 'meta',
      focusNonce: focus.nonce,
      onClose: () => latest_change.current?.(null),
    };
  }, [has_host, row_id, subjectTitle, rowPanel, rowPanelExtras, rowPanelPreview, rowPanelGraph, focus.nonce]);

  useEffect(() => {
    if (!panels) return;
    set_panels(panels);
    return () => set_panels(null);
  }, [panels, set_panels]);

  // Once for each row, so that an inspector that the user has closed stays closed while the row's data changes.
  const revealed_row = panels && !is_local ? row_id : null;
  useEffect(() => {
    if (revealed_row) shell?.setInspectorVisible(true);
  }, [revealed_row, shell]);

  return null;
});
