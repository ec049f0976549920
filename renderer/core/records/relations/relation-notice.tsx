/*
 * Shows up to two warnings about relations left out of a table: the number of rows not read, with
 * a button to read on, and the maximum per cell. Each one depends on its own prop. When neither
 * applies, an empty container is still drawn, so a caller that wants nothing must not render it.
 */
import { RELATIONS_PER_CELL_MAX } from '#contract/directory/relation-reads.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';

type RelationLimitsNoticeProps = {
  unreadRows: number;
  hasIncompleteCells: boolean;
  /**
   * True while further rows are on their way. It disables the button, so that a second press
   * cannot ask again.
   */
  reading: boolean;
  onReadMore: () => void;
};

/**
 * Lets a badge grow in height and wrap, so that a long sentence fits a narrow table.
 */
const BADGE_CLASSES = 'h-auto max-w-full py-0.5 leading-chrome whitespace-normal';

/** Says which relations a table does not show, and offers to read the missing rows. */
export function RelationLimitsNotice({
  unreadRows,
  hasIncompleteCells,
  reading,
  onReadMore,
}: RelationLimitsNoticeProps) {
  const t = useTranslate();
  return (
    <div className="flex flex-col items-start gap-1">
      {unreadRows > 0 && (
        <div className="flex max-w-full flex-wrap items-center gap-2">
          <Badge tone="warning" role="status" className={BADGE_CLASSES}>
            {t('core.relation_rows.row_limit', { count: unreadRows })}
          </Badge>
          <Button size="sm" disabled={reading} onClick={onReadMore}>
            {t(reading ? 'core.relation_rows.reading' : 'core.relation_rows.read_more')}
          </Button>
        </div>
      )}
      {hasIncompleteCells && (
        <Badge tone="warning" role="status" className={BADGE_CLASSES}>
          {t('core.relation_rows.cell_limit', { count: RELATIONS_PER_CELL_MAX })}
        </Badge>
      )}
    </div>
  );
}
