/*
 * Recognises the forms in which a process can receive a file and checks them against the declared
 * limits. A File, a wrapper around one, and a path with its name and size are reduced to the same
 * name, size and type, so the checks need no case for each form.
 */
import { is_finite_number, is_record } from '#renderer/core/views/model/unknown-values.ts';
import type { FileInputDeclaration } from '#renderer/manifest/types/projection.ts';
import type { ProcessFileSource } from './types.ts';

export function is_process_file(value: unknown): value is ProcessFileSource {
  if (value instanceof File) return true;
  if (!is_record(value)) return false;
  if (value.kind === 'file') return value.file instanceof File;
  const has_names = [value.chemin, value.nom].every((text) => typeof text === 'string' && text !== '');
  // A size of zero passes here, so that check_process_file can report an empty file instead of an
  // absent one.
  return value.kind === 'chemin' && has_names && is_finite_number(value.taille) && value.taille >= 0;
}

export function source_entry_name(source: ProcessFileSource): string {
  return file_facts(source).name;
}

/** Throws when the file is missing, empty, too large, or of a type that the process does not accept. */
export function check_process_file(
  process_id: string,
  { accept, max_bytes }: Pick<FileInputDeclaration, 'accept' | 'max_bytes'>,
  file: unknown,
): void {
  if (!is_process_file(file)) throw new Error(`Fichier de processus absent : ${process_id}`);
  const { name, size, type } = file_facts(file);
  if (size === 0) throw new Error(`Fichier de processus vide : ${process_id}`);
  if (size > max_bytes) throw new Error(`Fichier de processus trop grand : ${process_id}`);
  // A path source has an empty type, so an entry such as 'application/pdf' does not match it,
  // while '.PDF' accepts 'Report.pdf'.
  const is_accepted = accept
    .map((entry) => entry.toLowerCase())
    .some((entry) => (entry.startsWith('.') ? name.toLowerCase().endsWith(entry) : entry === type.toLowerCase()));
  if (!is_accepted) throw new Error(`Format de fichier refusé : ${process_id}`);
}

function file_facts(source: ProcessFileSource): { name: string; size: number; type: string } {
  if (source instanceof File) return source;
  if (source.kind === 'chemin') return { name: source.nom, size: source.taille, type: '' };
  return { name: source.nom ?? source.file.name, size: source.file.size, type: source.file.type };
}
