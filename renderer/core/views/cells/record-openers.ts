import type { ReactNode } from 'react';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { OpenRecordRequest } from '#renderer/shell/state/types.ts';

/** Returns the view that opens the requested row; it calls `done` once, whether that succeeded or not. */
export type RecordOpener = (props: { request: OpenRecordRequest; done: () => void }) => ReactNode;

export const RECORD_OPENER_CODE_PATTERN = /^[a-z_]+$/;

type Modules = readonly { tables?: readonly { id: string; record_screen?: { readonly component: string } }[] }[];

const openers = new Map<string, RecordOpener>();

/** Called at start-up, with the code that tables name in their `record_screen`. */
export function register_record_opener(code: string, opener: RecordOpener): void {
  if (!RECORD_OPENER_CODE_PATTERN.test(code)) throw new Error(`Code d'ouvreur hors format : ${code}`);
  openers.set(code, opener);
}

/** Null also when two modules declare the table. */
export function record_screen_code(table_id: string, modules: Modules = MODULE_MANIFEST): string | null {
  const tables = modules.flatMap((module) => module.tables?.filter(({ id }) => id === table_id) ?? []);
  const code = tables.length === 1 ? tables[0]?.record_screen?.component : undefined;
  return code !== undefined && RECORD_OPENER_CODE_PATTERN.test(code) ? code : null;
}

export function opener_for_code(code: string): RecordOpener | null {
  return openers.get(code) ?? null;
}

export function find_record_opener(table_id: string, modules: Modules = MODULE_MANIFEST): RecordOpener | null {
  const code = record_screen_code(table_id, modules);
  return code === null ? null : opener_for_code(code);
}

export function has_record_opener(table_id: string, modules: Modules = MODULE_MANIFEST): boolean {
  return find_record_opener(table_id, modules) !== null;
}
