import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { RelationRow } from '#contract/directory/relation-reads.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_lire } from '#renderer/app/clients/relations.ts';
import { CapabilityError, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import type { RelationAddInputs } from '#renderer/core/records/relations/relation-add-state.ts';
import type { IncompleteCell } from '#renderer/core/records/relations/relation-cells.ts';
import type { RelationTableEntry } from '#renderer/core/records/relations/relation-descriptors.ts';
import { add_relation } from '#renderer/core/records/relations/relation-writes.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { search_table_targets } from '../columns/relation-adder.ts';

export type RowRelationSources = {
  /** The table of the row. Without it relations are neither read nor added. */
  ressource?: string;
  /** The tables whose relations are shown. */
  tables?: readonly RelationTableEntry[];
  /** Those of them that the page has read, with what it found. */
  tables_lues?: readonly string[];
  relations_page?: readonly RelationRow[];
  cellules_incompletes_page?: readonly IncompleteCell[];
  page_chargee?: boolean;
};

const NONE: readonly never[] = [];

/** All the relations of one record: those that the page has read, and those of the other tables. */
export function useRecordRelations(node_id: string, label: string, sources: RowRelationSources) {
  const { ressource, tables = NONE, tables_lues = NONE, page_chargee = true } = sources;
  const { relations_page = NONE, cellules_incompletes_page = NONE } = sources;
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();

  const unread = tables.map(({ id }) => id).filter((id) => !tables_lues.includes(id));
  const read = useQuery({
    queryKey: keys.relations.metaGeneree(ressource, node_id, unread),
    queryFn: async ({ signal }) => {
      if (!ressource)
        throw new CapabilityError(
          make_capability_error('invalid_input', describe_message('generated.panel.resource_missing')),
        );
      const result = await relations_lire(
        { ressource, ligne_ids: [node_id], tables: unread, sens: 'les_deux' },
        signal,
      );
      if (!result.ok) throw new CapabilityError(result.error);
      return result.value;
    },
    enabled: ressource !== undefined && page_chargee && unread.length > 0,
  });

  const { relations, incomplete } = useMemo(() => {
    const is_own = ({ ligne_id }: { ligne_id: string }) => ligne_id === node_id;
    return {
      relations: [...relations_page.filter(is_own), ...(read.data?.relations ?? [])],
      incomplete: [...cellules_incompletes_page.filter(is_own), ...(read.data?.cellules_incompletes ?? [])],
    };
  }, [node_id, relations_page, cellules_incompletes_page, read.data]);

  const adding = (resource: string): RelationAddInputs => ({
    libelleLigne: label,
    tables,
    creationIndisponibleMotif: t('generated.creation.create_from_module'),
    rechercher: async (search, signal) => {
      const found = await search_table_targets({ ressource: resource, ligne_id: node_id, ...search }, signal);
      return found.ligne_noeud_id ? found : { ...found, bandeau: describe_message('generated.panel.not_in_graph') };
    },
    ecrire: async ({ candidat, option }) => {
      if (!candidat.noeud_id) return { ok: false, message: describe_message('generated.panel.node_missing') };
      return add_relation(client, keys, node_id, candidat.noeud_id, option);
    },
  });

  return {
    relations,
    incomplete,
    error: read.error,
    adding: ressource && tables.length > 0 ? adding(ressource) : undefined,
  };
}
