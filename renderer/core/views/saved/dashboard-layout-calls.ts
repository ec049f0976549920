import { type RequestMarks, same_value, value_mark } from '#contract/kit/request-marks.ts';
import { CapabilityError, error_text } from '#renderer/app/errors/capability-error.ts';
import { stored_values_for, ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { is_record } from '../model/unknown-values.ts';
import { type DashboardLayout, parse_dashboard_layout, stored_block_count } from './dashboard-layout.ts';
import type { DashboardLayoutStore } from './legacy-dashboard-layout.ts';
import { create_saved_view, delete_saved_view, saved_views_read, update_saved_view } from './saved-view-calls.ts';

/** A layout is stored as the user's one personal view of the dashboard's resource kind, under this name. */
export const DASHBOARD_LAYOUT_VIEW_NAME = 'Disposition du tableau de bord';

const UNIQUE_VIOLATION = '23505';

export type StoredDashboard = {
  /** The saved view that holds the layout. */
  id: string | null;
  /** Null when the stored layout is unusable. */
  layout: DashboardLayout | null;
  /** Why the machine's legacy layout was not taken over. */
  repriseError: string | null;
  /** The layout as it was read, of which `layout` may have kept a part only. */
  config?: unknown;
};

/** Null when there is nothing on the server and nothing to take over. */
export async function read_dashboard_layout(
  resource_kind: string,
  legacy?: DashboardLayoutStore,
): Promise<StoredDashboard | null> {
  const [row] = await saved_views_read({ projection: 'personal', resource_kind });
  if (!row) return legacy ? recover_local_layout(resource_kind, legacy) : null;

  const layout = parse_dashboard_layout(row.config);
  const is_usable = layout !== null && (layout.blocks.length > 0 || stored_block_count(row.config) === 0);
  const { id, config } = row;
  if (!is_usable) return { id, layout: null, repriseError: null, config };

  const local = legacy?.lire();
  if (local && local.layout.blocks.length < local.blocsSource) {
    return { id, layout, repriseError: translate('core.saved_views.local_layout_unreadable'), config };
  }
  if (local && legacy?.purger()) legacy.onConflit?.();
  return { id, layout, repriseError: null, config };
}

/** Moves the machine's legacy layout to the server, unless that would lose blocks. */
async function recover_local_layout(
  resource_kind: string,
  legacy: DashboardLayoutStore,
): Promise<StoredDashboard | null> {
  const local = legacy.lire();
  if (!local) return null;
  const { layout, blocsSource: total } = local;
  const skipped = total - layout.blocks.length;
  if (skipped > 0) {
    return { id: null, layout, repriseError: translate('core.saved_views.recovery_refused', { total, skipped }) };
  }

  try {
    await create_layout_view(resource_kind, layout);
  } catch (error) {
    return { id: null, layout, repriseError: recovery_failure_text(error) };
  }
  legacy.purger();
  // Without the id, the next save meets a conflict and looks it up then.
  const id = await find_layout_view(resource_kind, true).catch(() => null);
  return { id, layout, repriseError: null };
}

/** Throws a `ValueConflict` if the stored layout is another one than `seen`: another window of the user has changed it. */
export async function save_dashboard_layout(
  resource_kind: string,
  view_id: string | null | undefined,
  layout: DashboardLayout,
  seen?: unknown,
): Promise<void> {
  try {
    await write_layout(resource_kind, view_id, layout, seen);
  } catch (error) {
    if (error instanceof ValueConflict) throw error;
    // Only the answer may have been lost.
    const [row] = await saved_views_read({ projection: 'personal', resource_kind }).catch(() => []);
    if (!row || !same_value(row.config, layout)) throw error;
  }
}

async function write_layout(
  resource_kind: string,
  view_id: string | null | undefined,
  layout: DashboardLayout,
  seen: unknown,
): Promise<void> {
  if (view_id && (await still_exists(replace_layout(view_id, layout, seen)))) return;
  try {
    await create_layout_view(resource_kind, layout);
  } catch (error) {
    if (!is_conflict(error)) throw error;
    // Another window created the view in the meantime.
    const id = await find_layout_view(resource_kind, true);
    if (!id) throw new Error(translate('core.saved_views.other_layout_unreadable', { code: UNIQUE_VIOLATION }));
    await replace_layout(id, layout, seen);
  }
}

export async function delete_dashboard_layout(
  resource_kind: string,
  view_id: string | null | undefined,
): Promise<void> {
  const removal =
    view_id &&
    delete_saved_view(view_id).catch(async (error: unknown) => {
      // Only the answer may have been lost.
      if (await find_layout_view(resource_kind, false).catch(() => true)) throw error;
    });
  if (removal && (await still_exists(removal))) return;
  const id = await find_layout_view(resource_kind, false);
  if (id) await delete_saved_view(id);
}

async function replace_layout(view_id: string, layout: DashboardLayout, seen: unknown): Promise<void> {
  const marks: RequestMarks = { replaced_value: await value_mark(seen) };
  try {
    await update_saved_view(view_id, layout, marks);
  } catch (error) {
    const stored = stored_values_for(marks);
    throw stored ? new ValueConflict(stored, stored, 'core.saved_views.layout_changed') : error;
  }
}

/** Awaits a write to the layout's view. False when another window has deleted that view by a reset. */
async function still_exists(write: Promise<void>): Promise<boolean> {
  try {
    await write;
    return true;
  } catch (error) {
    if (error instanceof CapabilityError && error.capability_error.code === 'not_found') return false;
    throw error;
  }
}

function create_layout_view(resource_kind: string, config: DashboardLayout): Promise<void> {
  return create_saved_view({ scope: 'perso', name: DASHBOARD_LAYOUT_VIEW_NAME, resource_kind, config });
}

async function find_layout_view(resource_kind: string, ordered: boolean): Promise<string | null> {
  const [row] = await saved_views_read({ projection: 'id', resource_kind, ordered });
  return row?.id ?? null;
}

function is_conflict(error: unknown): boolean {
  if (error instanceof CapabilityError) return error.capability_error.code === 'content_conflict';
  return is_record(error) && error.code === UNIQUE_VIOLATION;
}

function recovery_failure_text(error: unknown): string {
  if (is_conflict(error)) return translate('core.saved_views.server_layout_exists');
  return error_text(error) || translate('core.saved_views.unknown_error');
}
