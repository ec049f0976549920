import type { ReactElement } from 'react';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { focus_first_field } from '#renderer/ui/first-field.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Popover } from '#renderer/ui/popover.tsx';

export type DeclaredRowPopoverFormProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  aria_label: string;
  submit_label: string;
  trigger: ReactElement;
  type_de_table: string;
  champs: readonly FieldDescriptor[];
  row: Row;
  /** Closing would lose something that the user has entered. */
  has_input: boolean;
  /** It cannot be dismissed meanwhile. */
  busy?: boolean;
  changer_brouillon: (key: string, value: unknown) => void;
  enregistrer: () => void;
  disabled?: boolean;
  error?: string | null;
  slot: string;
};

/** A small form under its trigger. The caller owns the values, the saving and its errors. */
export function DeclaredRowPopoverForm(props: DeclaredRowPopoverFormProps) {
  const { slot, disabled = false, error, has_input, busy, onOpenChange } = props;
  const { request_close, question } = useCloseQuestion({ has_input, busy, onClose: () => onOpenChange(false) });
  return (
    <Popover.Root open={props.open} onOpenChange={(open) => (open ? onOpenChange(true) : request_close())}>
      <Popover.Trigger asChild>{props.trigger}</Popover.Trigger>
      <Popover.Content
        align="end"
        aria-label={props.aria_label}
        data-slot={slot}
        onOpenAutoFocus={focus_first_field}
        className="flex max-h-(--radix-popover-content-available-height) w-[26rem] max-w-[calc(100vw-1rem)] flex-col gap-2 overflow-y-auto"
      >
        <Popover.Header>{props.title}</Popover.Header>
        <MetaFieldGroups
          regime="creation"
          typeDeTable={props.type_de_table}
          filetHaut={false}
          descriptors={props.champs}
          row={props.row}
          onCommit={props.changer_brouillon}
          disabled={disabled}
        />
        {error && (
          <InlineAlert tone="error" slot={`${slot}-erreur`}>
            {error}
          </InlineAlert>
        )}
        <Button
          type="button"
          variant="primary"
          size="sm"
          className="shrink-0 self-end"
          disabled={disabled}
          onClick={props.enregistrer}
        >
          {props.submit_label}
        </Button>
        {question}
      </Popover.Content>
    </Popover.Root>
  );
}
