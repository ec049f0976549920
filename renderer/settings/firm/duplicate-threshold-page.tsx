import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_lock, role_query } from '#renderer/app/clients/auth-identity.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import { ValueConflict, type Values } from '#renderer/app/errors/value-conflict.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { MetaFieldList } from '#renderer/core/records/sheet/field-list.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import {
  lire_seuil_quasi_doublon,
  set_seuil_quasi_doublon,
  seuil_en_pourcent,
  valider_pourcent_seuil,
} from './duplicate-threshold.ts';

const NOTE_CLASSES = 'max-w-(--reading-width) text-small text-text-secondary';

/** The firm's near-duplicate threshold, as a whole percentage. */
export function DuplicatasSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const role = useQuery(role_query(keys));
  const threshold = useQuery({
    queryKey: keys.seuilQuasiDoublon,
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: async () => value_or_throw(await lire_seuil_quasi_doublon()),
  });
  const save = useMutation({
    mutationFn: ({ seuil, seen }: { seuil: number; seen: unknown }) => {
      const edit = {
        seen: { p_seuil: typeof seen === 'number' ? seen / 100 : undefined },
        changes: { p_seuil: seuil },
        shown: ({ p_seuil }: Values) => seuil_en_pourcent(Number(p_seuil)),
      };
      return replace_values('duplicate threshold', edit, async (_values, marks) =>
        value_or_throw(await set_seuil_quasi_doublon(seuil, marks)),
      );
    },
    onSuccess: (stored) => client.setQueryData(keys.seuilQuasiDoublon, stored),
    onSettled: () => void client.invalidateQueries({ queryKey: keys.seuilQuasiDoublon }),
  });
  const [refusal, set_refusal] = useState<string | null>(null);

  function commit(_key: string, value: unknown, seen?: unknown) {
    save.reset();
    const checked = valider_pourcent_seuil(value);
    set_refusal(checked.ok ? null : checked.motif);
    const is_new = checked.ok && checked.seuil !== threshold.data;
    return is_new ? save.mutateAsync({ seuil: checked.seuil, seen }) : undefined;
  }

  // Not locked during a save: that would close the editor and lose a value that is refused.
  const lock = role_lock(role);
  const field: FieldDescriptor = {
    key: 'seuil_pourcent',
    label: t('settings.duplicates_settings.alert_threshold'),
    type: 'number',
    numberUnit: '%',
    editable: lock === null,
    lockedReason: lock ? t(lock) : undefined,
  };
  return (
    <section data-slot="duplicatas-settings" className="flex flex-col gap-3">
      {threshold.isPending && (
        <PendingState slot="duplicatas-chargement" label={t('settings.duplicates_settings.loading')}>
          <Skeleton className="h-6 w-1/3" />
        </PendingState>
      )}
      <ReadFailure read={threshold} message="settings.duplicates_settings.load_error" />
      {threshold.isSuccess && (
        <>
          <div className="max-w-[24rem]">
            <MetaFieldList
              descriptors={[field]}
              row={{ seuil_pourcent: seuil_en_pourcent(threshold.data) }}
              onCommit={commit}
            />
          </div>
          {save.isPending && <p className={NOTE_CLASSES}>{t('settings.duplicates_settings.saving')}</p>}
          <p data-slot="duplicatas-aide" className={NOTE_CLASSES}>
            {t('settings.duplicates_settings.help')}
          </p>
          <p data-slot="duplicatas-reperes" className={NOTE_CLASSES}>
            {t('settings.duplicates_settings.reference_points')}
          </p>
          {refusal && (
            <InlineAlert tone="error" slot="duplicatas-refus-saisie">
              {refusal}
            </InlineAlert>
          )}
          {save.error && !(save.error instanceof ValueConflict) && (
            <InlineAlert tone="error" slot="duplicatas-erreur">
              {save.error.message}
            </InlineAlert>
          )}
        </>
      )}
      <ReadFailure read={role} message="settings.duplicates_settings.role_error" />
    </section>
  );
}
