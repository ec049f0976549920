import { useQuery } from '@tanstack/react-query';
import { z } from 'zod';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_activity } from '#renderer/app/clients/documents-read.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';

export const RECENT_CONSULTATIONS_LIMIT = 50;

/** A row of the consultation journal. `cible` is the destination's tab id or key. */
export const RecentConsultation = z.object({
  cible: z.string().min(1).max(512),
  module: z.string().min(1),
  titre: z.string().min(1).max(200),
  icone: z
    .string()
    .max(64)
    .regex(/^[a-z0-9-]+$/)
    .nullable()
    .catch(null),
  derniere_ouverture: z.string().min(1),
});
export type RecentConsultation = z.infer<typeof RecentConsultation>;

export async function read_recent_consultations(): Promise<RecentConsultation[]> {
  return valid_consultations(await read_activity('consultations', RECENT_CONSULTATIONS_LIMIT));
}

/** Rows of an older shape are skipped with a warning, so that one of them does not hide the others. */
export function valid_consultations(rows: readonly unknown[]): RecentConsultation[] {
  const valid = rows.flatMap((row) => RecentConsultation.safeParse(row).data ?? []);
  if (valid.length < rows.length) {
    console.warn(
      `[récents] ${rows.length - valid.length} ligne(s) de consultation ignorée(s) : forme non conforme au gabarit de relecture.`,
    );
  }
  return valid;
}

/** A hidden tab neither reads nor redraws; it catches up when it is shown again. */
export function useRecentConsultations() {
  return useQuery({
    queryKey: useQueryKeys().consultationsRecentes,
    queryFn: read_recent_consultations,
    staleTime: QUERY_FRESHNESS.liste,
    enabled: useCompanyId() !== null,
    subscribed: useRecordPanelActive(),
  });
}
