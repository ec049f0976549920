import { sha256_hex } from './sha256-hex.ts';

/** What the page says about a request, beside its body. A back end that doesn't read it serves all the same. */
export type RequestMarks = {
  /** A form draws one random key, and sends it with each attempt to create its record. */
  creation_key?: string;
  /** SHA-256 of the text that this one replaces, as the person has seen it. */
  replaced_text?: string;
  /** `value_mark` of the value that this one replaces, as the person has seen it. Lists are sorted first. */
  replaced_value?: string;
  /** The open window. Its own changes are no news to it. */
  page?: string;
};

/**
 * The client library sends this header with every call. Before a page of another origin may send one that the back end
 * doesn't know, the browser refuses the whole request: the page must have no header of its own.
 */
export const MARKS_HEADER = 'X-Client-Info';

export function mark_headers(marks: RequestMarks): Record<string, string> {
  const written = Object.entries(marks).flatMap(([name, value]) => (value ? [`${name}=${value}`] : []));
  return written.length > 0 ? { [MARKS_HEADER]: ['zelu', ...written].join('; ') } : {};
}

export function read_marks(headers: Headers): RequestMarks {
  const text = headers.get(MARKS_HEADER) ?? '';
  // bounded: a header
  const value_of = (name: keyof RequestMarks) => new RegExp(`\\b${name}=([\\w-]+)`).exec(text)?.[1];
  return {
    creation_key: value_of('creation_key'),
    replaced_text: value_of('replaced_text'),
    replaced_value: value_of('replaced_value'),
    page: value_of('page'),
  };
}

/** Tells a value from any other. Undefined where the platform cannot hash. */
export async function value_mark(value: unknown): Promise<string | undefined> {
  return (await sha256_hex(new TextEncoder().encode(stable_json(value)))) ?? undefined;
}

/** The order of an object's keys doesn't count; that of a list does. */
export const stable_json = (value: unknown) => JSON.stringify(value ?? null, with_sorted_keys);

function with_sorted_keys(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)));
}
