import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { notebook_describe_schema } from '#renderer/app/clients/notebook.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableClassificationCap } from '#renderer/manifest/types/table.ts';

const NOTEBOOK_MODULE_ID = 'notebook';

/** How many values of one vocabulary the records of one table may carry. */
export type ClassificationDeclaration = TableClassificationCap & {
  module_id: string;
  /** The id of a manifest table, or the UUID of one of the firm's own tables. */
  table_id: string;
  /** "Module › Table". */
  readonly label: string;
};

export type FirmTableClassification = {
  id: string;
  label: string;
  module_id: string;
  module_label: string;
  classification: readonly TableClassificationCap[];
};

export const MANIFEST_CLASSIFICATION_DECLARATIONS: readonly ClassificationDeclaration[] = MODULE_MANIFEST.flatMap(
  (module) =>
    (module.tables ?? []).flatMap((table) =>
      table.classification.map((entry) => ({
        ...entry,
        module_id: module.id,
        table_id: table.id,
        get label() {
          return `${localized(module.labels)} › ${localized(table.labels)}`;
        },
      })),
    ),
);

/** The firm's own tables with their vocabularies; none while the notebook module is off. */
export async function read_firm_classification_declarations(): Promise<FirmTableClassification[]> {
  const schema = await notebook_describe_schema({ include_classification: true });
  if (!schema.module_active) return [];
  return schema.tables.map(({ id, label, classification = [] }) => ({
    id,
    label,
    module_id: NOTEBOOK_MODULE_ID,
    module_label: notebook_label(),
    classification,
  }));
}

export function useFirmClassificationDeclarations() {
  const queryKey = useQueryKeys().firmClassificationDeclarations;
  const [company_id] = queryKey;
  return useQuery({
    queryKey,
    staleTime: QUERY_FRESHNESS.liste,
    enabled: company_id !== null,
    queryFn: read_firm_classification_declarations,
  });
}

/** The manifest's declarations, followed by those of the firm's own tables once they are read. */
export function useClassificationDeclarations(): readonly ClassificationDeclaration[] {
  const locale = useLocale();
  const { data: tables } = useFirmClassificationDeclarations();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the module's label follows the language
  return useMemo(
    () => [
      ...MANIFEST_CLASSIFICATION_DECLARATIONS,
      ...(tables ?? []).flatMap(({ id, label, module_id, classification }) =>
        classification.map((entry) => ({ ...entry, module_id, table_id: id, label: `${notebook_label()} › ${label}` })),
      ),
    ],
    [tables, locale],
  );
}

function notebook_label(): string {
  const notebook = MODULE_MANIFEST.find(({ id }) => id === NOTEBOOK_MODULE_ID);
  return notebook ? localized(notebook.labels) : NOTEBOOK_MODULE_ID;
}
