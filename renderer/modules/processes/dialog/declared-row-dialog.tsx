/*
 * Lays out a declared process as a dialog, either through an import assistant loaded on demand or
 * through the standard layout. The standard one stacks the source picker, the process fields and
 * the rows in a scrolling body, with the error and the buttons fixed below it. Submitting leaves
 * through `onSubmit` and closing through `onOpenChange`, so whoever passes the props decides what
 * follows.
 */
import type { CSSProperties, SyntheticEvent } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { focus_first_field, go_on_with_enter } from '#renderer/ui/first-field.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { SignInAgainButton } from '#renderer/ui/sign-in-again.tsx';
import type { DeclaredRowDialogProps } from './form-props.ts';
import { type RowsForm, uses_assistant, visible_rows } from './form-rows.ts';
import { FormSource } from './form-source.tsx';
import { ProcessFieldsBlock } from './process-fields-block.tsx';
import { RowBlock } from './row-block.tsx';
import { RowFields } from './row-fields.tsx';
import { RowsTable } from './rows-table.tsx';

/**
 * Created once at module level: a lazy component made during a render would be a new type each
 * time and would remount the assistant.
 */
const ImportAssistantLayout = lazy_component(
  async () => (await import('./import-assistant-layout.tsx')).ImportAssistantLayout,
);

/** The form of a declared process. It keeps no state: values come in as props and user actions go out as callbacks. */
export function DeclaredRowDialog(form: DeclaredRowDialogProps) {
  const { rows_input } = form;
  // The assistant needs a rows table as well as the request for it. The test also narrows
  // `rows_input`, which is why it is passed again explicitly below: the spread form alone would
  // keep it optional for the type checker.
  if (!uses_assistant(form) || !rows_input?.table) return <StandardLayout form={form} />;
  return (
    <LazyBoundary fallback={null}>
      <ImportAssistantLayout form={{ ...form, rows_input }} />
    </LazyBoundary>
  );
}

function StandardLayout({ form }: { form: DeclaredRowDialogProps }) {
  const { slot, creation, file_input, rows_input, disabled, submit_disabled, onHelp } = form;
  const has_table = rows_input?.table !== undefined;
  // The custom property feeds the width from width_class. CSSProperties does not list such names,
  // hence the wider type.
  const style: CSSProperties & Record<'--lot-dialog-w', string | undefined> = {
    '--lot-dialog-w': has_table ? creation?.table?.width : undefined,
  };

  // The default is prevented before any test, so a submit that is then ignored does not reload the
  // page either. Both disabled flags are tested here as well as on the button.
  function submit(event: SyntheticEvent) {
    event.preventDefault();
    // React also delivers here the submit of a form inside a popover.
    if (event.target === event.currentTarget && !disabled && !submit_disabled) form.onSubmit();
  }

  // The custom focus handler is set only when `onHelp` is given; otherwise the dialog's own
  // initial focus applies. On the cancel button, `??` lets an explicit false in `cancel_disabled`
  // win over `disabled`, which `||` would not.
  return (
    <Dialog.Root open={form.open} onOpenChange={form.onOpenChange}>
      <Dialog.Content
        data-slot={slot}
        frame
        className={width_class(form)}
        style={style}
        onOpenAutoFocus={onHelp && focus_first_field}
      >
        <Dialog.Header>
          <Dialog.Title band>{form.title}</Dialog.Title>
          {creation?.help_label && onHelp && (
            <Button
              variant="icon"
              aria-label={creation.help_label}
              tooltip={creation.help_label}
              aria-expanded={creation.help_open ?? false}
              onClick={(event) => onHelp(event.currentTarget)}
            >
              <Icon.Help className="size-4" />
            </Button>
          )}
        </Dialog.Header>
        <form className="flex min-h-0 flex-1 flex-col" onSubmit={submit} onKeyDown={go_on_with_enter}>
          {/* With every field disabled, the keyboard could not scroll the body otherwise. */}
          <Dialog.Body className="*:shrink-0" tabIndex={disabled ? 0 : undefined}>
            <Dialog.Description data-slot={has_table ? `${slot}-batch-description` : `${slot}-description`}>
              {form.description}
            </Dialog.Description>
            {file_input && <FormSource form={form} input={file_input} />}
            <ProcessFieldsBlock form={form} />
            {rows_input && <Rows form={{ ...form, rows_input }} />}
          </Dialog.Body>
          {form.error && (
            // Outside the body, which scrolls: at the end of a long form the failure would be out of sight.
            <div className="shrink-0 px-(--dialog-body-gutter) pt-1 pb-3">
              <InlineAlert
                tone="error"
                slot={`${slot}-erreur`}
                action={form.on_sign_in && <SignInAgainButton onClick={form.on_sign_in} />}
              >
                <Message value={form.error} />
              </InlineAlert>
            </div>
          )}
          <Dialog.Footer className="justify-end">
            {creation?.footer && (
              <p data-slot={creation.footer_slot} className="min-w-0 flex-1 truncate text-small text-text-secondary">
                {creation.footer}
              </p>
            )}
            <Dialog.Close asChild>
              <Button size="sm" disabled={form.cancel_disabled ?? disabled}>
                {form.cancel_label}
              </Button>
            </Dialog.Close>
            <Button type="submit" variant="primary" size="sm" disabled={disabled || submit_disabled}>
              {form.submit_label}
            </Button>
          </Dialog.Footer>
        </form>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/**
 * Without a table the width is 48rem with a `creation` and 32rem without. With one, the declared
 * width is capped by the large dialog width. `--lot-dialog-w` is used only when both the rows
 * table and `creation.table` exist, the same condition under which StandardLayout sets it; an
 * unset variable would void the whole max-width.
 */
function width_class({ rows_input, creation }: DeclaredRowDialogProps): string {
  if (!rows_input?.table) return creation ? 'max-w-[48rem]' : 'max-w-[32rem]';
  return creation?.table ? 'max-w-[min(var(--dialog-large-w),var(--lot-dialog-w))]' : 'max-w-(--dialog-large-w)';
}

/**
 * With a table, the blocks below it are kept for rows that have something to tell or to settle,
 * and the fields are left out. Without one, each visible row gets its block and its fields.
 */
function Rows({ form }: { form: RowsForm }) {
  const { table, results, decisions, keys } = form.rows_input;
  // A row counts once it has a result, a reason or at least one choice; an empty list of choices
  // has length 0 and does not count. Of three rows where only the second is a duplicate with two
  // choices, just that one appears below the table.
  const has_news = (index: number) =>
    results?.[index] || decisions?.[index]?.reason || decisions?.[index]?.choices?.length;
  // Row keys are preferred to indices so that, when a row is removed, the following blocks keep
  // their own state instead of taking over their neighbour's.
  return (
    <>
      {table && <RowsTable form={form} table={table} />}
      {visible_rows(form)
        .filter(({ row_index }) => !table || has_news(row_index))
        .map(({ row_index, source_label }) => (
          <div key={keys?.[row_index] ?? row_index} className="flex flex-col gap-2">
            {source_label && <p className="font-medium text-small wrap-anywhere">{source_label}</p>}
            <RowBlock form={form} index={row_index} />
            {!table && <RowFields form={form} index={row_index} />}
          </div>
        ))}
    </>
  );
}
