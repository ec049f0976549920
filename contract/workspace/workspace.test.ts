/*
 * Tests the workspace schemas mostly at their edges: a value that just passes, next to one that
 * just fails. The constants at the top are valid samples that the tests spread and change, so one
 * that stops being valid breaks several tests at once. `issues_of` gives the problems that a
 * schema finds, and an empty list means that the value is accepted.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { ApprovalDecideRequest, ApprovalDecideResponse, ApprovalListRequest } from './approvals.ts';
import { CellProvenanceFlatRequest, CellProvenanceRequest, CellProvenanceResponse } from './cell-provenance.ts';
import { ConsultationEvent, MenuActionResponse, ObjectMenuActionRequest } from './journal-and-menu.ts';
import { AlertListRequest, MemberAlert } from './member-alerts.ts';
import { BOUNDED_TIMESTAMP } from './provenance-fields.ts';
import { SavedViewPinsResponse, SavedViewsResponse } from './saved-views.ts';

/**
 * Contains letters on purpose: `ID.toUpperCase()` is then a different string for the same UUID,
 * which the tests for duplicates rely on.
 */
const ID = 'aaaaaaaa-1111-4111-8111-111111111111';
/**
 * Has microseconds, which a JavaScript date would cut to 123 milliseconds.
 */
const NOW = '2026-01-31T10:00:00.123456+00:00';

/**
 * An opening needs true or false in `automatique`. For an exit it is the reverse: null passes and
 * false is refused.
 */
const OPENING = {
  action: 'consultation.ouverture',
  session_id: 's',
  module: 'documentation',
  cible: 'c',
  titre: 't',
  icone: null,
  automatique: false,
};
/**
 * Here `object_id` is the UUID of a saved view. A later test puts the id of a system view in its
 * place.
 */
const VIEW_GESTURE = { kind: 'view', object_id: ID, action_id: 'view-pin', pinned: true };
/**
 * The action is well-formed enough to be accepted, but parsing replaces it, as the last test
 * shows.
 */
const ALERT = {
  id: ID,
  company_id: ID,
  member_id: ID,
  module: 'dashboard',
  alert_type: 'dashboard.agent_action',
  payload: { audit_id: ID, action: 'Documents.delete' },
  created_at: NOW,
  read_at: null,
  dismissed_at: null,
};
const DECISION = {
  approvable_code: 'tag_equivalence',
  object_id: ID,
  decision: 'approve',
  confirmed: true,
  expected_proposed_label: 'Bail',
  expected_target_label: 'Baux',
};
/**
 * The form of an attribution that carries no id.
 */
const UNKNOWN = { state: 'unavailable' };
/**
 * The value is exactly at the limit of 4096 characters. Each emoji takes two UTF-16 units, so its
 * `length` is 8192, and it passes only because the limit counts characters.
 */
const CELL = {
  target: { table_id: ID, row_id: ID, field_id: ID },
  provenance_state: 'known',
  value_state: 'included',
  value: '😀'.repeat(4096),
  version: 1,
  event_id: null,
  written_at: NOW,
  channel: 'app',
  actor: UNKNOWN,
  credential: UNKNOWN,
  process_run: UNKNOWN,
  audit: UNKNOWN,
  approval: UNKNOWN,
  current: true,
};
const RUN = {
  id: ID,
  process_code: 'chunking',
  process_version: null,
  status: 'success',
  created_at: NOW,
  finished_at: NOW,
  channel: 'system',
  actor: UNKNOWN,
  credential: UNKNOWN,
  models: [],
  cost_status: 'unknown',
};
/**
 * What the modes of a read have in common. It has no `mode`, so each sample below adds one, with
 * the fields that the mode needs.
 */
const READ = {
  cells: [],
  runs: {},
  run_rows: [],
  execution: [],
  next_cursor: null,
  completeness: 'unknown',
  history_completeness: 'unknown',
  resource: 'available',
};
/**
 * `runs` is keyed by the id of the run.
 */
const HISTORY = { ...READ, mode: 'history', cells: [CELL], runs: { [ID]: RUN } };
const LATEST = { ...READ, mode: 'records_latest', records: [{ row_id: ID, processes: [] }], current_versions: {} };
const RECORD_RUN = { ...RUN, record: { table: 'documents', row_id: ID, label: null } };
/**
 * The same run stands in the map and in the list, and in this mode it carries its record.
 */
