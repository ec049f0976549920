/*
 * Describes one read call that answers seven kinds of question about where cell values come from
 * and which process runs wrote them. The mode field picks the request's shape, and the answer
 * repeats it, so both sides are unions discriminated by mode. The answers start from one shared
 * set of fields, which some modes narrow or extend. A flat variant of the request is computed from
 * the union itself, so a new mode or key reaches it without a second definition.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different_ids } from '#contract/kit/distinct.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { PROCESS_ID_TEXT, TIMESTAMP_WITH_OFFSET, UUID } from '#contract/kit/text-patterns.ts';
import {
  LatestProcessRun,
  PROCESS_CODE,
  PROCESS_VERSION,
  ProcessExecutionState,
  ProcessModelLines,
  ProcessRunSummary,
  ProvenanceRun,
  RecordRun,
} from './process-runs.ts';
import {
  AttributionRef,
  BOUNDED_TIMESTAMP,
  microseconds_of,
  PROVENANCE_LIMITS,
  PROVENANCE_UUID_PATTERN,
  SHOWN_TEXT,
  WRITING_CHANNEL,
} from './provenance-fields.ts';

const LIMITS = PROVENANCE_LIMITS;

/** A row of a table that keeps provenance. The table is identified by its manifest id. */
export const ProvenanceRecordTarget = closed(() => ({ table_id: UUID, row_id: UUID }));
export type ProvenanceRecordTarget = z.infer<typeof ProvenanceRecordTarget>;

export const CellProvenanceTarget = ProvenanceRecordTarget.extend({ field_id: UUID });
export type CellProvenanceTarget = z.infer<typeof CellProvenanceTarget>;

/**
 * The "runs" mode takes its record ids and its cursor in this form; the other modes use UUID for
 * theirs.
 */
const RUN_ID = text({ lower: true, pattern: PROVENANCE_UUID_PATTERN });
/**
 * Spread whole into three modes. "runs" borrows only the limit, because its cursor is a RUN_ID,
 * and "run" borrows only the cursor, because its pages go up to 200 with a default of 50.
 */
const PAGE = {
  limit: z.int().min(1).max(LIMITS.history).default(20),
  cursor: UUID.optional(),
};
/** Also asks which person wrote. */
const HUMAN = { include_human: z.boolean().optional() };

/**
 * Rules that span fields are added with with_rules, and the result must still expose its shape,
 * which the flat request reads. In "runs", a missing bound leaves the period open and equal bounds
 * pass; they are compared in microseconds, since a JavaScript Date would see two times within one
 * millisecond as equal. In "process_runs", a cursor is accepted with frames "all" and refused with
 * "models". Repeated ids are refused in records and row_ids.
 */
export const CellProvenanceRequest = z.discriminatedUnion('mode', [
  with_rules(
    closed(() => ({
      mode: z.literal('runs'),
      ...HUMAN,
      records: z.array(RUN_ID).min(1).max(LIMITS.run_records).optional(),
      process_id: PROCESS_ID_TEXT.optional(),
      from: BOUNDED_TIMESTAMP.optional(),
      to: BOUNDED_TIMESTAMP.optional(),
      limit: PAGE.limit,
      cursor: RUN_ID.optional(),
    })),
    [
      { path: ['records'], holds: ({ records }) => !records || all_different_ids(records) },
      { holds: ({ from, to }) => !from || !to || microseconds_of(from) <= microseconds_of(to) },
    ],
  ),
  closed(() => ({
    mode: z.literal('current'),
    ...HUMAN,
    targets: z.array(CellProvenanceTarget).min(1).max(LIMITS.targets),
  })),
  closed(() => ({ mode: z.literal('history'), ...HUMAN, target: CellProvenanceTarget, ...PAGE })),
  closed(() => ({
    mode: z.literal('run'),
    ...HUMAN,
    process_run_id: UUID,
    limit: z.int().min(1).max(200).default(50),
    cursor: PAGE.cursor,
  })),
  with_rules(
    closed(() => ({
      mode: z.literal('process_runs'),
      ...HUMAN,
      process_id: PROCESS_ID_TEXT,
      /** "models": only the models of the process, which have no further page. */
      frames: z.enum(['all', 'models']).default('all'),
      ...PAGE,
    })),
    [{ holds: ({ frames, cursor }) => frames === 'all' || cursor === undefined }],
  ),
  closed(() => ({ mode: z.literal('record_runs'), ...HUMAN, record: ProvenanceRecordTarget, ...PAGE })),
  with_rules(
    closed(() => ({
      mode: z.literal('records_latest'),
      ...HUMAN,
      table_id: UUID,
      row_ids: z.array(UUID).min(1).max(LIMITS.records),
    })),
    [{ path: ['row_ids'], holds: ({ row_ids }) => all_different_ids(row_ids), message: 'identifiant en double' }],
  ),
]);
export type CellProvenanceRequest = z.infer<typeof CellProvenanceRequest>;

