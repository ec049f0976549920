import type { StoredFile } from '#contract/documents/document-reads.ts';
import { mime_format_label } from '#renderer/core/files/native-file.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export type DocumentDisplayMode = 'formate' | 'markdown' | 'texte' | 'original';
export type DisplayModeOption = { value: DocumentDisplayMode; label: string };

type Available = {
  has_markdown: boolean;
  has_raw: boolean;
  file: StoredFile | null | undefined;
  /** The file no longer holds the document's text. */
  is_file_older: boolean;
};

export function document_modes(
  { has_markdown, has_raw, file, is_file_older }: Available,
  t: Translate,
): DisplayModeOption[] {
  const modes: DisplayModeOption[] = [];
  if (has_markdown) {
    modes.push({ value: 'formate', label: t('documentation.document_modes.formatted') });
    modes.push({ value: 'markdown', label: t('documentation.document_modes.raw_markdown') });
  }
  if (has_raw) modes.push({ value: 'texte', label: t('documentation.document_modes.plain_text') });
  if (file) {
    const format = mime_format_label(file.mime_type);
    const key = is_file_older ? 'documentation.document_modes.original_older' : 'documentation.document_modes.original';
    modes.push({ value: 'original', label: t(key, { format }) });
  }
  return modes;
}

export const is_formatted_mode = ({ value }: DisplayModeOption) => value === 'formate';

export function selected_or_first<Value>(options: readonly { value: Value }[], value: Value | null): Value | null {
  return (options.find((option) => option.value === value) ?? options[0])?.value ?? null;
}
