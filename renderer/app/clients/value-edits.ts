import { type RequestMarks, same_value, value_mark } from '#contract/kit/request-marks.ts';
import { is_unanswered, stored_values_for, ValueConflict, type Values } from '../errors/value-conflict.ts';
import { ATTEMPTS_MAX, has_failed, write_in_turn } from './list-edits.ts';

/** Values by the request's names: all that the call sends as the person has seen them, and those that they changed. */
export type ValuesEdit = {
  seen: Values;
  changes: Values;
  /** Makes what the editor takes from the stored values. By default it is the only change. */
  shown?: (stored: Values) => unknown;
  /** The back end stores these values in capitals, such as a VAT number. */
  in_capitals?: boolean;
  /**
   * For values that are stored whole, such as a list or an address: the changes again, made on what is stored. Throws a
   * `ValueConflict` if a colleague has changed the same part. Nobody has if the stored values are known to the person.
   */
  merged?: (stored: Values, is_known: boolean) => Values;
};

/** An edit that sends only what it changes of a record. What is undefined isn't sent. */
export function edit_of(record: Values, changes: Values): ValuesEdit {
  const names = Object.keys(changes).filter((name) => changes[name] !== undefined);
  return { seen: Object.fromEntries(names.map((name) => [name, record[name]])), changes };
}

/** Of the values that a form sends, those that are other ones than the person has seen. */
export const changed_values = (sent_values: Values, seen: Values): Values =>
  Object.fromEntries(
    Object.keys(seen).flatMap((name) => (same_value(sent_values[name], seen[name]) ? [] : [[name, sent_values[name]]])),
  );

/**
 * What the person knows of the values that their last edit has changed, by place and name. Without an answer, any value of
 * a series of corrections may be the stored one.
 */
const known_values = new Map<string, Record<string, unknown[]>>();

/**
 * Writes over values that a person has seen, and throws a `ValueConflict` if one of them is another by now. `write`
 * rejects, or returns `ok: false`, when the call fails. The edits of one `place`, such as a record's field, are sent one
 * after the other.
 */
export function replace_values<Result>(
  place: string,
  edit: ValuesEdit,
  write: (values: Values, marks: RequestMarks) => Promise<Result>,
): Promise<Result> {
  return write_in_turn(place, async () => {
    const known = values_known_by(edit, known_values.get(place));
    known_values.set(place, known);
    let { seen: base, changes } = edit;
    for (let attempt = 1; ; attempt += 1) {
      // Where nobody knows what was seen, the value replaces whatever is there.
      const is_seen = !Object.values(base).includes(undefined);
      const marks: RequestMarks = { replaced_value: is_seen ? await value_mark(base) : undefined };
      const written = write({ ...base, ...changes }, marks);
      if (!(await has_failed(written))) {
        known_values.set(place, values_known_by({ ...edit, seen: edit.changes }));
        return written;
      }
      const stored = stored_values_for(marks);
      // Asked again, the back end says whether it has the value already. Without a mark, it would replace a colleague's.
      if (attempt === 1 && is_seen && is_unanswered(marks)) continue;
      if (!stored || attempt === ATTEMPTS_MAX) return written;
      const is_all_known = Object.keys(edit.changes).every((name) => is_among(known[name], stored[name], edit));
      if (!is_all_known) known_values.delete(place);
      if (edit.merged) changes = edit.merged(stored, is_all_known);
      else if (!is_all_known) throw new ValueConflict(stored, shown_value(edit, stored));
      // A colleague has changed one of the other values that are sent along, and keeps it.
      base = stored;
    }
  });
}

function shown_value({ changes, shown }: ValuesEdit, stored: Values): unknown {
  if (shown) return shown(stored);
  const [name = ''] = Object.keys(changes);
  return stored[name] ?? null;
}

/** What an edit replaces and enters. If it corrects an entry that the person made just before, also what they knew then. */
function values_known_by(edit: ValuesEdit, before: Record<string, unknown[]> = {}): Record<string, unknown[]> {
  return Object.fromEntries(
    Object.entries(edit.changes).map(([name, entered]) => {
      const seen = edit.seen[name];
      const known = before[name] ?? [];
      return [name, [...(is_among(known, seen, edit) ? known : []), seen, entered]];
    }),
  );
}

function is_among(known: readonly unknown[] = [], value: unknown, { in_capitals }: ValuesEdit): boolean {
  const as_stored = (one: unknown) => (in_capitals && typeof one === 'string' ? one.toUpperCase() : one);
  return known.some((one) => same_value(as_stored(one), as_stored(value)));
}
