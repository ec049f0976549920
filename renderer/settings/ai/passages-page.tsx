import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import {
  type CursorPages,
  cursor_pages_current,
  cursor_pages_initial,
  cursor_pages_next,
  cursor_pages_previous,
} from '#renderer/core/records/sheet/provenance-history.ts';
import { useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import type { TableServerPagination } from '#renderer/core/views/table/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import type { LibraryPassage, PassageCursor } from '#renderer/modules/dashboard/library-answers.ts';
import { RAG_PASSAGES_FIELDS } from '#renderer/modules/dashboard/library-fields.ts';
import { RAG_PASSAGE_PAGE_LIMIT, read_rag_passage_page } from '#renderer/modules/dashboard/library-reads.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';

const RAG_PASSAGES_PAGE_GC_MS = 60_000;
const RESOURCE_KIND = 'settings:rag-passages';
const PROJECTION_ID = 'rag_passages';
/** Narrower than by default, so that the passage itself gets the room. */
const NARROWED_COLUMNS = { titre: 200, chemin: 160 };
const VIEW_CONFIG: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', columnSizing: NARROWED_COLUMNS };

type Walk = CursorPages<PassageCursor>;

/** The answer carries its page's index, because it stays on screen while the next page loads. */
function passage_page_query(keys: QueryKeys, walk: Walk) {
  const cursor = cursor_pages_current(walk);
  return {
    queryKey: keys.ragFondsPassages(cursor, walk.index),
    staleTime: QUERY_FRESHNESS.liste,
    gcTime: RAG_PASSAGES_PAGE_GC_MS,
    queryFn: async ({ signal }: { signal: AbortSignal }) => ({
      ...(await read_rag_passage_page(cursor, RAG_PASSAGE_PAGE_LIMIT, signal)),
      index: walk.index,
    }),
  };
}

const row_id = ({ chunk_id }: LibraryPassage) => chunk_id;
const row_name = ({ titre }: LibraryPassage) => titre;

/** Every passage of the vectorised library, one server page at a time. */
export function RagBaseSettings() {
  const [walk, set_walk] = useState<Walk>(cursor_pages_initial);
  return <RagBaseDeDonnees parcours={walk} onParcoursChange={set_walk} />;
}

type RagBaseDeDonneesProps = { parcours: Walk; onParcoursChange: (walk: Walk) => void };

export function RagBaseDeDonnees({ parcours, onParcoursChange }: RagBaseDeDonneesProps) {
  const t = useTranslate();
  const read = useQuery({ ...passage_page_query(useQueryKeys(), parcours), placeholderData: keepPreviousData });
  const read_state = useReadState(read);
  const { data, isFetching } = read;
  const rows = useMemo(
    () => (data?.passages ?? []).map((passage) => ({ ...passage, cree_le: local_time(passage.cree_le) })),
    [data],
  );

  const pagination = useMemo((): TableServerPagination => {
    const pageIndex = data?.index ?? parcours.index;
    const next = data?.curseur_suivant ?? null;
    return {
      pageIndex,
      pageSize: data?.limite ?? RAG_PASSAGE_PAGE_LIMIT,
      hasPrevious: pageIndex > 0,
      hasNext: next !== null,
      isFetching,
      onPrevious: () => onParcoursChange(cursor_pages_previous(parcours)),
      onNext: () => {
        if (next && !isFetching && pageIndex === parcours.index) onParcoursChange(cursor_pages_next(parcours, next));
      },
      orderLabel: t('settings.rag_database.server_order'),
    };
  }, [data, isFetching, parcours, onParcoursChange, t]);

  const { active, selection } = useActiveRow(rows, row_id);
  const sheet = useMemo(
    () =>
      active && (
        <MetaLigneHorsGraphe
          module_id={projection_owner(PROJECTION_ID)}
          projection_id={PROJECTION_ID}
          record_key={active.chunk_id}
          champs={RAG_PASSAGES_FIELDS}
          row={active}
          presentation="groups"
        />
      ),
    [active],
  );
  const back_to_first_page = (
    <Button variant="tertiary" size="sm" onClick={() => onParcoursChange(cursor_pages_initial())}>
      {t('settings.rag_database.back_to_first_page')}
    </Button>
  );

  return (
    <section data-slot="rag-base-settings">
      <SettingsDataset resourceKind={RESOURCE_KIND}>
        <RowPanelHost>
          <ViewWidget
            {...read_state}
            {...selection}
            title={t('settings.rag_database.title')}
            headingLevel="h4"
            resourceKind={RESOURCE_KIND}
            config={VIEW_CONFIG}
            descriptors={RAG_PASSAGES_FIELDS}
            data={rows}
            serverPagination={pagination}
            elasticColumn="texte"
            rowIdentityLabel={row_name}
            rowPanel={sheet}
            rowPanelTitle={active?.titre}
            widgetActions={read.isError && parcours.index > 0 ? back_to_first_page : undefined}
            emptyTitle={t('settings.rag_database.empty_title')}
            emptyDescription={t('settings.rag_database.empty_description')}
            bodyHeight="fill"
            largeurs_adaptatives
          />
        </RowPanelHost>
      </SettingsDataset>
    </section>
  );
}
