import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { classify_document, edit_document_labels } from '#renderer/app/clients/classification.ts';
import { TYPE_ENTREE_LIBRE } from '#renderer/app/clients/document-classifications.ts';
import { capability_refusal } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { refresh_shown } from '#renderer/core/records/relations/decision-refresh.ts';
import { DATE_PRECISIONS } from '#renderer/core/views/model/date-precision.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_one_of, text_values, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { categories_query } from '#renderer/modules/classification/assignments/category-queries.ts';
import { firm_tags_key, useTagSuggestions } from '#renderer/modules/classification/assignments/tag-suggestions.ts';
import { useClassificationProvenance } from '#renderer/modules/classification/assignments/use-classification-provenance.ts';
import { useTagVocabularyCap, useVocabularyCap } from '#renderer/modules/classification/assignments/vocabulary-caps.ts';
import type { CommitCell, InlineWriter } from '#renderer/modules/tables/sql/sql-table-props.ts';
import { edit_document_date, edit_document_description, edit_document_title } from '../data/document-edits.ts';
import { DOCUMENT_FIELDS, DOSSIER_IDS_FIELD, matters_column_traits } from '../data/document-fields.ts';
import {
  DOCUMENTS_TABLE_ID,
  DOSSIERS_TABLE_ID,
  DOCUMENT_FIELD_KEYS as KEYS,
  MATTERS_ASSOCIATION_FIELD,
  MATTERS_RELATION_KEY,
} from '../data/document-tables.ts';
import { invalidate_around_active_list, refresh_edited_documents } from '../data/documents-list.ts';
import { edit_document_matter_labels } from '../data/matter-edits.ts';
import { dossier_link_service, dossiers_of } from '../data/matter-links.ts';
import {
  type Matter,
  matter_options,
  matters_query,
  useCreateDossier,
  useCreateDossierLabel,
  useDossiers,
} from '../data/matters.ts';
import {
  category_option,
  document_date_optimistic_patch,
  document_title_of,
  row_identifier,
  taxonomy_item_label,
} from '../views/screen-rules.ts';

const MATTERS_KEYS = [MATTERS_RELATION_KEY, MATTERS_ASSOCIATION_FIELD.source_field];

/** The fields of the documents table as its cells edit them, and the writer behind those edits. */
export function useDocumentsFieldEditing() {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const { plafond: category_cap, raisonVerrou: cap_lock } = useVocabularyCap(DOCUMENTS_TABLE_ID);
  const tag_cap = useTagVocabularyCap(DOCUMENTS_TABLE_ID);
  const { enrichir, erreur, onPageRowsChange } = useClassificationProvenance();
  const matters = useDossiers().data;
  const create_matter = useCreateDossierLabel();
  const categories = useQuery(categories_query(keys)).data;
  const suggestions = useTagSuggestions();

  const champs_runtime = useMemo(() => {
    const has_vocabulary = categories !== undefined && categories.length > 0;
    const category_lock =
      cap_lock ?? (has_vocabulary ? undefined : t('documentation.documentation_home.categories_not_loaded'));
    const unlocked = { editable: true, lockedReason: undefined };
    const overrides: Record<string, Partial<FieldDescriptor>> = {
      [MATTERS_ASSOCIATION_FIELD.source_field]: {
        ...matters_column_traits(),
        dynamicOptions: matter_options(matters),
        onCreateOption: create_matter,
        createOptionVerb: t('documentation.documentation_home.create_matter'),
      },
      [KEYS.categories_primary]: {
        editable: category_lock === undefined,
        lockedReason: category_lock,
        dynamicOptions: has_vocabulary ? categories.map(category_option) : undefined,
        maxSelected: category_cap,
        minSelectedFor: (row) => (text_values(row[KEYS.categories_primary]).length > 0 ? 1 : undefined),
        minSelectedReason: t('app.classification_limits.category_required'),
      },
      [KEYS.tags]: { capSoft: tag_cap, suggestions },
      [KEYS.document_date]: unlocked,
      [KEYS.description]: unlocked,
    };
    return [...DOCUMENT_FIELDS.map((field) => ({ ...enrichir(field), ...overrides[field.key] })), DOSSIER_IDS_FIELD];
  }, [t, enrichir, matters, create_matter, categories, category_cap, cap_lock, tag_cap, suggestions]);

  const ecriture = useMemo(
    () => documents_writer(client, keys, { categories: categories?.map(taxonomy_item_label) ?? [], cap: category_cap }),
    [client, keys, categories, category_cap],
  );
  return { champs_runtime, ecriture, lignes_visibles: onPageRowsChange, erreur_classement: erreur };
}

