import { useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { SqlReadFacade } from '#renderer/core/records/slots/sql-sources.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SqlTableHost } from '#renderer/modules/tables/sql/sql-table-host.ts';
import { module_menu_tab } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { DOCUMENTATION_MODULE_ID, DOSSIERS_SQL_TABLE } from '../data/document-tables.ts';
import type { Matter } from '../data/matters.ts';
import { matter_entry } from './matter-tabs.tsx';
import { matters_reader } from './table-readers.ts';

/** The firm's matters; a row opens the documents of its matter. */
export function MattersTable() {
  const label = useTranslate()('documentation.document_fields.matters');
  const keys = useQueryKeys();
  const { openTab } = useShellActions();
  const table = useMemo(() => ({ ...DOSSIERS_SQL_TABLE, label }), [label]);
  const source_sql = useMemo<SqlReadFacade>(
    () => ({
      ...matters_reader(keys),
      ouvrir: (matter: Matter) => openTab(module_menu_tab(matter_entry(matter), DOCUMENTATION_MODULE_ID)),
    }),
    [keys, openTab],
  );
  return <SqlTableHost table={table} source_sql={source_sql} />;
}
