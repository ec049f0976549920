import { z } from 'zod';
import type { Operation } from '#backend/http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';
import { NOWHERE, sample } from './sample-request.ts';

type Schema = z.core.JSONSchema.JSONSchema;

/** Text that doesn't compress, so that it overflows an index entry. */
const noise = (length: number, first: number, range: number) =>
  Array.from({ length }, (_, index) =>
    String.fromCodePoint(first + (Math.floor(Math.sin(index) * 1e6 + 1e6) % range)),
  ).join('');

/** The usual length limits, longest first. A field gets the longest text of each kind that its contract takes. */
const LENGTHS = [20_000, 4000, 2000, 1000, 500, 256, 200, 120, 100, 64, 32];
const long = (make: (length: number) => string) => LENGTHS.map(make);

/** Each inner list holds alternatives, of which the first that the contract accepts is sent. */
const TEXTS: unknown[][] = [
  [''],
  ['a\0b'],
  ['a\ud83d'],
  [`'"\\%_(:*&|!\n\u200b`],
  ['constructor'],
  ['0000-01-01', '0000-01-01T00:00:00Z'],
  ['2026-02-30', '2026-02-30T25:00:00+99:99'],
  ['9'.repeat(30)],
  long((length) => noise(length, 97, 26)),
  long((length) => noise(length, 0x4e00, 20_000)),
  long((length) => noise(length / 2, 0x1f600, 64)),
  // This one character becomes eighteen when a text is normalised.
  long((length) => 'ﷺ'.repeat(length)),
];
const TIMES: unknown[][] = [['0000-01-01T00:00:00Z'], ['2026-01-01T00:00:00+23:59']];
const NUMBERS: unknown[][] = [[-1], [0], [0.5], [2 ** 31], [1e308, Number.MAX_SAFE_INTEGER]];
const nested = (depth: number): unknown => JSON.parse(`${'['.repeat(depth)}${']'.repeat(depth)}`);
const SHAPES: unknown[][] = [[null], [[]], [{}], [nested(50)], [{ constructor: [null] }], [true]];

type Field = { path: (string | number)[]; values: unknown[][]; parents: unknown[] };

/**
 * Requests that the operation's contract accepts although one field holds an awkward value, for every field that the
 * contract knows, optional and nested ones included. `valid` is the request that they are varied from.
 */
export function hostile_requests(operation: Operation, valid: unknown): unknown[] {
  const schema = z.toJSONSchema(operation.request, { io: 'input', unrepresentable: 'any' });
  const requests = new Map<string, unknown>();
  for (const field of fields_of(schema, [], [])) {
    for (const alternatives of field.values) {
      for (const value of alternatives) {
        const request = with_value(valid, field, 0, value);
        if (!is_accepted(operation, request)) continue;
        requests.set(JSON.stringify(request), request);
        break;
      }
    }
  }
  return [...requests.values()];
}

function is_accepted({ request: contract, body_action }: Operation, request: unknown): boolean {
  const { action: _action, ...fields } = Object(request);
  return contract.safeParse(body_action ? fields : request).success;
}

/** `parents` holds a valid value for each step of the path, for requests that lack that step. */
function fields_of(schema: Schema | boolean | undefined, path: Field['path'], parents: unknown[]): Field[] {
  if (typeof schema !== 'object') return [];
  const forms = Array.isArray(schema.type)
    ? schema.type.map((type) => ({ ...schema, type }))
    : (schema.anyOf ?? schema.oneOf);
  if (forms) return forms.flatMap((form) => fields_of(form, path, parents));
  const inside = (step: string | number, part: Schema | boolean | undefined) =>
    fields_of(part, [...path, step], [...parents, sample(schema)]);
  const parts = [
    ...Object.entries(schema.properties ?? {}).flatMap(([key, part]) => inside(key, part)),
    ...inside('nom', schema.additionalProperties),
    ...inside(0, Array.isArray(schema.items) ? schema.items[0] : schema.items),
  ];
  return path.length === 0 ? parts : [{ path, values: values_for(schema), parents }, ...parts];
}

function values_for(schema: Schema): unknown[][] {
  if (schema.enum) return schema.enum.map((value) => [value]);
  if (schema.format === 'uuid') return [[FOREIGN_ID], [FOREIGN_ID.toUpperCase()], [NOWHERE]];
  if (schema.type === 'string') return [...TEXTS, ...TIMES];
  if (schema.type === 'integer' || schema.type === 'number') return NUMBERS;
  return schema.type === undefined ? [...TEXTS, ...NUMBERS, ...SHAPES] : [...SHAPES, [false]];
}

function with_value(holder: unknown, field: Field, depth: number, value: unknown): unknown {
  const step = field.path[depth];
  if (step === undefined) return value;
  const known = Object(holder ?? field.parents[depth]);
  const changed = with_value(known[step], field, depth + 1, value);
  return typeof step === 'number' ? [changed] : { ...known, [step]: changed };
}