const RUNS = { ...READ, mode: 'runs', runs: { [ID]: RECORD_RUN }, run_rows: [RECORD_RUN] };

// Each row gives a name, a schema, an accepted value and the change that spoils it. The change is
// merged at the top level only, so a new `payload` or `cells` replaces the old one whole. In the
// row about the period, 11:00:00.123457+01:00 is 10:00:00.123457Z: the two ends are equal and
// pass, and an end one microsecond earlier is refused, though both fall in the same millisecond.
test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['an opening that nobody and nothing made', ConsultationEvent, OPENING, { automatique: null }],
  [
    'an exit that the application made',
    ConsultationEvent,
    { ...OPENING, action: 'consultation.sortie', automatique: null },
    { automatique: false },
  ],
  ['an event without its icon', ConsultationEvent, OPENING, { icone: undefined }],
  ['a gesture with an underscore', ObjectMenuActionRequest, VIEW_GESTURE, { action_id: 'view_pin' }],
  ['a gesture that was not accepted', MenuActionResponse, { accepted: true }, { accepted: false }],
  ['an alert of another module', MemberAlert, ALERT, { module: 'seo' }],
  ['an alert with a long action', MemberAlert, ALERT, { payload: { audit_id: ID, action: 'a'.repeat(81) } }],
  [
    'a notice with a content',
    MemberAlert,
    { ...ALERT, alert_type: 'dashboard.used_by', payload: {} },
    { payload: { audit_id: ID } },
  ],
  ['an unconfirmed decision', ApprovalDecideRequest, DECISION, { confirmed: false }],
  ['a decision on a nameless proposal', ApprovalDecideRequest, DECISION, { expected_target_label: '' }],
  [
    'a decision that changed nothing',
    ApprovalDecideResponse,
    { object_id: ID, status: 'rejected' },
    { status: 'proposed' },
  ],
  ['201 cells', CellProvenanceRequest, { mode: 'current', targets: cells(200) }, { targets: cells(201) }],
  [
    'a further page of models',
    CellProvenanceRequest,
    { mode: 'process_runs', process_id: 'chunking', frames: 'models' },
    { cursor: ID },
  ],
  [
    'the same record twice',
    CellProvenanceRequest,
    { mode: 'runs', records: [ID] },
    { records: [ID, ID.toUpperCase()] },
  ],
  [
    'a period that ends a microsecond before it begins',
    CellProvenanceRequest,
    { mode: 'runs', from: '2026-01-31T11:00:00.123457+01:00', to: '2026-01-31T10:00:00.123457Z' },
    { to: '2026-01-31T10:00:00.123456Z' },
  ],
  ['a long text in a cell', CellProvenanceResponse, HISTORY, { cells: [{ ...CELL, value: '😀'.repeat(4097) }] }],
  ['401 runs', CellProvenanceResponse, HISTORY, { run_rows: Array(401).fill(RUN) }],
  ['a run among the latest states of records', CellProvenanceResponse, LATEST, { runs: { [ID]: RUN } }],
  ['a cell among runs', CellProvenanceResponse, RUNS, { cells: [CELL] }],
])('refuses %s', (_, schema, accepted, change) => {
  // The unchanged value has to pass first, or the refusal below could come from a bad sample
  // instead of the change.
  expect(issues_of(schema, accepted)).toEqual([]);
  // Exactly one issue, so that the change breaks the rule in question and nothing else.
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

/**
 * Repeats one target, so the accepted list of 200 also shows that the same cell may be asked for
 * twice.
 */
function cells(count: number) {
  return Array.from({ length: count }, () => CELL.target);
}

test('rows asked for twice are refused with their message', () => {
  // The ids differ only in case, and must count as the same row.
  const request = { mode: 'records_latest', table_id: ID, row_ids: [ID, ID.toUpperCase()] };
  expect(issues_of(CellProvenanceRequest, request)).toMatchObject([{ message: 'identifiant en double' }]);
});

// Both ends are included. 14:00 at +14:00 on 1 January 2100 is midnight UTC, the last instant
// allowed. One microsecond before 1970 comes out as -1,000,000 + 999,999 = -1, and is refused. 29
// February 2026 fits the pattern but isn't a date, while 24:00, +14:30 and a time without seconds
// fail the pattern itself.
test.each([
  ['1970-01-01T00:00:00Z', true],
  ['1969-12-31T23:59:59.999999Z', false],
  ['2100-01-01T14:00:00+14:00', true],
  ['2100-01-01T00:00:00.000001Z', false],
  ['2026-02-29T00:00:00Z', false],
  ['2026-01-31T24:00:00Z', false],
  ['2026-01-31T00:00:00+14:30', false],
  ['2026-01-31T00:00Z', false],
])('%s can bound a period: %s', (timestamp, accepted) => {
  expect(BOUNDED_TIMESTAMP.safeParse(timestamp).success).toBe(accepted);
});

// `limit` and `targets` are accepted beside the mode "run", and the result equals the input, so no
// default was added. The limit on `limit` still holds: 200 passes and 201 doesn't.
test('the flat form of a provenance read takes the keys of every mode and fills in none', () => {
  const request = { mode: 'run', limit: 200, targets: [CELL.target] };
  expect(CellProvenanceFlatRequest.parse(request)).toEqual(request);
  expect(issues_of(CellProvenanceFlatRequest, { mode: 'runs', limit: 201 })).toHaveLength(1);
});

test.each([
  ['system:documents:table', true],
  ['system:settings:mcp-tools:defaut', true],
  ['system:module_columns:seo.sites:widget-timeline-created_at', true],
  ['system:documents:1er', false],
  ['system:documents', false],
  ['documents:table', false],
])('the view %s can be pinned: %s', (system_view_id, accepted) => {
  // `pinned: false` is allowed here because a system view can be unpinned by hand.
  const pin = { view_id: null, system_view_id, pinned: false };
  expect(issues_of(SavedViewPinsResponse, [pin])).toHaveLength(accepted ? 0 : 1);
  // The pin and the menu gesture must agree on which ids are valid, or a view could be pinned by a
  // gesture and then be refused when the pins are read.
  expect(issues_of(ObjectMenuActionRequest, { ...VIEW_GESTURE, object_id: system_view_id })).toHaveLength(
    accepted ? 0 : 1,
  );
});

test('pins are bounded by source, and a saved view is pinned or has no entry', () => {
  const system = { view_id: null, system_view_id: 'system:documents:table', pinned: true };
  // Exactly 1000 saved and 200 system pins, both at their limit. `fill` repeats one object, so
  // equal pins aren't refused as duplicates.
  const pins = [...Array(1000).fill({ view_id: ID }), ...Array(200).fill(system)];
  expect(issues_of(SavedViewPinsResponse, pins)).toEqual([]);
  expect(issues_of(SavedViewPinsResponse, [...pins, system])).toMatchObject([
    { message: 'too many pins for one source' },
  ]);
  // Fits neither shape of the union, which still counts as one issue.
  expect(issues_of(SavedViewPinsResponse, [{ view_id: ID, pinned: false }])).toHaveLength(1);
  // A pin can't name a saved view and a system view at once.
  expect(issues_of(SavedViewPinsResponse, [{ ...system, view_id: ID }])).toHaveLength(1);
});

test('requests are filled in, saved views keep every key, and an odd action is not shown', () => {
  expect(AlertListRequest.parse({})).toEqual({ limit: 50, offset: 0, include_dismissed: false });
  expect(ApprovalListRequest.parse({})).toEqual({ status: 'proposed', limit: 50, offset: 0, count_only: false });
  // Blanks are trimmed, so a reason made only of spaces becomes an empty string and isn't refused.
  expect(ApprovalDecideRequest.parse({ ...DECISION, reason: '  ' }).reason).toBe('');
  expect(SavedViewsResponse.parse([{ id: ID, name: 'Baux' }])).toEqual([{ id: ID, name: 'Baux' }]);
  // An action that can't be shown is replaced, so the alert itself stays readable.
  expect(MemberAlert.parse(ALERT).payload).toEqual({ audit_id: ID, action: 'action_non_affichable' });
});
