import type { DehydratedState, Query, QueryClient } from '@tanstack/react-query';
import { QUERY_CACHE_MAX_AGE } from './freshness.ts';

/** Plain text holds nothing confidential; the encrypted copy needs the desktop's secure storage. */
export type PersistMode = 'web' | 'encrypted';

/** Queries are persisted by family, which is the second element of their key. */
export const PERSIST_ALLOWLIST_WEB = ['role', 'taxonomie', 'structure-regex-captures'];

export const PERSIST_ALLOWLIST_ENCRYPTED = [
  ...PERSIST_ALLOWLIST_WEB,
  'search-facets',
  'auth-identity',
  'dossiers',
  'documents',
  'conversations',
  'ui_views',
  'ui_view_pins',
  'ui_dashboard',
  'consultations_recentes',
  'seo-sites',
  'seo-articles',
  'ai-usage-log',
];

/** Never stored, even if one of them came into a list above. */
export const PERSIST_DENYLIST = [
  'provider-credentials',
  'document-status',
  'process-states',
  'document-structure',
  'document-structure-hn',
  'operations',
  'team',
  'annuaire-cabinet',
  'mcp',
  'utilisateur-courant-id',
  'pipeline-plan',
];

const ALLOWLISTS: Record<PersistMode, readonly string[]> = {
  web: PERSIST_ALLOWLIST_WEB,
  encrypted: PERSIST_ALLOWLIST_ENCRYPTED,
};

export function may_persist({ queryKey, state }: Pick<Query, 'queryKey' | 'state'>, mode: PersistMode): boolean {
  const family = queryKey[1];
  return (
    state.status === 'success' &&
    typeof family === 'string' &&
    !PERSIST_DENYLIST.includes(family) &&
    ALLOWLISTS[mode].includes(family)
  );
}

/** The part of a dehydrated cache that a mode may store, whichever mode it was collected in. */
export function persisted_part(state: DehydratedState, mode: PersistMode): DehydratedState {
  return { ...state, queries: state.queries.filter((query) => may_persist(query, mode)) };
}

/** Keeps persisted families in memory for as long as they are stored, since the stored copy is written from memory. */
export function keep_persisted_families(query_client: QueryClient, company_id: string | null, mode: PersistMode): void {
  for (const family of ALLOWLISTS[mode]) {
    query_client.setQueryDefaults([company_id, family], { gcTime: QUERY_CACHE_MAX_AGE });
  }
}
