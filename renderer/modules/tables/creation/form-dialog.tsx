import { type ReactNode, useEffect, useRef } from 'react';
import { find_unreadable_input } from '#renderer/core/views/cells/input-fault.ts';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { first_field, focus_first_field, go_on_with_enter } from '#renderer/ui/first-field.ts';

type FormDialogProps = {
  slot: string;
  title: string;
  /** The dialog cannot be dismissed meanwhile. */
  busy: boolean;
  /** The fields are still being read. */
  loading?: boolean;
  /** The user has entered something that closing would lose. */
  has_input: boolean;
  /** A new object each time that a field kept the form from being sent: it comes into view, with the focus. */
  faulty?: { key: string } | null;
  onClose: () => void;
  onSubmit: () => void;
  /** Shown between the fields and the buttons, where they stay in view however long the form is. */
  alerts?: ReactNode;
  /** The one that gives up is a `Dialog.Close`. */
  buttons: ReactNode;
  children: ReactNode;
};

/** The wide dialog in which one record is entered. The focus starts in its first field. */
export function FormDialog(props: FormDialogProps) {
  const { slot, title, busy, loading = false, has_input, faulty, onClose, onSubmit, alerts, buttons, children } = props;
  const form = useRef<HTMLFormElement>(null);
  const is_touched = useRef(false);
  const { request_close, question } = useCloseQuestion({ has_input, onClose });
  const touch = () => {
    is_touched.current = true;
  };

  // Fields that arrive after the opening appear above the control that took the focus meanwhile.
  useEffect(() => {
    if (!loading && !is_touched.current) first_field(form.current)?.focus();
  }, [loading]);

  useEffect(() => {
    if (faulty) form.current?.querySelector<HTMLElement>(`[id$="-${CSS.escape(faulty.key)}"]`)?.focus();
  }, [faulty]);

  return (
    <Dialog.Root open onOpenChange={(open) => !open && !busy && request_close()}>
      <Dialog.Content
        frame
        data-slot={slot}
        aria-describedby={undefined}
        className="max-w-[min(720px,100vw)]"
        onOpenAutoFocus={focus_first_field}
      >
        <Dialog.Header>
          <Dialog.Title band>{title}</Dialog.Title>
        </Dialog.Header>
        <form
          ref={form}
          noValidate
          onKeyDownCapture={touch}
          onKeyDown={go_on_with_enter}
          onPointerDownCapture={touch}
          className="flex min-h-0 flex-1 flex-col"
          onSubmit={(event) => {
            event.preventDefault();
            // A form in one of the dialog's popovers bubbles up to here through its portal.
            if (event.target !== event.currentTarget) return;
            const unreadable = find_unreadable_input(event.currentTarget);
            if (unreadable) unreadable.focus();
            else onSubmit();
          }}
        >
          <Dialog.Body>{children}</Dialog.Body>
          <div className="flex max-h-[30vh] shrink-0 flex-col gap-2 overflow-y-auto px-5 py-2 empty:hidden">
            {alerts}
          </div>
          <Dialog.Footer className="flex-wrap justify-end">{buttons}</Dialog.Footer>
        </form>
        {question}
      </Dialog.Content>
    </Dialog.Root>
  );
}
