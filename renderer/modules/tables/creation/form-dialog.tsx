import type { ReactNode } from 'react';
import { Dialog } from '#renderer/ui/dialog.tsx';

type FormDialogProps = {
  slot: string;
  title: string;
  /** The dialog cannot be dismissed meanwhile. */
  busy: boolean;
  onClose: () => void;
  onSubmit: () => void;
  /** Shown between the fields and the buttons, where they stay in view however long the form is. */
  alerts?: ReactNode;
  buttons: ReactNode;
  children: ReactNode;
};

/** The wide dialog in which one record is entered. */
export function FormDialog({ slot, title, busy, onClose, onSubmit, alerts, buttons, children }: FormDialogProps) {
  return (
    <Dialog.Root open onOpenChange={(open) => !open && !busy && onClose()}>
      <Dialog.Content frame data-slot={slot} aria-describedby={undefined} className="max-w-[min(720px,100vw)]">
        <Dialog.Header>
          <Dialog.Title band>{title}</Dialog.Title>
        </Dialog.Header>
        <form
          noValidate
          className="flex min-h-0 flex-1 flex-col"
          onSubmit={(event) => {
            event.preventDefault();
            // A form in one of the dialog's popovers bubbles up to here through its portal.
            if (event.target !== event.currentTarget) return;
            // A half-typed date or number has no value: the record would be saved without it.
            const unreadable = [...event.currentTarget.querySelectorAll('input')].find(
              ({ validity }) => validity.badInput,
            );
            if (unreadable) unreadable.reportValidity();
            else onSubmit();
          }}
        >
          <Dialog.Body>{children}</Dialog.Body>
          <div className="flex max-h-[30vh] shrink-0 flex-col gap-2 overflow-y-auto px-5 py-2 empty:hidden">
            {alerts}
          </div>
          <Dialog.Footer className="flex-wrap justify-end">{buttons}</Dialog.Footer>
        </form>
      </Dialog.Content>
    </Dialog.Root>
  );
}
