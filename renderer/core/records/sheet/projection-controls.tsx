/*
 * Connects a single value to a projection's writer, in two ways. The patch field turns what was
 * entered into writer inputs and hands them to the host, which does the writing; the process
 * dialog runs the writer itself once confirmed, then reports the result or the error. Both check
 * the declaration while rendering, so a projection without the matching writer throws before
 * anything can be entered.
 */
import { type HTMLInputTypeAttribute, type ReactNode, useRef, useState } from 'react';
import { outcome_of } from '#renderer/core/entities/entity-search.ts';
import { json_patch_inputs, write_projection_field } from '#renderer/core/processes/field-writers.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { assert_patch_field, assert_process_writer, type ProjectionConfirmation } from './projection-checks.ts';

type ProjectionField = { module_id: string; projection_id: string; field_key: string; value: unknown };

export type ProjectionPatchFieldProps = ProjectionField & {
  id?: string;
  descriptor: FieldDescriptor;
  disabled?: boolean;
  input_type?: HTMLInputTypeAttribute;
  rows?: number;
  placeholder?: string;
  title?: string;
  described_by?: string;
  /**
   * Applied to what was entered, before the patch is built from it.
   */
  transformer?: (value: unknown) => unknown;
  /**
   * Receives the writer's inputs by name, and the value that the person began with. What it returns goes back to the cell,
   * as for any commit.
   */
  on_patch: (patch: Record<string, Row>, seen?: unknown) => unknown;
};

/** A form field bound to a json_patch writer; it commits when it loses the focus. */
export function ProjectionPatchField(props: ProjectionPatchFieldProps) {
  const { module_id, projection_id, field_key, value, disabled = false, transformer, on_patch } = props;
  assert_patch_field(module_id, projection_id, field_key);

  function commit(entered: unknown, seen?: unknown) {
    if (disabled) return undefined;
    const patch = json_patch_inputs(module_id, projection_id, {
      [field_key]: transformer ? transformer(entered) : entered,
    });
    // An empty patch never reaches the host, and the cell then gets undefined as its result.
    return Object.keys(patch).length > 0 ? on_patch(patch, seen) : undefined;
  }

  // Keyed by field, so that a change of `field_key` mounts a new cell instead of reusing one that
  // belongs to another field.
  return (
    <FieldCell
      key={field_key}
      place="form"
      id={props.id}
      descriptor={props.descriptor}
      value={value}
      disabled={disabled}
      formInputType={props.input_type}
      formRows={props.rows}
      inputPlaceholder={props.placeholder}
      inputTitle={props.title}
      describedBy={props.described_by}
      onCommit={commit}
      commitOnBlur
    />
  );
}

export type ProjectionProcessDialogProps = ProjectionField &
  ProjectionConfirmation & {
    open: boolean;
    /**
     * Also called with false after a successful run.
     */
    on_open_change: (open: boolean) => void;
    context: Row;
    /** The record as the person has seen it: no other value is replaced. */
    seen?: Row;
    writer_adapters?: WriterAdapters;
    confirm_icon?: ReactNode;
    pending?: boolean;
    on_success: (result: unknown) => void;
    on_error: (error: Error) => void;
  };

/** Asks for a confirmation, then runs the projection's process writer. It stays open after a failure. */
export function ProjectionProcessDialog(props: ProjectionProcessDialogProps) {
  const {
    module_id,
    projection_id,
    context,
    field_key,
    value,
    writer_adapters,
    pending = false,
    on_open_change,
  } = props;
  assert_process_writer(module_id, projection_id);
  // The ref is what blocks a second run: `running` changes only at the next render, so two quick
  // clicks would both still read false. The state is there to redraw the dialog.
  const in_flight = useRef(false);
  const [running, set_running] = useState(false);

  async function run() {
    if (in_flight.current || pending) return;
    in_flight.current = true;
    set_running(true);
    // A failure comes back as an outcome instead of a throw, so the two resets below are reached
    // either way.
    const outcome = await outcome_of(() =>
      write_projection_field(module_id, projection_id, context, field_key, value, writer_adapters, props.seen),
    );
    in_flight.current = false;
    set_running(false);
    // Returning here skips the closing call, and with the ref already cleared the person can
    // confirm again.
    if (!outcome.ok) return props.on_error(as_error(outcome.error));
    props.on_success(outcome.value);
    on_open_change(false);
  }

  // Requests to open or close are dropped during a run; the closing after a success calls the host
  // directly and so passes this guard.
  return (
    <DestructiveConfirmDialog
      open={props.open}
      onOpenChange={(open) => in_flight.current || on_open_change(open)}
      title={props.title}
      description={props.description}
      details={props.details}
      confirmLabel={props.confirm_label}
      confirmPhrase={props.confirm_phrase}
      confirmIcon={props.confirm_icon}
      pending={pending || running}
      onConfirm={run}
    />
  );
}
