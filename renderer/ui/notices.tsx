import { useCallback, useMemo, useRef, useState } from 'react';

/** A toast's content. The id distinguishes two notices with the same value. */
export type Notice<T> = { id: number; value: T };

/** Spread onto `Toast.Root`, so that each notice opens a toast of its own. */
export type NoticeToastProps = { noticeId: number; open: boolean; onOpenChange: (open: boolean) => void };

export type NoticeState<T> = {
  notice: Notice<T> | null;
  /** Replaces the notice; null or nothing clears it. */
  show: (value?: T | null) => void;
  toastProps: NoticeToastProps;
};

/** Holds the latest notice of one kind. */
export function useNotice<T>(): NoticeState<T> {
  const [notice, set_notice] = useState<Notice<T> | null>(null);
  const last_id = useRef(0);

  const show = useCallback((value?: T | null) => {
    if (value === null || value === undefined) {
      set_notice(null);
      return;
    }
    last_id.current += 1;
    set_notice({ id: last_id.current, value });
  }, []);

  const id = notice?.id ?? 0;
  const toastProps = useMemo<NoticeToastProps>(
    () => ({
      noticeId: id,
      open: id !== 0,
      // A toast may report its closing after a newer notice has taken its place.
      onOpenChange: (open) => {
        if (!open) set_notice((current) => (current?.id === id ? null : current));
      },
    }),
    [id],
  );
  return { notice, show, toastProps };
}