export function documents_writer(
  client: QueryClient,
  keys: QueryKeys,
  vocabulary: { categories: readonly string[]; cap: number },
): Required<InlineWriter> {
  const invalidate = (queryKey: readonly unknown[]) => void client.invalidateQueries({ queryKey });

  async function write(row: Row, key: string, value: unknown): Promise<void> {
    const document_id = row_identifier(row);
    const edit_labels = async (kind: 'categories' | 'etiquettes') => {
      const edit = { before: text_values(row[key]), after: text_values(value) };
      return value_or_throw(await edit_document_labels(document_id, kind, edit, vocabulary));
    };

    if (MATTERS_KEYS.includes(key)) {
      const edit = { before: dossiers_of(row), after: text_values(value) };
      return edit_document_matter_labels(client, keys, document_id, edit);
    }
    if (key === KEYS.categories_primary) return edit_labels('categories');
    if (key === KEYS.tags) return edit_labels('etiquettes');
    if (key === KEYS.description) {
      const { categories, cap } = vocabulary;
      const description = value_text(value);
      return edit_document_description(document_id, description, row[key], async (marks) =>
        value_or_throw(await classify_document(document_id, { description }, categories, cap, [], marks)),
      );
    }
    if (key === KEYS.title) return edit_document_title(document_id, value_text(value), row[key]);
    if (key === KEYS.document_date) {
      const [entered, seen] = [value, row[key]].map((date) => value_text(date).slice(0, 10));
      const precision = is_one_of(DATE_PRECISIONS, row.document_date_precision) ? row.document_date_precision : 'jour';
      const replaced = seen ? { date: seen, precision } : null;
      return edit_document_date(document_id, entered ? { date: entered, precision: 'jour' } : null, replaced, true);
    }
    throw capability_refusal('invalid_input', 'documentation.documentation_home.field_not_editable', { field: key });
  }

  return {
    async commit(row, key, value) {
      await write(row, key, value);
      // The inspector beside the table shows the same document.
      invalidate(keys.documentMeta(row_identifier(row)));
      invalidate(keys.documentView(row_identifier(row)));
      invalidate(keys.cellProvenance.root);
      if (MATTERS_KEYS.includes(key)) void refresh_shown(client, keys, 'relation');
    },
    optimiste(row, key, value) {
      if (MATTERS_KEYS.includes(key)) return { dossiers: text_values(value) };
      const patch = document_date_optimistic_patch(row, key, value);
      // A date entered in the table is a whole one, whatever was known of the former.
      return patch && { ...patch, document_date_precision: null };
    },
    refresh_rows: (ids) => refresh_edited_documents(client, keys, ids),
    apres(key) {
      invalidate_around_active_list(client, keys);
      if (key === KEYS.categories_primary) invalidate(keys.categoriesEnExces(DOCUMENTS_TABLE_ID));
      if (key !== KEYS.tags) return;
      invalidate(keys.classementEnExces(DOCUMENTS_TABLE_ID, TYPE_ENTREE_LIBRE));
      invalidate(firm_tags_key(keys));
    },
  };
}

/** Read at the moment of the write: a matter may have been created since the last render. */
function cached_matters(client: QueryClient, keys: QueryKeys): readonly Matter[] {
  return client.getQueryData<Matter[]>(keys.dossiers) ?? [];
}

/** Makes the matters column add and remove its links through the same write as an edit of the cell. */
export function useDocumentsRelationOverrides() {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const creer_dossier = useCreateDossier();
  return useMemo(
    () => ({
      libelle: (row: Row) => document_title_of(row).trim() || t('documentation.ingest_wizard.document_default'),
      surcharges: (commit: CommitCell) => ({
        [DOSSIERS_TABLE_ID]: dossier_link_service({
          get dossiers() {
            return cached_matters(client, keys);
          },
          lire_dossiers: () => client.ensureQueryData(matters_query(keys)),
          identifiant: row_identifier,
          creer_dossier,
          async ecrire_liaison(_document_id, labels, row) {
            try {
              await commit(row, MATTERS_RELATION_KEY, labels);
              return { ok: true };
            } catch (error) {
              const has_message = error instanceof Error && error.message !== '';
              return { ok: false, message: has_message ? error : t('documentation.documentation_home.write_failed') };
            }
          },
        }),
      }),
    }),
    [t, client, keys, creer_dossier],
  );
}
