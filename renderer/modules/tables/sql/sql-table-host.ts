import { type ComponentType, createContext, createElement, type ReactNode, useContext } from 'react';
import type { GeneratedTableProps } from './sql-table-props.ts';

/** The application provides the generic table here, so that a module can show one without loading its code up front. */
export const SqlTableHostContext = createContext<ComponentType<GeneratedTableProps> | null>(null);

export function SqlTableHost(props: GeneratedTableProps): ReactNode {
  const Table = useContext(SqlTableHostContext);
  if (!Table) throw new Error('Hôte de table SQL absent');
  return createElement(Table, props);
}
