import type { ReactNode } from 'react';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast } from '#renderer/ui/toast.tsx';

export type ResultReport = { title: string; description?: string; error?: boolean };

/** The one toast in which a screen reports its writes. `report` keeps its identity; render `toast` anywhere. */
export function useResultToast(): { report: (result: ResultReport) => void; toast: ReactNode } {
  const { notice, show, toastProps } = useNotice<ResultReport>();
  const toast = notice && (
    <Toast.Root {...toastProps} type="foreground" tone={notice.value.error ? 'error' : 'success'}>
      <Toast.Title>{notice.value.title}</Toast.Title>
      {notice.value.description && <Toast.Description>{notice.value.description}</Toast.Description>}
    </Toast.Root>
  );
  return { report: show, toast };
}
