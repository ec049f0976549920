import { z } from 'zod';
import { NOTEBOOK_FIELD_TYPES } from '#contract/notebook/schema.ts';
import { cache_buster, read_cache_identity } from '#renderer/app/backend/cache-identity.ts';

const TEXT = z.string();

/** A table whose creation was begun, as its description stood. */
const UnfinishedTable = z.object({
  creation_key: TEXT,
  draft: z.object({
    name: TEXT,
    description: TEXT,
    classification_types: z.array(TEXT).readonly(),
    columns: z
      .array(
        z.object({
          id: TEXT,
          label: TEXT,
          field_type: z.enum([...NOTEBOOK_FIELD_TYPES, '']),
          is_required: z.boolean(),
          values: z.array(z.object({ id: TEXT, label: TEXT })).readonly(),
        }),
      )
      .readonly(),
  }),
  progress: z
    .object({
      table_id: TEXT,
      columns_created: z.number(),
      value_list: z.object({ id: TEXT, next_value: z.number() }).optional(),
      is_column_sent: z.boolean().optional(),
    })
    .optional(),
});
export type UnfinishedTable = z.infer<typeof UnfinishedTable>;

/** Nobody else who signs in to this window finds it. */
const storage_key = () => `unfinished-table:${cache_buster(read_cache_identity())}`;

/** Null forgets it. It lasts as long as the window, so that a reload in the middle leaves no table without its columns. */
export function keep_unfinished_table(table: UnfinishedTable | null): void {
  try {
    if (table) sessionStorage.setItem(storage_key(), JSON.stringify(table));
    else sessionStorage.removeItem(storage_key());
  } catch {
    // The storage is full or blocked: the creation goes on all the same, and the window asks before it closes.
  }
}

export function read_unfinished_table(): UnfinishedTable | undefined {
  try {
    return UnfinishedTable.safeParse(JSON.parse(sessionStorage.getItem(storage_key()) ?? 'null')).data;
  } catch {
    return undefined;
  }
}
