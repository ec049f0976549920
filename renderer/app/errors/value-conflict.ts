import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { CapabilityError, make_capability_error } from './capability-error.ts';

/** By the request's names for them. */
export type Values = Readonly<Record<string, unknown>>;

/** Somebody has changed a value since the person who would replace it has seen it. Nothing was written. */
export class ValueConflict extends CapabilityError {
  /** The values as they are stored now. */
  readonly stored: Values;
  /** The one that the person has edited, as their editor takes it. */
  readonly value: unknown;

  constructor(stored: Values, value: unknown, message: TextKey = 'app.errors.value_changed') {
    super(make_capability_error('content_conflict', describe_message(message)));
    this.name = 'ValueConflict';
    this.stored = stored;
    this.value = value;
  }

  /** The same, for the editor of one of the values. */
  about(name: string): ValueConflict {
    return name in this.stored ? new ValueConflict(this.stored, this.stored[name] ?? null) : this;
  }
}

const stored_values = new WeakMap<RequestMarks, unknown>();

/** Every client words its refusals in its own way, so what a refusal says of the stored value is kept with its marks. */
export function note_stored_value(marks: RequestMarks | undefined, details: unknown): void {
  const said: unknown = typeof details === 'string' ? read_json(details) : details;
  if (marks && typeof said === 'object' && said !== null && 'stored_value' in said) {
    stored_values.set(marks, said.stored_value);
  }
}

/** The values that a refused call would have replaced; undefined if it was refused for another reason. */
export function stored_values_for(marks: RequestMarks): Values | undefined {
  const stored = stored_values.get(marks);
  return typeof stored === 'object' && stored !== null && !Array.isArray(stored) ? { ...stored } : undefined;
}

const unanswered = new WeakSet<RequestMarks>();

export const note_no_answer = (marks: RequestMarks | undefined) => void (marks && unanswered.add(marks));

/** Whether a failed call may have been carried out, and only its answer lost. */
export const is_unanswered = (marks: RequestMarks) => unanswered.has(marks);

function read_json(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // The details of a database error are a sentence.
    return undefined;
  }
}