/** The same request as one object with the keys of every mode, for callers that don't support unions. */
export const CellProvenanceFlatRequest = closed(() => ({
  ...keys_of_every_mode(),
  mode: z.enum(CellProvenanceRequest.options.flatMap(({ shape }) => [...shape.mode.values])),
}));
/**
 * Looser than the union: only mode is required and the rules across fields are not carried over,
 * so { mode: "history" } passes here without its target. Parse with CellProvenanceRequest before
 * relying on the combination. In the schema, mode comes after the spread to replace the optional
 * one collected there.
 */
export type CellProvenanceFlatRequest = z.infer<typeof CellProvenanceFlatRequest>;

/**
 * Gathers, for each key, the contracts that the modes give it and joins them into one optional
 * union. Being a function declaration, it is hoisted and can be called by the schema above it.
 */
function keys_of_every_mode(): Record<string, z.ZodType> {
  // A Set drops repeats by identity. process_id is optional in "runs" and required in
  // "process_runs", but both unwrap to the same PROCESS_ID_TEXT and count once, while limit keeps
  // two contracts because "run" has its own range.
  const contracts = new Map<string, Set<z.core.$ZodType>>();
  for (const { shape } of CellProvenanceRequest.options) {
    for (const [key, contract] of Object.entries<z.ZodType>(shape)) {
      // Set.add returns the set, so the same expression creates it at the first mode and extends
      // it at later ones.
      contracts.set(key, (contracts.get(key) ?? new Set()).add(always_there(contract)));
    }
  }
  // optional() wraps the whole union, so a key may be absent whichever mode is chosen.
  return Object.fromEntries([...contracts].map(([key, accepted]) => [key, z.union([...accepted]).optional()]));
}

/**
 * Takes off one optional or default layer. With its default left on, limit could be filled with
 * the 20 of "history" in a "run" request, whose own default is 50.
 */
function always_there(contract: z.ZodType): z.core.$ZodType {
  return contract instanceof z.ZodOptional || contract instanceof z.ZodDefault ? contract.unwrap() : contract;
}

/**
 * Null is a value in its own right here: a cell known to be empty differs from one whose value is
 * left out.
 */
export const ProvenanceScalar = z.union([SHOWN_TEXT, z.number(), z.boolean(), z.null()]);
export type ProvenanceScalar = z.infer<typeof ProvenanceScalar>;

/** Where one version of a cell's value comes from. */
export const ProvenanceCell = closed(() => ({
  target: CellProvenanceTarget,
  /** "unknown_legacy": written before provenance was kept. */
  provenance_state: z.enum(['known', 'unknown_legacy', 'missing', 'not_applicable']),
  value_state: z.enum(['included', 'not_included', 'truncated']),
  value: z.union([ProvenanceScalar, z.array(ProvenanceScalar).max(LIMITS.collection)]).optional(),
  version: z.int().min(1).nullable(),
  event_id: UUID.nullable(),
  written_at: TIMESTAMP_WITH_OFFSET.nullable(),
  /** Written by a person. */
  human: z.boolean().optional(),
  channel: WRITING_CHANNEL.nullable(),
  actor: AttributionRef,
  credential: AttributionRef,
  process_run: AttributionRef,
  audit: AttributionRef,
  approval: closed({ state: z.literal('unavailable') }),
  /** The cell still holds this version. */
  current: z.boolean(),
}));
/**
 * value is optional, so test value_state before reading undefined as an empty cell.
 */
