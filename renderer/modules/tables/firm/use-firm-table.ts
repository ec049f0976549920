/*
 * Loads a firm table in three dependent reads: its columns, the value lists that those columns
 * use, and one page of rows. Each read waits for the one before it, and the keys carry the column
 * details they depend on, so changed columns lead to new queries. Earlier data fills the gap
 * during such a change, which keeps the table in view. Loading and retrying follow the same order.
 */
import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useRevisionedRead } from '#renderer/core/entities/use-revisioned-read.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { useRefreshOnReturn } from '#renderer/shell/state/refresh-on-return.ts';
import {
  column_value_list_ids,
  FIRM_TABLE_PAGE_ROWS,
  firm_column_fields,
  read_firm_table_columns,
  read_firm_table_page,
  read_firm_value_lists,
} from './firm-table-content.ts';

/** Reads, one after the other, the columns of a firm table, the values of its selectors and one page of its rows. */
export function useFirmTable(table_id: string, page_index: number) {
  const company_id = useOptionalCompanyId();
  const locale = useLocale();
  const query_client = useQueryClient();

  const columns_key = [company_id, 'firm-table-columns', table_id, locale];
  const columns_read = useRevisionedRead({
    key: (fingerprint) => (fingerprint === undefined ? columns_key : [...columns_key, fingerprint]),
    read: (signal) => read_firm_table_columns(table_id, signal),
    fingerprint: ({ revision_fingerprint }) => revision_fingerprint,
    keeps_shown: true,
  });
  const columns = columns_read.data?.columns;

  // Even without any ids the values are read, because `is_ready` waits for that success.
  const list_ids = column_value_list_ids(columns ?? []);
  const values = useQuery({
    queryKey: [company_id, 'firm-table-values', table_id, list_ids.join(','), locale],
    queryFn: ({ signal }) => read_firm_value_lists(list_ids, signal),
    // A column that a colleague adds or retires must not take away the table, with its selection and its place.
    placeholderData: keepPreviousData,
    enabled: columns !== undefined,
  });
  // Placeholder values count as a success, so this stays true while the lists of changed columns
  // load.
  const is_ready = columns !== undefined && values.isSuccess;
  const fields = useMemo(() => firm_column_fields(columns ?? [], values.data), [columns, values.data]);

  // Leaves out the page and the fields, so that `refresh_rows` reaches every cached page.
  const rows_key = [company_id, 'firm-table-rows', table_id];
  const page = useQuery({
    queryKey: [...rows_key, page_index, fields.map(({ key }) => key).join(',')],
    // Pages count from zero: page 2 skips twice `FIRM_TABLE_PAGE_ROWS` rows.
    queryFn: ({ signal }) => read_firm_table_page(table_id, fields, signal, page_index * FIRM_TABLE_PAGE_ROWS),
    // Position 3 of the key is the page index. Changed columns keep the shown rows, while another
    // page starts empty.
    placeholderData: (shown, query) => (query?.queryKey[3] === page_index ? shown : undefined),
    enabled: is_ready,
  });
  useRefreshOnReturn(page);

  return {
    fields,
    /** The columns and the values of the selectors are known. */
    is_ready,
    page: page.data,
    is_loading: columns_read.loading || (columns !== undefined && values.isPending) || (is_ready && page.isPending),
    is_error: columns_read.error || values.isError || page.isError,
    retry() {
      // `refetch` runs even on a disabled query, so the later reads are repeated only when their
      // input is known.
      void columns_read.retry();
      if (columns) void values.refetch();
      if (is_ready) void page.refetch();
    },
    refresh_rows: () => void query_client.invalidateQueries({ queryKey: rows_key }),
  };
}
