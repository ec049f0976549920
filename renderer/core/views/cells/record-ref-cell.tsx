import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useRequestOpenRecord } from '#renderer/shell/state/shell-accessors.ts';
import { clip_line, parse_record_ref } from './cell-rules.ts';
import { CELL_LINK_CLASSES } from './link-cell.tsx';
import { has_record_opener } from './record-openers.ts';

/** A reference to another record: a link when that record can be opened, else plain text. */
export function RecordRefCell({ value }: { value: unknown }) {
  const t = useTranslate();
  const request_open = useRequestOpenRecord();
  const reference = parse_record_ref(value);
  if (!reference) return null;

  const title = reference.label === null ? undefined : clip_line(reference.label);
  const text = title ?? t('core.field_cell.record_untitled');
  if (!request_open || !has_record_opener(reference.table)) {
    return (
      <span data-slot="field-record-ref" title={title} className="truncate">
        {text}
      </span>
    );
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: it opens a tab of the workspace, which has no address
    <button
      type="button"
      role="link"
      data-slot="field-record-ref"
      title={title}
      onClick={() => request_open(reference)}
      className={`truncate ${CELL_LINK_CLASSES}`}
    >
      {text}
    </button>
  );
}
