import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';

/** Where a verb is available: the screens, the HTTP API, or MCP. */
export const VERB_FACADES = ['ui', 'api', 'mcp'] as const;

export const VERB_NAME = text({ pattern: /^[a-z0-9_]+$/ });
const FIELD_NAME = text({ pattern: /^[a-z][a-z0-9_]*$/ });

export const VerbRecordExecution = closed(() => ({
  /** What the user confirms before the run. */
  confirmation: z.enum(['none', 'cost', 'destructive']),
  /** The request field that receives the record's id. */
  row_argument: FIELD_NAME,
  record_table: FIELD_NAME,
  fixed_inputs: z.record(z.string(), z.union([z.string(), z.boolean(), z.number()])).optional(),
}));
export type VerbRecordExecution = z.infer<typeof VerbRecordExecution>;

export const VerbEntry = closed(() => ({
  verbe: VERB_NAME,
  /** The code under which the back end knows the operation. */
  capacite: text({ min: 1 }),
  /** A write, a read that fills a screen, a read after a user action, or a read for agents. */
  classe: z.enum(['ecriture', 'affichage', 'geste', 'observee']),
  /** Null when no screen offers it. Otherwise the published name of the call, which need not be a function here. */
  ui: text({ min: 1 }).nullable(),
  /** The edge function and its operation; null when a procedure of the database carries it out. */
  api: text({ pattern: /^[a-z0-9-]+(\/[a-z0-9-]+)?$/ }).nullable(),
  /** The tool that offers it to agents. */
  mcp: text({ min: 1 }).nullable(),
  record_execution: VerbRecordExecution.optional(),
}));
export type VerbEntry = z.infer<typeof VerbEntry>;
