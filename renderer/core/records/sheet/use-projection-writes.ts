import { useQueryClient } from '@tanstack/react-query';
import { useLayoutEffect, useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { apply_list_edit } from '#renderer/app/clients/list-edits.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { field_writer_projection, write_projection_field } from '#renderer/core/processes/field-writers.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { row_as_seen } from '#renderer/core/views/model/field-descriptor.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import type { ProjectionConfirmation, ProjectionInputCheck } from './projection-checks.ts';

/** The sheet is read-only unless the five callbacks are all given. */
export type ProjectionWriteProps = {
  module_id: string;
  projection_id: string;
  row: Row;
  /** What the writer's inputs read from the context, and the record's key. */
  writer_context?: Row;
  writer_adapters?: WriterAdapters;
  valider_saisie?: (key: string, value: unknown) => ProjectionInputCheck;
  on_refus?: (motif: string | null) => void;
  /** Return the promise of the refresh: the next write of the sheet waits for it. */
  on_ecriture?: (result: unknown, context: Row) => unknown;
  on_erreur?: (error: Error | null) => void;
  /** Reads the record again: somebody else has changed it. The field itself shows the newer value. */
  on_conflit?: () => unknown;
  on_en_cours?: (running: boolean) => void;
};

type FieldWrite = {
  writer_id: string;
  key: string;
  value: unknown;
  context: Row;
  /** The record as the person saw it when they opened the field. */
  seen: Row;
};
export type PendingWrite = FieldWrite & { confirmation: ProjectionConfirmation };

/** The writes of one record's sheet. They run one at a time: a commit made during a write waits for its turn. */
export function useProjectionWrites(props: ProjectionWriteProps) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const [awaiting, set_awaiting] = useState<readonly PendingWrite[]>([]);
  const [running, set_running] = useState(false);
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  // `written` holds what the current series wrote, which the host's row and context may not show yet.
  const queue = useRef({ tail: Promise.resolve(true), length: 0, written: new Map<string, unknown>() }).current;

  function enqueue(task: () => Promise<boolean>): Promise<boolean> {
    // Only the first of a series clears the messages: a later one would hide why an earlier one failed.
    if (queue.length === 0) {
      props.on_erreur?.(null);
      props.on_refus?.(null);
    }
    queue.length += 1;
    const written = queue.tail
      .then(task)
      .catch((thrown) => {
        if (thrown instanceof ValueConflict) latest.current.on_conflit?.();
        else latest.current.on_erreur?.(as_error(thrown));
        throw thrown;
      })
      .finally(() => {
        queue.length -= 1;
        if (queue.length === 0) queue.written.clear();
      });
    queue.tail = written.catch(() => false);
    return written;
  }

  async function write({ writer_id, key, value, context, seen }: FieldWrite): Promise<boolean> {
    const { module_id, writer_adapters, on_en_cours } = latest.current;
    set_running(true);
    on_en_cours?.(true);
    try {
      const result = await write_projection_field(module_id, writer_id, context, key, value, writer_adapters, seen);
      queue.written.set(key, value);
      void client.invalidateQueries({ queryKey: keys.cellProvenance.root });
      // The value is written even if the host fails to refresh: the cell must not offer to send it again.
      await (async () => latest.current.on_ecriture?.(result, context))().catch((thrown) =>
        latest.current.on_erreur?.(as_error(thrown)),
      );
      return true;
    } finally {
      set_running(false);
      latest.current.on_en_cours?.(false);
    }
  }

  async function check_and_write(key: string, entered: unknown, record: Row): Promise<boolean> {
    const { module_id, projection_id, valider_saisie, on_refus, writer_context } = latest.current;
    // The record may have been read again while this commit waited: a list is then changed as it is now.
    const now = latest.current.row[key];
    const seen = record[key];
    const is_list_edit = is_list(entered) && is_list(seen) && is_list(now);
    const check = valider_saisie?.(
      key,
      is_list_edit ? apply_list_edit(now, { before: seen, after: entered }) : entered,
    );
    if (!check?.ok) {
      if (check?.motif) on_refus?.(check.motif);
      return !check?.motif;
    }

    const { field_writers } = get_projection(module_id, projection_id);
    const writer_id = field_writers ? field_writer_projection(module_id, projection_id, key) : projection_id;
    const is_process = get_projection(module_id, writer_id).writer?.operation === 'process';
    const row = with_written(latest.current.row, queue.written);
    if (!is_process && check.valeur === row[key]) return true;

    const given = is_process
      ? { ...row, ...check.contexte }
      : writer_context && with_written(writer_context, queue.written);
    if (!given) throw new Error("Contexte d'écrivain absent.");
    const context = is_process || field_writers ? { ...given, field_key: key } : given;
    const { valeur: value, confirmation } = check;
    const field_write = { writer_id, key, value, context, seen: with_written(record, queue.written) };
    if (!confirmation) return write(field_write);
    set_awaiting((list) => [...list, { ...field_write, confirmation }]);
    return true;
  }

  const [pending] = awaiting;
  const drop_pending = () => set_awaiting((list) => list.filter((entry) => entry !== pending));
  const confirming = useRef(false);
  return {
    running,
    pending,
    /** Resolves to false when the value was refused with a reason; rejects when its write failed. */
    commit(key: string, value: unknown, seen?: unknown) {
      const record = row_as_seen(props.row, key, seen);
      return enqueue(() => check_and_write(key, value, record));
    },
    async confirm() {
      if (!pending || confirming.current) return;
      confirming.current = true;
      const confirmed = { ...pending, context: { ...pending.context, revectoriser: true } };
      const written = await enqueue(() => write(confirmed)).catch(() => false);
      confirming.current = false;
      if (written) drop_pending();
    },
    dismiss() {
      if (!confirming.current) drop_pending();
    },
  };
}

/** Some writers send the other fields along: a waiting write must not set back the one before it. */
function with_written(values: Row, written: ReadonlyMap<string, unknown>): Row {
  return { ...values, ...Object.fromEntries([...written].filter(([key]) => Object.hasOwn(values, key))) };
}
