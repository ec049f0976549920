import { type Dispatch, type SetStateAction, useEffect, useMemo, useState } from 'react';
import { same_value } from '#contract/kit/request-marks.ts';
import type { ViewConfig } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import { begun_id, read_view_state, type ViewStateIdentity, write_view_state } from '../saved/view-state.ts';
import type { ViewWidgetProps } from './widget-props.ts';

type BlockProps = Pick<ViewWidgetProps, 'config' | 'adapterConfig' | 'viewId' | 'resourceKind' | 'rowsFollowConfig'>;

type BlockState = {
  config: ViewConfig;
  view_id: string | undefined;
  /** Nothing was changed since the block was drawn. */
  is_untouched: boolean;
  identity: ViewStateIdentity | null;
  set_config: Dispatch<SetStateAction<ViewConfig>>;
};

const row_criteria = ({ filterTree, globalFilter }: ViewConfig) => ({ filterTree, globalFilter });
/** Apart from the working state of the table's own screen. */
const look_kind = (resource_kind: string) => `${resource_kind}~block`;

/** How the user left a block, unless its view was saved otherwise since. Which rows it shows is for the view to say. */
export function read_block_look(
  { config, viewId, resourceKind, rowsFollowConfig }: BlockProps,
  identity: ViewStateIdentity | null,
): ViewConfig | null {
  if (!rowsFollowConfig || !resourceKind || !viewId) return null;
  const defined = parse_view_config(config);
  const read = (id: string) => read_view_state(look_kind(resourceKind), id, identity);
  return same_value(read(begun_id(viewId)), defined) ? { ...defined, ...read(viewId), ...row_criteria(defined) } : null;
}

/** Keeps a block's look, and follows its view when somebody saves that with another filter or search. */
export function useBlockView(props: BlockProps, state: BlockState): void {
  const { config: given, adapterConfig, viewId, resourceKind, rowsFollowConfig = false } = props;
  const { config, view_id, is_untouched, identity, set_config } = state;
  const defined = useMemo(() => (rowsFollowConfig ? parse_view_config(given) : null), [rowsFollowConfig, given]);

  const rows = useMemo(() => defined && row_criteria(adapterConfig?.(defined) ?? defined), [defined, adapterConfig]);
  const [followed, set_followed] = useState(rows);
  if (!same_value(followed, rows)) {
    set_followed(rows);
    // What the user has changed there stays.
    set_config((held) => (same_value(row_criteria(held), followed) ? { ...held, ...rows } : held));
  }

  const is_own_view = view_id === viewId;
  useEffect(() => {
    if (!defined || is_untouched || !is_own_view || !resourceKind || !viewId) return;
    write_view_state(look_kind(resourceKind), viewId, config, identity);
    write_view_state(look_kind(resourceKind), begun_id(viewId), defined, identity);
  }, [defined, is_untouched, is_own_view, resourceKind, viewId, config, identity]);
}
