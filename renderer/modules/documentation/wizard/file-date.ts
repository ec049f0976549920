import type { ProcessFileSource } from '#renderer/core/processes/types.ts';

/** The local day on which a file was last modified, when that is known. */
export function file_date_value(source: ProcessFileSource | null | undefined): string | null {
  const file = source instanceof File ? source : source?.kind === 'file' ? source.file : undefined;
  const date = new Date(file?.lastModified || Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  const padded = (value: number, digits: number) => String(value).padStart(digits, '0');
  return `${padded(date.getFullYear(), 4)}-${padded(date.getMonth() + 1, 2)}-${padded(date.getDate(), 2)}`;
}
