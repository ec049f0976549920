import { WIDGET_ID_SEPARATOR, widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { DashboardBlock } from '#renderer/core/views/saved/dashboard-layout.ts';
import { resolve_module_id } from '#renderer/manifest/module-lookups.ts';

// A block has three ids: the one stored in the layout, which may be a former one; the current, qualified id of its
// widget; and the display id, which is unique in the grid.

export type IdentifiedBlock = {
  stored: DashboardBlock;
  current_id: string;
  display_id: string;
  /** An earlier block shows the same widget. */
  duplicate: boolean;
};

/** The module that the id's prefix names, if any. */
export function prefix_module(id: string): string | undefined {
  const colon = id.indexOf(WIDGET_ID_SEPARATOR);
  return colon === -1 ? undefined : resolve_module_id(id.slice(0, colon));
}

export function qualify_block_id(id: string, owner: string | undefined): string {
  return owner && !prefix_module(id) ? widget_id(owner, id) : id;
}

export function localize_block_id(id: string, owner: string | undefined): string {
  const prefix = owner && widget_id(owner, '');
  return prefix && id.startsWith(prefix) ? id.slice(prefix.length) : id;
}

export function identify_blocks(
  blocks: readonly DashboardBlock[],
  owner: string | undefined,
  current_of: (stored_id: string) => string,
): IdentifiedBlock[] {
  const used = new Set<string>();
  return blocks.map((stored, index) => {
    const current_id = current_of(stored.id);
    const local_id = localize_block_id(current_id, owner);
    const duplicate = used.has(local_id);
    const duplicate_id = used.has(stored.id) ? `duplicate:${index}:${stored.id}` : stored.id;
    const display_id = duplicate ? duplicate_id : local_id;
    used.add(display_id);
    return { stored, current_id, display_id, duplicate };
  });
}
