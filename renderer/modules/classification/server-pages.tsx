import { useMemo } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';

type ServerPages = {
  page: number;
  set_page: (page: number) => void;
  size: number;
  /** Says in which order the back end lists the rows. */
  order: TextKey;
  has_next: boolean;
  is_fetching: boolean;
  /** The page was read and has no row. */
  is_empty: boolean;
};

/** The `ViewWidget` props of a list that the back end pages. A page that decisions have emptied offers a way back. */
export function useServerPages({ page, set_page, size, order, has_next, is_fetching, is_empty }: ServerPages) {
  const t = useTranslate();
  return useMemo(() => {
    const go_back = () => set_page(Math.max(0, page - 1));
    const back_button = (
      <Button size="sm" onClick={go_back}>
        {t('settings.tags_settings.previous_page')}
      </Button>
    );
    return {
      serverPagination: {
        pageIndex: page,
        pageSize: size,
        orderLabel: t(order),
        hasPrevious: page > 0,
        hasNext: has_next,
        isFetching: is_fetching,
        onPrevious: go_back,
        onNext: () => set_page(page + 1),
      },
      widgetActions: is_empty && page > 0 ? back_button : undefined,
    };
  }, [page, set_page, size, order, has_next, is_fetching, is_empty, t]);
}
