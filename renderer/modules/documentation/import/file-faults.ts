import { type UploadFailureCode, unreadable_file_code } from '#contract/documents/uploads.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { TOO_LARGE_KEY } from './file-checks.ts';
import type { ImportRow } from './import-rows.ts';

/** The files that the page itself refuses, by the reason that it gives; any other is of a type that can't be read. */
const REFUSALS = new Map<TextKey | undefined, UploadFailureCode>([
  [TOO_LARGE_KEY, 'ENVOI_REFUSE_TAILLE'],
  ['documentation.lot_import_table.short_file_name_reason', 'FICHIER_NOM_COURT'],
  ['documentation.lot_import_table.invalid_text_format_reason', 'FICHIER_ENCODAGE'],
  ['documentation.lot_import_table.empty_file_reason', 'FICHIER_VIDE'],
  ['documentation.document_view.save_max_size', 'FICHIER_TROP_LONG'],
]);

/** The code that the library keeps for a file that can't be read; undefined when something else went wrong. */
export function file_fault({ etat, motif_ref, motif_error }: ImportRow): UploadFailureCode | undefined {
  if (motif_error) return unreadable_file_code(motif_error.details);
  return etat === 'refuse' ? (REFUSALS.get(motif_ref?.cle) ?? 'ENVOI_REFUSE_FORMAT') : undefined;
}
