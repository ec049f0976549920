import type { DehydratedState, Query, QueryClient } from '@tanstack/react-query';
import { QUERY_CACHE_MAX_AGE } from './freshness.ts';

/** "web" stores only non-confidential data, unencrypted; "encrypted" needs the desktop's secure storage. */
export type PersistMode = 'web' | 'encrypted';

/** Queries are persisted by family, which is the second element of their key. */
export const PERSIST_ALLOWLIST_WEB = ['role', 'taxonomie', 'structure-regex-captures'];

/** What is read again after two minutes anyway. Anything else that comes back from the disk is read again at once. */
const SHORT_LIVED = [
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

export const PERSIST_ALLOWLIST_ENCRYPTED = [
  ...PERSIST_ALLOWLIST_WEB,
  'search-facets',
  'auth-identity',
  'dossiers',
  ...SHORT_LIVED,
];

/** Never persisted, even if added to a list above by mistake. */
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

/**
 * Reads of a persisted family that are keyed by the rows on screen, so that each page, sort and search adds one. They
 * are neither stored nor kept for long, or they would pile up from one day to the next.
 */
const PASSING_READS = [['documents', 'classement-provenance']];
/** The query library's own default. */
const PASSING_READ_GC_TIME = 5 * 60_000;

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
    ALLOWLISTS[mode].includes(family) &&
    !PASSING_READS.some((prefix) => prefix.every((part, index) => part === queryKey[index + 1]))
  );
}

/** The part of a dehydrated cache that a mode may store, whichever mode it was collected in. */
export function persisted_part(state: DehydratedState, mode: PersistMode): DehydratedState {
  return { ...state, queries: state.queries.filter((query) => may_persist(query, mode)) };
}

/** A stored read is shown at once. Colleagues may have changed it since: then what shows it reads it again. */
export function as_restored(state: DehydratedState): DehydratedState {
  const is_short_lived = ({ queryKey }: { queryKey: readonly unknown[] }) => SHORT_LIVED.includes(String(queryKey[1]));
  const queries = state.queries.map((query) =>
    is_short_lived(query) ? query : { ...query, state: { ...query.state, isInvalidated: true } },
  );
  return { ...state, queries };
}

/** Keeps persisted families in memory for as long as they are stored, since the stored copy is written from memory. */
export function keep_persisted_families(query_client: QueryClient, company_id: string | null, mode: PersistMode): void {
  for (const family of ALLOWLISTS[mode]) {
    query_client.setQueryDefaults([company_id, family], { gcTime: QUERY_CACHE_MAX_AGE });
  }
  // Last, because later defaults override earlier ones.
  for (const prefix of PASSING_READS) {
    query_client.setQueryDefaults([company_id, ...prefix], { gcTime: PASSING_READ_GC_TIME });
  }
}
