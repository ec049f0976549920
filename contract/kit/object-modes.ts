import { z } from 'zod';
import { params_of } from './text-limits.ts';

export type Fields = z.core.$ZodLooseShape;

/**
 * The fields of an object, or a function that returns them. With a function they are built on first use, which keeps
 * unused contracts from slowing the start.
 */
export type FieldsOf<T extends Fields> = T | (() => T);

/** Undeclared keys are refused. `key_messages` replaces the message of the refusal for single keys. */
export function closed<const T extends Fields>(fields: FieldsOf<T>, key_messages: Record<string, string> = {}) {
  return object_of<T, z.core.$strict>(fields, NOTHING, (issue) => {
    if (issue.code !== 'unrecognized_keys') return undefined;
    const key = issue.keys.find((name) => Object.hasOwn(key_messages, name));
    return key === undefined ? undefined : key_messages[key];
  });
}

/** Undeclared keys are dropped. */
export function stripping<const T extends Fields>(fields: FieldsOf<T>) {
  return object_of<T, z.core.$strip>(fields);
}

/** Undeclared keys are kept as they are. */
export function open<const T extends Fields>(fields: FieldsOf<T>) {
  return object_of<T, z.core.$loose>(fields, ANYTHING);
}

const NOTHING = z.never();
const ANYTHING = z.unknown();

/** Zod's constructor loses the type of the fields; the first overload preserves it. */
function object_of<T extends Fields, C extends z.core.$ZodObjectConfig>(
  fields: FieldsOf<T>,
  catchall?: z.core.$ZodType,
  error?: z.core.$ZodErrorMap,
): z.ZodObject<T, C>;
function object_of(fields: FieldsOf<Fields>, catchall?: z.core.$ZodType, error?: z.core.$ZodErrorMap): z.ZodObject {
  if (!are_deferred(fields)) return new z.ZodObject({ type: 'object', shape: fields, catchall, error });
  const shape_of = once(fields);
  return new z.ZodObject({
    type: 'object',
    get shape() {
      return shape_of();
    },
    catchall,
    error,
  });
}

function are_deferred(fields: FieldsOf<Fields>): fields is () => Fields {
  return typeof fields === 'function';
}

function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}

export type Fault = { message?: string; code?: string };

/** A condition over a whole value. */
export type ValueRule<T> = { path?: PropertyKey[] } & (
  | ({ holds: (value: T) => boolean } & Fault)
  /** For a check that chooses its message itself. */
  | { fault_of: (value: T) => Fault | undefined }
  /** For one that can find several faults. */
  | { faults_of: (value: T) => Fault[] }
);

/**
 * Adds conditions on a whole value. They run only if every field is valid, and each failing one adds its own issue.
 * Pass all conditions in one call, since chained calls would suppress each other. Derive the object (`pick`, `extend`)
 * before adding them.
 */
export function with_rules<S extends z.ZodType>(schema: S, rules: ValueRule<z.output<S>>[]): S {
  return schema.superRefine(
    (value, context) => {
      for (const rule of rules) {
        for (const { message, code } of faults_found(rule, value)) {
          context.addIssue({ code: 'custom', message, path: rule.path ?? [], params: params_of(code), input: value });
        }
      }
    },
    { when: (payload) => payload.issues.length === 0 },
  );
}

function faults_found<T>(rule: ValueRule<T>, value: T): Fault[] {
  if ('faults_of' in rule) return rule.faults_of(value);
  if ('holds' in rule) return rule.holds(value) ? [] : [rule];
  const fault = rule.fault_of(value);
  return fault ? [fault] : [];
}
