import { type ReactNode, useEffect, useRef } from 'react';
import { find_unreadable_input } from '#renderer/core/views/cells/input-fault.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { first_field, focus_first_field, go_on_with_enter } from '#renderer/ui/first-field.ts';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';

type FormDialogProps = {
  slot: string;
  title: string;
  /** The dialog cannot be dismissed meanwhile. */
  busy: boolean;
  /** The fields are still being read: the dialog says so, and sends nothing. */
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
  const t = useTranslate();
  const form = useRef<HTMLFormElement>(null);
  const fields = useRef<HTMLDivElement>(null);
  const is_touched = useRef(false);
  const left_key = useRef('');
  const { request_close, question } = useCloseQuestion({ has_input, onClose });
  const touch = () => {
    is_touched.current = true;
  };

  // Fields that arrive after the opening appear above the control that took the focus meanwhile.
  useEffect(() => {
    if (loading) return;
    const first = first_field(form.current);
    if (!is_touched.current) first?.focus();
    // Choosing a country reads the fields again, and the focus had to leave the field that was being filled in. There was none
    // yet if the first reading had failed: the focus was on the button that tries again.
    else if (!fields.current?.contains(document.activeElement)) {
      (left_key.current === '' ? first : field_of(form.current, left_key.current))?.focus();
    }
  }, [loading]);

  useEffect(() => {
    if (faulty) field_of(form.current, faulty.key)?.focus();
  }, [faulty]);

  return (
    <Dialog.Root open onOpenChange={(open) => !open && !busy && request_close()}>
      <Dialog.Content
        frame
        data-slot={slot}
        aria-describedby={undefined}
        className="max-w-[min(720px,100vw)]"
        onOpenAutoFocus={(opening) => {
          focus_first_field(opening);
          if (loading && !opening.defaultPrevented) focus_whole(opening);
        }}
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
            else if (!loading) onSubmit();
          }}
        >
          <Dialog.Body
            ref={fields}
            onFocus={({ currentTarget, target }) => {
              if (currentTarget.contains(target)) left_key.current = target.id.split('-').at(-1) ?? '';
            }}
          >
            {children}
            {loading && (
              <PendingState label={t('generated.creation.fields_loading')}>
                <Skeleton className="h-6 w-full" />
                <Skeleton className="h-6 w-full" />
                <Skeleton className="h-6 w-full" />
              </PendingState>
            )}
          </Dialog.Body>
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

/** The id of a field ends with its key. */
const field_of = (form: Element | null, key: string) =>
  key === '' ? null : form?.querySelector<HTMLElement>(`[id$="-${CSS.escape(key)}"]`);

/** The only control yet is the one that gives up, and the first key typed would press it. */
function focus_whole(opening: Event): void {
  opening.preventDefault();
  if (opening.target instanceof HTMLElement) opening.target.focus();
}
