/*
 * Keeps two pieces of state for a panel with several creation forms: the name of the open dialog
 * and the last error. The caller renders `dialog` once and calls `open` with a key of `processes`;
 * the matching entry is then spread into a single dialog component.
 */
import { useState } from 'react';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import type { ProcessusConfirmeDeclareProps } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { SeoErrorAlert, SeoErrorMessage } from './seo-error-message.tsx';

export type CreationProcess = Pick<
  ProcessusConfirmeDeclareProps,
  'process_id' | 'slot' | 'context' | 'options' | 'process_adapters' | 'creation' | 'initial_values' | 'disabled'
> &
  Partial<Pick<ProcessusConfirmeDeclareProps, 'onSuccess'>>;

/**
 * Opens one of several creation dialogs. A failure also shows in an alert and a toast, until the dialog or
 * the toast closes.
 */
export function useCreationDialog<Name extends string>(processes: Record<Name, CreationProcess>, error_slot: string) {
  const [open_name, set_open_name] = useState<Name | null>(null);
  const { notice, show, toastProps } = useNotice<Error>();

  // Opening, switching and closing all pass here, so an error of one attempt never stays on screen
  // beside the next dialog.
  function open(name: Name | null) {
    show(null);
    set_open_name(name);
  }

  const dialog = (
    <>
      <SeoErrorAlert slot={error_slot} error={notice?.value} />
      {notice && (
        <Toast.Root {...toastProps} type="foreground" tone="error">
          <Toast.Title>
            <SeoErrorMessage error={notice.value} />
          </Toast.Title>
        </Toast.Root>
      )}
      {open_name && (
        <ProcessusConfirmeDeclare
          {...processes[open_name]}
          open
          onOpenChange={(is_open) => {
            if (!is_open) open(null);
          }}
          onSuccess={(outcome) => {
            // This handler replaces the `onSuccess` that the spread brought in, so the entry's own
            // one has to be called by hand. The error of an earlier failed attempt is cleared
            // first.
            show(null);
            processes[open_name].onSuccess?.(outcome);
          }}
          onError={show}
        />
      )}
    </>
  );
  return { open, dialog };
}
