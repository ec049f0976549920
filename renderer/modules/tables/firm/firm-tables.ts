/*
 * Reads the tables that a firm declared in one module and gives each a display name and its
 * classification. The rows come first and are checked; the notebook schema and the labels are then
 * read together and joined to the rows by table id. The hook wraps this read in a key made of
 * company, module and language, and goes on showing the last result while another one loads.
 */
import { useMemo, useState } from 'react';
import { z } from 'zod';
import type { NotebookClassificationType } from '#contract/notebook/schema.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { notebook_describe_schema } from '#renderer/app/clients/notebook.ts';
import { useRevisionedRead } from '#renderer/core/entities/use-revisioned-read.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { read_labels } from './firm-labels.ts';

/**
 * `parse` throws on a row of another shape, and the whole read then fails, so these fields must
 * stay in step with the `select` below.
 */
const DeclaredTables = z.array(
  z.object({
    id: z.string(),
    code: z.string(),
    label: z.string().nullable(),
    type: z.string(),
    created_at: z.string(),
  }),
);

/** A table that the firm created itself. Only those of the type "simple" can be created and filled from the screen. */
export type FirmTable = z.infer<typeof DeclaredTables>[number] & {
  /**
   * Empty when the notebook module is off or its schema does not list the table.
   */
  classification: readonly NotebookClassificationType[];
  /** In the current language. */
  name: string;
};

/**
 * Query keys match by their beginning, so invalidating this one reaches the lists of all modules
 * and languages of the company.
 */
export const firm_tables_key = (company_id: string | null) => [company_id, 'firm-tables'];

/**
 * Only a leading prefix goes: "firm.stock" gives "stock", while "old.firm.stock" stays whole.
 */
export function strip_firm_prefix(code: string): string {
  return code.replace(/^firm\./, '');
}

/** The tables that the firm keeps in a module, oldest first. */
export async function read_firm_tables(module_id: string, signal?: AbortSignal) {
  const query = backend_client
    .from('declared_tables')
    .select('id,code,label,type,created_at')
    .eq('owner_module', module_id)
    .not('company_id', 'is', null)
    .is('deleted_at', null)
    .is('retired_at', null)
    .order('created_at', { ascending: true });
  const { data, error } = await (signal ? query.abortSignal(signal) : query);
  // The client returns a failure as a value; throwing it makes the read itself fail.
  if (error) throw new Error(error.message);
  const declared = DeclaredTables.parse(data);

  // The labels are looked up for the declared rows, so this pair has to wait for the first read.
  const [schema, { label_of, revision_fingerprint }] = await Promise.all([
    notebook_describe_schema({ include_classification: true }),
    read_labels('declared_table', declared, signal),
  ]);
  const described = schema.module_active ? schema.tables : [];
  const tables = declared.map(
    (table): FirmTable => ({
      ...table,
      classification: described.find(({ id }) => id === table.id)?.classification ?? [],
      name: label_of(table.id) ?? table.label ?? strip_firm_prefix(table.code),
    }),
  );
  return { tables, revision_fingerprint };
}

/** Reads nothing without a module. */
export function useFirmTables(module_id: string | null) {
  const company_id = useOptionalCompanyId();
  const root = [...firm_tables_key(company_id), module_id, useLocale()];
  const { data, loading, failure, retry } = useRevisionedRead({
    key: (fingerprint) => (fingerprint === undefined ? root : [...root, fingerprint]),
    read: (signal) => read_firm_tables(module_id ?? '', signal),
    fingerprint: ({ revision_fingerprint }) => revision_fingerprint,
    enabled: module_id !== null && company_id !== null,
  });
  // A new read has no data until it ends, and the explorer would say that there are no tables.
  const [known, set_known] = useState(data);
  // Setting state while rendering makes React render again at once; the comparison with `known`
  // ends the loop.
  if (data && data !== known) set_known(data);

  // A failure hides the held tables, and `isPending` is true only while none are held yet.
  return useMemo(
    () => ({
      data: failure ? undefined : known?.tables,
      isPending: loading && !known,
      isError: failure !== null,
      error: failure,
      refetch: async () => ({ data: (await retry()).data?.tables }),
    }),
    [known, loading, failure, retry],
  );
}
