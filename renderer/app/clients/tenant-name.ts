import { useQuery } from '@tanstack/react-query';
import { backend_client } from '#renderer/app/backend/client.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';

/** The firm's name; null when it has none. */
export async function read_tenant_name(): Promise<string | null> {
  const { data, error } = await backend_client.from('companies').select('name').limit(1);
  if (error) throw error;
  const name: unknown = data[0]?.name;
  return typeof name === 'string' ? name.trim() || null : null;
}

/** The firm's name for the invitation page, which does without it when the read fails. */
export async function read_invite_firm_name(): Promise<string | null> {
  const { data, error } = await backend_client.from('companies').select('name').limit(1).retry(false);
  const name: unknown = data?.[0]?.name;
  return error || typeof name !== 'string' ? null : name;
}

export function useTenantName(): string | null {
  const { data } = useQuery({
    queryKey: useQueryKeys().tenantName,
    queryFn: read_tenant_name,
    staleTime: QUERY_FRESHNESS.referentiel,
  });
  return data ?? null;
}
