import type { ReactNode } from 'react';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import type { SqlReadFacade, SqlReadOptions } from '#renderer/core/records/slots/sql-sources.ts';
import type {
  FieldDescriptor,
  FilterCondition,
  FilterTree,
  Row,
  ViewConfig,
} from '#renderer/core/views/model/types.ts';
import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { ObjectActionHandlers, ObjectActionId, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import type { RelationAddOverrides } from '../columns/relation-adder.ts';

// Callbacks that receive a row are declared as methods, so that a screen may give them its own row type.

export type TrashMode = SqlReadOptions['mode'];

/** "complet" fills a tab. "bloc" is embedded: no header, no row interactions, no way to add a relation. */
export type TableMode = 'complet' | 'bloc';

/** The view to start on. The root conditions of its filter that `fixed_filter_ids` lists cannot be removed. */
export type InitialView = SavedViewDescriptor & {
  fixed_filter_ids?: readonly string[];
  /** The same conditions on fields that the filter panel offers: a view that is saved from this one has them. */
  shown_as?: readonly FilterCondition[];
  /** Columns that would say the same in every row: they are only there once the user shows them. */
  constant_columns?: readonly string[];
  /** Shown when the view's own filter keeps nothing. */
  empty_key?: TextKey;
};

export type InlineWriter = {
  /** Rejects when the write fails. */
  commit(row: Row, key: string, value: unknown): Promise<unknown>;
  /** Other fields that change with the edited one, shown until the server answers. */
  optimiste?(row: Row, key: string, value: unknown): Row | undefined;
  /** Runs after a success and after a failure. */
  apres?(key: string, value: unknown): unknown;
  /** Reads the edited rows again once no edit is on its way. Without it, all rows are. */
  refresh_rows?(ids: readonly string[]): Promise<void>;
};

/** Writes one cell as an inline edit would, and rejects when that fails. */
export type CommitCell = (row: Row, key: string, value: unknown) => Promise<void>;

export type RowInteractions = {
  titre(row: Row): string;
  statut?(row: Row): string | null | undefined;
  libelle_sans_titre: string;
  libelle_ouvrir(row: Row): string;
  supprimer?: { libelle(row: Row): string; demander(row: Row): void };
  /** Among the rows of the trash. */
  restaurer?: { libelle(row: Row): string; demander(rows: readonly Row[]): void };
  /** Starts when the pointer rests on a row. */
  survol?(row: Row): void;
  droits_processus: { ecriture: boolean; admin: boolean; raison_verrou?: string };
};

export type RowMenu = {
  ref(row: Row, mode: TrashMode): ObjectRef;
  contexte(row: Row | null, mode: TrashMode): ObjectActionHandlers;
  /** Awaited before an action runs; a rejection stops the action. */
  consulter(subject: ObjectRef, action_id: ObjectActionId): Promise<unknown>;
  echec(error: CapabilityErrorInfo): void;
};

/** `appliquer` returns false when the table has no view of that id. */
export type ViewsHandle = { active_id: string; appliquer(view_id: string): boolean };

/**
 * What a block shows, for the configuration that it last gave to `onConfigChange`. No part of the rows passes for all:
 * while `isLoading` or `isError` is set, they are only there for the values that the filter panel offers.
 */
export type LoadedTable = {
  descriptors: readonly FieldDescriptor[];
  rows: readonly Row[] | undefined;
  isLoading: boolean;
  isError: boolean;
  errorMessage: string | undefined;
  onRetry: (() => void) | undefined;
  evaluateFilters: (tree: FilterTree) => FilterTree;
  sourceNotice: ReactNode;
  onConfigChange: (config: ViewConfig) => void;
  onPageRowsChange: (ids: string[]) => void;
};

/** Keep the objects and functions stable between renders: columns, rows and inspector panels are rebuilt from them. */
export type SqlReadTableProps = {
  table: TableDeclaration;
  source_sql: SqlReadFacade;
  mode?: TableMode;
  initial_view?: InitialView;
  initial_creation_open?: boolean;
  ouvrir_creation?: () => void;
  libelle_creation?: string;
  ouvrir_bibliotheque?: () => void;
  ouvrir_graphe?: () => void;
  /** A last rewrite of the filter before it is evaluated; the user still sees and edits the original. */
  evaluer_filtres?: (tree: FilterTree) => FilterTree;
  ecriture?: InlineWriter;
  /** Receives the ids of the rows of the current page. */
  lignes_visibles?: (ids: string[]) => void;
  interactions?: RowInteractions;
  menu?: RowMenu;
  relations?: {
    /** By the id of the related table. */
    surcharges?(commit: CommitCell): Readonly<Record<string, RelationAddOverrides>>;
    libelle?(row: Row): string;
  };
  /** Applied to every configuration that is taken from a view. */
  adapter_config?: (config: ViewConfig) => ViewConfig;
  /** Called with null when the screen unmounts. */
  vues?: { enregistrer(handle: ViewsHandle | null): void };
  champs_runtime?: readonly FieldDescriptor[];
  /** Draws the loaded table in place of the whole screen. */
  render_view?: (table: LoadedTable) => ReactNode;
};

export type GeneratedTableProps = Omit<SqlReadTableProps, 'source_sql'> & {
  /** Required for a table that is read through SQL. */
  source_sql?: SqlReadFacade;
  /** The codes of the value lists whose fields belong to the classification group. */
  vocabulaires_declares?: ReadonlySet<string>;
};
