import { createContext, use, useMemo } from 'react';
import { read_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import type { TextStorage } from '#renderer/app/backend/session-storage.ts';
import type { ViewConfig } from '../model/types.ts';
import { is_record } from '../model/unknown-values.ts';
import { parse_view_config } from '../model/view-config.ts';

// The working state of each view, kept in local storage per firm and user. Storage failures never reach the user:
// the view then starts from its definition.

export type ViewStateIdentity = {
  company_id: string;
  user_id: string;
  /** In place of local storage, for a made-up user. */
  storage?: TextStorage;
};
type MaybeIdentity = ViewStateIdentity | null | undefined;

export const VIEW_STATE_KEY_PREFIX = 'zelu.views.state:';
export const VIEW_STATE_KEY_VERSION = 'v2:';
export const VIEW_STATE_KEY_PART_MAX = 200;

const CURRENT_PREFIX = VIEW_STATE_KEY_PREFIX + VIEW_STATE_KEY_VERSION;

const storage_of = ({ storage }: ViewStateIdentity) => storage ?? localStorage;

let last_identity: ViewStateIdentity | undefined;

export function is_view_state_identity(value: unknown): value is ViewStateIdentity {
  return is_record(value) && [value.company_id, value.user_id].every((id) => typeof id === 'string' && id !== '');
}

/** Returns the same object as long as the firm and the user stay the same. */
export function view_state_identity(company_id: string | null | undefined): ViewStateIdentity | null {
  const stored = read_cache_identity();
  if (!company_id || stored?.company_id !== company_id || !stored.user_id) return null;
  if (last_identity?.company_id !== company_id || last_identity.user_id !== stored.user_id) {
    last_identity = { company_id, user_id: stored.user_id };
  }
  return last_identity;
}

/** Replaces the signed-in user for the views below it. */
export const ViewStateIdentityContext = createContext<ViewStateIdentity | null>(null);

export function useViewStateIdentity(): ViewStateIdentity | null {
  const given = use(ViewStateIdentityContext);
  const company_id = useOptionalCompanyId();
  return useMemo(() => given ?? view_state_identity(company_id), [given, company_id]);
}

export function view_state_key(resource_kind: string, view_id: string, identity: ViewStateIdentity): string {
  const parts = [identity.company_id, identity.user_id, resource_kind, view_id];
  return CURRENT_PREFIX + parts.map((part) => part.slice(0, VIEW_STATE_KEY_PART_MAX)).join(':');
}

export function read_view_state(resource_kind: string, view_id: string, identity: MaybeIdentity): ViewConfig | null {
  if (!is_view_state_identity(identity)) return null;
  try {
    const stored: unknown = JSON.parse(
      storage_of(identity).getItem(view_state_key(resource_kind, view_id, identity)) || 'null',
    );
    return typeof stored === 'object' && stored !== null ? parse_view_config(stored) : null;
  } catch {
    return null;
  }
}

/** Also removes the states that other versions of the application left behind. */
export function write_view_state(
  resource_kind: string,
  view_id: string,
  config: ViewConfig,
  identity: MaybeIdentity,
): void {
  if (!is_view_state_identity(identity)) return;
  try {
    for (const key of Object.keys(localStorage)) {
      if (key.startsWith(VIEW_STATE_KEY_PREFIX) && !key.startsWith(CURRENT_PREFIX)) localStorage.removeItem(key);
    }
    storage_of(identity).setItem(view_state_key(resource_kind, view_id, identity), JSON.stringify(config));
  } catch {
    // Storage is full or blocked: the state lasts until the view is closed.
  }
}

export function remove_view_state(resource_kind: string, view_id: string, identity: MaybeIdentity): void {
  if (!is_view_state_identity(identity)) return;
  try {
    for (const id of [view_id, begun_id(view_id)]) {
      storage_of(identity).removeItem(view_state_key(resource_kind, id, identity));
    }
  } catch {
    // A blocked storage gives nothing back either.
  }
}

/** The view's definition from which its working state began is kept beside it. */
export const begun_id = (view_id: string) => `${view_id}~begun`;
