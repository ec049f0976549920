import type { ReactNode } from 'react';
import type { Row } from '#renderer/core/views/model/types.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import type { ProjectionDeclaration } from '#renderer/manifest/types/projection.ts';

export type ProjectionConfirmation = {
  title: ReactNode;
  description: ReactNode;
  details?: ReactNode;
  confirm_label: ReactNode;
  /** What the user must type; an empty text stands for "SUPPRIMER". */
  confirm_phrase?: string;
};

/** A host's verdict on a value that the user entered. */
export type ProjectionInputCheck =
  | {
      ok: true;
      /** The value to write, converted if need be. */
      valeur: unknown;
      /** More context for a process writer. */
      contexte?: Row;
      confirmation?: ProjectionConfirmation;
    }
  /** A null `motif` refuses silently. */
  | { ok: false; motif: string | null };

/** The table of a sheet's record, when it has one. Throws when the host shows one record and would write another. */
export function checked_record_table(
  { record_context, field_writers }: ProjectionDeclaration,
  host: { record_key: string; table?: string; writer_context?: Row },
): string | undefined {
  if (field_writers && host.writer_context?.[record_context?.key ?? 'id'] !== host.record_key) {
    throw new Error('Identité de fiche différente du contexte des écrivains.');
  }
  const declared = record_context?.kind === 'table' ? record_context.table : undefined;
  if (declared !== undefined && host.table !== undefined && declared !== host.table) {
    throw new Error('Table de fiche différente de la projection déclarée.');
  }
  return declared ?? host.table;
}

export function assert_patch_field(module_id: string, projection_id: string, field_key: string): void {
  const { writer, columns = [] } = get_projection(module_id, projection_id);
  if (writer?.operation !== 'json_patch') throw new Error(`Patch de projection absent : ${projection_id}`);
  if (!columns.some(({ key }) => key === field_key)) throw new Error(`Champ de projection absent : ${field_key}`);
  if (!writer.inputs.some(({ patch_fields }) => patch_fields?.some(({ key }) => key === field_key))) {
    throw new Error(`Patch de projection absent pour : ${field_key}`);
  }
}

export function assert_process_writer(module_id: string, projection_id: string): void {
  if (get_projection(module_id, projection_id).writer?.operation === 'process') return;
  throw new Error(`Processus de projection absent : ${projection_id}`);
}
