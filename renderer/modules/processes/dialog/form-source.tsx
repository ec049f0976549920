/*
 * Draws the file input of a process form, then an optional button for adding text and an optional
 * notice. It holds no state: files, removals and clicks go straight to the callbacks of the
 * `input` it receives. The same drop zone serves the plain form and the assistant, and the test on
 * the form's rows decides which labels, limit and error text it gets.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { FileDropInput } from './file-drop-input.tsx';
import type { DeclaredRowDialogProps, FormFileInput } from './form-props.ts';
import { uses_assistant } from './form-rows.ts';

/** The drop zone of a form, with its typed text and its notice. */
export function FormSource({ form, input }: { form: DeclaredRowDialogProps; input: FormFileInput }) {
  const t = useTranslate();
  const { slot, creation } = form;
  const { add_text } = input;
  // The assistant swaps the visible file label for a drop label and a file limit. The aria label
  // is passed in both cases, so the input keeps its name when the visible label is left out.
  const assistant = uses_assistant(form);
  // Either flag locks the whole source. The text button below can also be locked by its own flag
  // while the drop zone stays open.
  const disabled = form.disabled || form.input_disabled;
  return (
    <>
      <FileDropInput
        slot={`${slot}-source`}
        input_id={`${slot}-file`}
        native_input={!input.text && !input.folder}
        file_label={assistant ? undefined : input.label}
        file_aria_label={input.label}
        browse_label={creation?.browse_label ?? input.label}
        directory_error={(assistant && creation?.directory_error) || t('core.file_input.directory_unsupported')}
        drop_label={assistant ? input.drop_label : undefined}
        file_limit={assistant ? input.file_limit : undefined}
        accept={input.accept}
        multiple={input.max_files > 1}
        disabled={disabled}
        onFiles={input.onChange}
        text={input.text}
        folder={input.folder}
        badges={form.rows_input?.table && creation?.table ? undefined : input.badges}
        onRemoveFile={input.onRemoveFile}
        remove_disabled={input.remove_disabled}
        remove_file_label={(name) => t('core.file_input.remove', { name })}
      />
      {add_text && (
        <Button size="sm" className="self-start" disabled={disabled || add_text.disabled} onClick={add_text.onClick}>
          {add_text.label}
        </Button>
      )}
      {input.notice && (
        <InlineAlert tone="info" slot={`${slot}-source-notice`}>
          {input.notice}
        </InlineAlert>
      )}
    </>
  );
}
