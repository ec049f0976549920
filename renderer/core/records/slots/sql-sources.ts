import type { QueryKey } from '@tanstack/react-query';
import { createContext, useContext } from 'react';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';

export type SqlReadOptions = {
  mode: 'actifs' | 'corbeille';
  /** Receives the rows read so far. */
  publier: (rows: readonly Row[]) => void;
};

/** How the rows of one SQL table are read and cached. */
export type SqlReadFacade = {
  lire: (signal: AbortSignal, options: SqlReadOptions) => Promise<readonly Row[]>;
  /** The query key of the active rows. */
  cache_key?: QueryKey;
  /** Appended to the default query key. */
  query_key?: readonly unknown[];
  cache_key_corbeille?: QueryKey;
  stale_time: number;
  /** Milliseconds between two reads while the tab is active; no polling when absent. */
  intervalle_relecture?: number;
  intervalle_etats_processus?: number;
  /** The rows are given in `rows` (absent while they load) and are never read. */
  external?: boolean;
  rows?: readonly Row[];
  ouvrir?(row: Row): void;
  /** Field descriptors computed at run time, which complete the declared columns. */
  champs_runtime?: readonly FieldDescriptor[];
};

/** By table id. */
export type SqlSources = ReadonlyMap<string, SqlReadFacade>;

export const SqlSourcesContext = createContext<SqlSources>(new Map());

export function useSqlSources(): SqlSources {
  return useContext(SqlSourcesContext);
}
