import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import { FILTER_ROOT_ID } from '#renderer/core/views/model/filter-tree.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import type { DeclaredView } from '#renderer/core/views/saved/saved-views.ts';
import type { WriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { DocumentPassage, LibraryDocument, LibraryState } from '#renderer/modules/dashboard/library-answers.ts';
import { document_status_label } from '#renderer/modules/documentation/data/document-fields.ts';

export const RAG_LIBRARY_VIEWS: readonly DeclaredView[] = [
  {
    slug: 'defaut',
    get name() {
      return translate('settings.rag_settings.vectorized_library');
    },
    config: { ...DEFAULT_VIEW_CONFIG, template: 'table', sorts: [{ key: 'passages', desc: true }] },
  },
  {
    slug: 'sans-passage',
    get name() {
      return translate('settings.rag_settings.without_passages');
    },
    config: {
      ...DEFAULT_VIEW_CONFIG,
      template: 'table',
      filterTree: {
        id: FILTER_ROOT_ID,
        conjunction: 'and',
        children: [{ id: 'rag-sans-passage', field: 'passages', operator: 'eq', value: 0 }],
      },
      sorts: [{ key: 'traite_le', desc: false }],
    },
  },
];

export type RagLibraryStatus = ReturnType<typeof library_status>;

/** A count that could not be read stays null: 0 would say that the library is empty. */
export function library_status(state: LibraryState, documents: readonly LibraryDocument[], t: Translate) {
  return {
    documents_actifs: documents.length,
    documents_porteurs: state.documents,
    documents_sans_passage: documents.filter(({ passages }) => passages === 0).length,
    passages: state.passages,
    caracteres: state.caracteres,
    espaces: state.versions.map(({ version, passages }) =>
      passages === null ? version : version + t('settings.rag_settings.version_passages', { count: passages }),
    ),
  };
}

export function document_row(document: LibraryDocument): LibraryDocument {
  return {
    ...document,
    premiere_vectorisation: local_time(document.premiere_vectorisation),
    derniere_vectorisation: local_time(document.derniere_vectorisation),
    traite_le: local_time(document.traite_le),
  };
}

export function document_row_name({ titre, passages, statut }: LibraryDocument, t: Translate): string {
  const key = passages > 1 ? 'settings.rag_settings.row_identity_other' : 'settings.rag_settings.row_identity_one';
  return t(key, { title: titre, count: passages, status: document_status_label(statut) });
}

export function passage_details(passage: DocumentPassage, t: Translate, write_date: WriteDate): string {
  const { rang, longueur, page, version_embedding, cree_le, date_validite } = passage;
  return [
    t('settings.rag_settings.passage_detail', { rank: rang, length: longueur }),
    page === null ? '' : t('settings.rag_settings.page_detail', { page }),
    version_embedding ? ` · ${version_embedding}` : '',
    cree_le && ` · ${write_date(cree_le, true)}`,
    date_validite && t('settings.rag_settings.validity_detail', { date: write_date(date_validite) }),
  ].join('');
}