export type ProvenanceCell = z.infer<typeof ProvenanceCell>;

/**
 * Accepts only []. Modes without such rows still send the key, so readers find an array in every
 * answer.
 */
const NOTHING = z.tuple([]);
/**
 * Accepts only {}, yet is written as a record like the runs of the other modes.
 */
const NO_RUNS = with_rules(z.record(UUID, ProvenanceRun), [{ holds: (runs) => Object.keys(runs).length === 0 }]);

/**
 * Spread first in each answer below. Keys written after the spread replace these, so moving it to
 * the end would undo the narrower versions.
 */
const READ = {
  cells: z.array(ProvenanceCell).max(LIMITS.targets),
  /** By id. */
  runs: z.record(UUID, ProvenanceRun),
  run_rows: z.array(ProvenanceRun).max(400),
  execution: z.array(ProcessExecutionState).max(200),
  /** Null on the last page. */
  next_cursor: UUID.nullable(),
  completeness: z.enum(['complete', 'partial', 'unknown', 'unsupported']),
  history_completeness: z.enum(['complete', 'partial', 'unknown']),
  resource: z.enum(['available', 'unavailable', 'unsupported']),
};

/**
 * These four modes share the common fields unchanged, so the answer's type alone does not tell
 * them apart; check mode.
 */
export const CellProvenanceRead = closed(() => ({
  ...READ,
  mode: z.enum(['current', 'history', 'run', 'record_runs']),
}));
export type CellProvenanceRead = z.infer<typeof CellProvenanceRead>;

/**
 * run_rows is narrowed from 400 to the history limit, the same ceiling that the request puts on
 * its page size.
 */
export const ProcessRunsRead = closed(() => ({
  ...READ,
  mode: z.literal('process_runs'),
  run_rows: z.array(ProvenanceRun).max(LIMITS.history),
  attested_process_id: PROCESS_CODE.nullable(),
  process_summary: ProcessRunSummary,
  model_lines: ProcessModelLines,
}));
export type ProcessRunsRead = z.infer<typeof ProcessRunsRead>;

/**
 * Runs are RecordRun here, not ProvenanceRun, and both completeness fields are fixed to "unknown",
 * so this mode can't claim that its list is whole.
 */
export const RunsRead = closed(() => ({
  ...READ,
  mode: z.literal('runs'),
  cells: NOTHING,
  runs: z.record(UUID, RecordRun),
  run_rows: z.array(RecordRun).max(LIMITS.history),
  execution: NOTHING,
  completeness: z.literal('unknown'),
  history_completeness: z.literal('unknown'),
  resource: z.literal('available'),
}));
export type RunsRead = z.infer<typeof RunsRead>;

/**
 * records has the same ceiling as the request's row_ids. next_cursor is inherited from READ,
 * although this mode's request takes no cursor.
 */
export const RecordsLatestRead = closed(() => ({
  ...READ,
  mode: z.literal('records_latest'),
  cells: NOTHING,
  runs: NO_RUNS,
  run_rows: NOTHING,
  execution: NOTHING,
  records: z.array(closed({ row_id: UUID, processes: z.array(LatestProcessRun).max(64) })).max(LIMITS.records),
  /** By process code. */
  current_versions: z.record(PROCESS_CODE, PROCESS_VERSION),
}));
export type RecordsLatestRead = z.infer<typeof RecordsLatestRead>;

/**
 * Zod rejects a union in which two options claim the same mode, so a new mode belongs to exactly
 * one answer, and to the request union as well.
 */
export const CellProvenanceResponse = z.discriminatedUnion('mode', [
  CellProvenanceRead,
  ProcessRunsRead,
  RecordsLatestRead,
  RunsRead,
]);
export type CellProvenanceResponse = z.infer<typeof CellProvenanceResponse>;

/**
 * Bound to the strict union, not to the flat request.
 */
export const CELL_PROVENANCE_CALL = define_call({
  path: 'settings-read/cell-provenance',
  request: CellProvenanceRequest,
  response: CellProvenanceResponse,
});
