/*
 * Lays out the dialog of a batch import as one form: source, process fields and row tables in the
 * body, actions in the footer, and an inspector host around them. The only state kept here is the
 * active row; everything else is read from `form` and goes back through its callbacks. Both the
 * tables and the footer's button for undecided rows change the active row through the same guard,
 * which first looks for a half-typed input. Submitting goes through one handler, and the keyboard
 * and focus helpers at the end keep Enter from sending the batch too early.
 */
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { ASSISTANT_DIALOG_SIZE_CLASSES, ASSISTANT_INSPECTOR_SPLIT } from '#renderer/core/processes/dialog-layout.ts';
import { LocalInspectorHost } from '#renderer/core/records/inspector/local-inspector.tsx';
import { find_unreadable_input } from '#renderer/core/views/cells/input-fault.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { LiveRegion } from '#renderer/ui/live-region.tsx';
import { row_key, undecided_rows } from './assistant-rows.ts';
import { type ActiveRow, AssistantWidgets } from './assistant-widgets.tsx';
import { type RowsForm, visible_rows } from './form-rows.ts';
import { FormSource } from './form-source.tsx';
import { ProcessFieldsBlock } from './process-fields-block.tsx';

/**
 * Matches by prefix, so each browse button whose slot starts with these words counts, whatever
 * follows them.
 */
const BROWSE_SELECTOR = '[data-slot^="process-browse"]';

/** The form of a batch import: the drop zone, the processes and the files, beside an inspector for the active row. */
export function ImportAssistantLayout({ form }: { form: RowsForm }) {
  const t = useTranslate();
  const { slot, creation, file_input, disabled, submit_disabled } = form;
  // An explicit `cancel_disabled: false` keeps the dialog closable while the form is disabled;
  // only when it is left undefined does closing follow `disabled`.
  const cannot_close = form.cancel_disabled ?? disabled;
  const [active, set_active] = useState<ActiveRow>();
  const undecided = undecided_rows(form, visible_rows(form));
  // The footer button opens this row, so each decision that removes a row from the list moves the
  // button on to the next one. With an empty list it is undefined and the button isn't drawn.
  const [first_undecided] = undecided;
  const form_element = useRef<HTMLFormElement>(null);
  const footer = useFocusAfterFiles(disabled);

  /** The inspector shows one row at a time: a date that is half typed there is finished first. */
  function activate(row: ActiveRow) {
    // The search covers the whole form, the inspector included, because both stand inside the same
    // form element. When it finds an input, the active row stays as it was and the user lands on
    // what needs finishing.
    const unreadable = find_unreadable_input(form_element.current);
    if (unreadable) unreadable.focus();
    else set_active(row);
  }

  function submit(event: SyntheticEvent) {
    // Runs before the test below, so that a submit that is turned down, or that comes from a
    // nested form, doesn't make the browser load a page either.
    event.preventDefault();
    // React also delivers here the submit of a form inside a popover.
    if (event.target === event.currentTarget && !disabled && !submit_disabled) form.onSubmit();
  }

  return (
    <Dialog.Root open={form.open} onOpenChange={form.onOpenChange}>
      <Dialog.Content data-slot={slot} flush frame className={ASSISTANT_DIALOG_SIZE_CLASSES}>
        <Dialog.Description data-slot={`${slot}-batch-description`} className="sr-only">
          {form.description}
        </Dialog.Description>
        {creation?.announcement && (
          <LiveRegion atomic slot={`${slot}-annonce`} className="sr-only">
            <span key={creation.announcement.id}>{creation.announcement.text}</span>
          </LiveRegion>
        )}
        <form ref={form_element} className="flex min-h-0 flex-1" onSubmit={submit} onKeyDown={stay_on_enter}>
          <LocalInspectorHost resizable split={ASSISTANT_INSPECTOR_SPLIT}>
            <Dialog.Header compact>
              <Dialog.Title band>{form.title}</Dialog.Title>
              <Dialog.Close asChild>
                <Button variant="icon" aria-label={t('core.common.close')} disabled={cannot_close}>
                  <Icon.X className="size-4" />
                </Button>
              </Dialog.Close>
            </Dialog.Header>
            <Dialog.Body className="flex-1 *:shrink-0">
              {file_input && <FormSource form={form} input={file_input} />}
              <ProcessFieldsBlock form={form} />
              <AssistantWidgets form={form} active={active} onActivate={activate} />
              {form.error && (
                <InlineAlert tone="error" slot={`${slot}-erreur`}>
                  <Message value={form.error} />
                </InlineAlert>
              )}
            </Dialog.Body>
            <Dialog.Footer ref={footer} tabIndex={-1} className="justify-end -outline-offset-2">
              {creation?.footer && (
                <p
                  data-slot={creation.footer_slot}
                  title={typeof creation.footer === 'string' ? creation.footer : undefined}
                  className="min-w-0 flex-1 truncate text-small text-text-secondary"
                >
                  {creation.footer}
                </p>
              )}
              {first_undecided && (
                <Button
                  variant="tertiary"
                  size="sm"
                  data-slot={`${slot}-undecided`}
                  onClick={() => activate({ widget: 'fichiers', id: row_key(form, first_undecided.row_index) })}
                >
                  {t('core.creation_panel.undecided_count', { count: undecided.length })}
                </Button>
              )}
              <Dialog.Close asChild>
                <Button size="sm" disabled={cannot_close}>
                  {form.cancel_label}
                </Button>
              </Dialog.Close>
              <Button type="submit" variant="primary" size="sm" disabled={disabled || submit_disabled}>
                {form.submit_label}
              </Button>
            </Dialog.Footer>
          </LocalInspectorHost>
        </form>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/**
 * Once the chosen files are checked, the focus goes from the button that chose them to the footer. All rows stand between
 * them, and the footer says what is left to do. It doesn't go to the submit button, which a second Enter would then press.
 */
function useFocusAfterFiles(is_checking: boolean | undefined) {
  // The footer has a `tabIndex` of -1: this hook can focus it, but it isn't a stop for the Tab
  // key.
  const footer = useRef<HTMLDivElement>(null);
  // A ref and not a state: remembering the previous value must not cause another render.
  const was_checking = useRef(false);
  useEffect(() => {
    // Only the step from checking to not checking counts. With the flag going false, true, false,
    // the focus moves at the last step, and only if a browse button still has it; a user who has
    // gone elsewhere meanwhile is left there.
    if (was_checking.current && !is_checking && document.activeElement?.matches(BROWSE_SELECTOR))
      footer.current?.focus();
    // Stored after the test, which needs the value of the previous run. An undefined flag counts
    // as not checking.
    was_checking.current = is_checking === true;
  }, [is_checking]);
  return footer;
}

/** In a field of one file, Enter must not send the whole batch. */
function stay_on_enter(event: KeyboardEvent) {
  // A textarea or a button isn't an `HTMLInputElement`, so Enter keeps its usual effect there.
  // Preventing the default on keydown is what stops the browser's implicit submit.
  if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault();
}
