import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import type { GeneratedRow } from '../fields/generated-rows.ts';
import { generated_rows_key, name_variants_key } from './use-generated-table.ts';

/** A value that the server has accepted. */
export type WrittenAttribute = { noeud_id: string; field: FieldDescriptor; value: unknown };

/**
 * Returns what follows every write to a record, accepted or not: its table is read again. An accepted attribute is shown
 * at once, because reading a large table takes seconds.
 */
export function useRefreshAfterWrite(table_id: string): (written?: WrittenAttribute) => void {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const company_id = useCompanyId();
  return useCallback(
    (written) => {
      const rows_key = generated_rows_key(company_id, table_id);
      if (written) {
        client.setQueriesData<GeneratedRow[]>({ queryKey: rows_key }, (rows) =>
          rows?.map((row) => (row.noeud_id === written.noeud_id ? with_attribute(row, written) : row)),
        );
      }
      // The panels under the sheet show the change too.
      const panels = ['historique', 'cycle-de-vie', 'identifiants'].map((read) => [...keys.entites.root, read]);
      for (const queryKey of [keys.cellProvenance.root, rows_key, name_variants_key(company_id), ...panels]) {
        void client.invalidateQueries({ queryKey });
      }
    },
    [client, keys, company_id, table_id],
  );
}

/** For a record that a colleague has deleted: its row leaves the table at once, before the table is read again. */
export function useForgetRecord(table_id: string): (noeud_id: string) => void {
  const client = useQueryClient();
  const company_id = useCompanyId();
  return useCallback(
    (noeud_id) => {
      const queryKey = generated_rows_key(company_id, table_id);
      client.setQueriesData<GeneratedRow[]>({ queryKey }, (rows) => rows?.filter((row) => row.noeud_id !== noeud_id));
      void client.invalidateQueries({ queryKey });
    },
    [client, company_id, table_id],
  );
}

function with_attribute(row: GeneratedRow, { field, value }: WrittenAttribute): GeneratedRow {
  const is_multiple = field.cardinalite === 'multiple' && is_list(value);
  return { ...row, [field.key]: is_multiple ? { valeurs: value, total: value.length } : value };
}
