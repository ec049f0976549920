import { type Dispatch, type SetStateAction, useEffect, useMemo, useState } from 'react';
import { same_value } from '#contract/kit/request-marks.ts';
import type { ViewConfig } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import { view_configs_differ } from '../saved/saved-views.ts';
import { begun_id, read_view_state, type ViewStateIdentity, write_view_state } from '../saved/view-state.ts';
import type { ViewWidgetProps } from './widget-props.ts';

type BlockProps = Pick<ViewWidgetProps, 'config' | 'adapterConfig' | 'viewId' | 'resourceKind' | 'followsConfig'>;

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
  { config, viewId, resourceKind, followsConfig }: BlockProps,
  identity: ViewStateIdentity | null,
): ViewConfig | null {
  if (!followsConfig || !resourceKind || !viewId) return null;
  const defined = parse_view_config(config);
  const read = (id: string) => read_view_state(look_kind(resourceKind), id, identity);
  return same_value(read(begun_id(viewId)), defined) ? { ...defined, ...read(viewId), ...row_criteria(defined) } : null;
}

/** What a block shows once its view is saved otherwise. What the user has set in it stays. */
function follow(held: ViewConfig, before: ViewConfig, after: ViewConfig): ViewConfig {
  const [shown, former] = [held, before].map((config) => new Map<string, unknown>(Object.entries(config)));
  const changes = Object.entries(after).filter(([key, value]) => {
    const was = former?.get(key);
    return !same_value(was, value) && same_value(was, shown?.get(key));
  });
  return changes.length > 0 ? { ...held, ...Object.fromEntries(changes) } : held;
}

/** Keeps a block's look, and follows its view when somebody saves that. */
export function useBlockView(props: BlockProps, state: BlockState): void {
  const { config: given, adapterConfig, viewId, resourceKind, followsConfig = false } = props;
  const { config, view_id, is_untouched, identity, set_config } = state;
  const defined = useMemo(() => (followsConfig ? parse_view_config(given) : null), [followsConfig, given]);

  const is_own_view = view_id === viewId;

  const adapted = useMemo(() => defined && (adapterConfig?.(defined) ?? defined), [defined, adapterConfig]);
  const [followed, set_followed] = useState(adapted);
  if (followed !== adapted) {
    set_followed(adapted);
    if (followed && adapted && is_own_view) set_config((held) => follow(held, followed, adapted));
  }

  // The look belongs to the view that it began with, until the view is saved as the block shows it.
  const [begun, set_begun] = useState(defined);
  if (adapted && begun !== defined && !view_configs_differ(config, adapted)) set_begun(defined);

  useEffect(() => {
    if (!begun || is_untouched || !is_own_view || !resourceKind || !viewId) return;
    write_view_state(look_kind(resourceKind), viewId, config, identity);
    write_view_state(look_kind(resourceKind), begun_id(viewId), begun, identity);
  }, [begun, is_untouched, is_own_view, resourceKind, viewId, config, identity]);
}
