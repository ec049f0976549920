import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { safe_https_url } from './cell-rules.ts';

export const CELL_LINK_CLASSES = 'min-w-0 cursor-pointer rounded-sm text-start text-accent hover:underline';

/** Opens an https address in the system browser. The link reads the field's label, never the address. */
export function LinkCell({ value, label }: { value: unknown; label: string }) {
  const t = useTranslate();
  const url = safe_https_url(value);
  if (url === null) {
    return <span className="truncate text-text-secondary">{t('core.field_cell.link_unavailable')}</span>;
  }
  return (
    <a
      data-slot="field-link"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      className={`inline-flex items-center gap-1 ${CELL_LINK_CLASSES}`}
    >
      <Icon.ExternalLink className="size-3.5" />
      <span className="truncate">{label}</span>
    </a>
  );
}
