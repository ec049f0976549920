import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { CLASSIFICATION_HARD_CAPS } from '#contract/kit/text-patterns.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { categories_query } from '#renderer/modules/classification/assignments/category-queries.ts';
import { useTagSuggestions } from '#renderer/modules/classification/assignments/tag-suggestions.ts';
import { useTagVocabularyCap, useVocabularyCap } from '#renderer/modules/classification/assignments/vocabulary-caps.ts';
import type { ProcessFieldState } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { DOCUMENT_CAPACITY_ADAPTERS, republish_with } from '../data/document-adapters.ts';
import { DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { category_option } from '../views/screen-rules.ts';
import type { CategoryRules } from './row-validation.ts';
import type { PublishVersion } from './version-publisher.ts';

/** The options, caps and locks of the categories and tags of an import row. */
export function useClassificationFields() {
  const t = useTranslate();
  const { plafond: cap, raisonVerrou } = useVocabularyCap(DOCUMENTS_TABLE_ID);
  const tags_cap = useTagVocabularyCap(DOCUMENTS_TABLE_ID);
  const suggestions = useTagSuggestions();
  const { data, isError } = useQuery(categories_query(useQueryKeys()));

  function vocabulary_lock(): string | undefined {
    if (data?.length) return undefined;
    if (isError) return t('documentation.ingest_wizard.classification_unreadable');
    return t(
      data ? 'documentation.ingest_wizard.classification_empty' : 'documentation.ingest_wizard.classification_loading',
    );
  }

  const labels = data?.map(({ label }) => label) ?? [];
  const categories: CategoryRules = { labels, cap, lock_reason: raisonVerrou ?? vocabulary_lock() };
  const field_states: Record<string, ProcessFieldState> = {
    categories: {
      maxSelected: cap,
      capDisplay: 'hard',
      dynamicOptions: data?.map(category_option),
      lockedReason: categories.lock_reason,
    },
    tags: { maxSelected: CLASSIFICATION_HARD_CAPS.etiquettes, capSoft: tags_cap, capDisplay: 'soft', suggestions },
  };
  return { categories, field_states };
}

/** A new version has its own way of publishing. */
export function useWizardAdapters(publish_version?: PublishVersion): WriterAdapters {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return useMemo(() => {
    const { ingest_document, republish_document, create_dossier } = DOCUMENT_CAPACITY_ADAPTERS;
    return {
      republish_document: publish_version ? republish_with(publish_version) : republish_document,
      ingest_document,
      create_dossier: (inputs) =>
        create_dossier(inputs).finally(() => void client.invalidateQueries({ queryKey: keys.dossiers })),
    };
  }, [client, keys, publish_version]);
}
