import { sha256_hex } from './sha256-hex.ts';

/** What the page says about a request, beside its body. A back end that doesn't read it serves all the same. */
export type RequestMarks = {
  /** A form draws one random key, and sends it with each attempt to create its record. */
  creation_key?: string;
  /** SHA-256 of the text that this one replaces, as the person has seen it. */
  replaced_text?: string;
  /** `value_mark` of the value that this one replaces, as the person has seen it. Lists are sorted first. */
  replaced_value?: string;
  /** "yes" when nobody chose the role of an invitation: whoever is a member or invited already keeps theirs. */
  keeps_role?: string;
  /** The id of the site whose address the person has corrected: the call itself knows a site by its address. */
  site?: string;
  /** The open window. Its own changes are no news to it. */
  page?: string;
};

/**
 * The client library sends this header with every call. Before a page of another origin may send one that the back end
 * doesn't know, the browser refuses the whole request: the page must have no header of its own.
 */
export const MARKS_HEADER = 'X-Client-Info';

const written_marks = new WeakMap<Record<string, string>, RequestMarks>();

export function mark_headers(marks: RequestMarks): Record<string, string> {
  const written = Object.entries(marks).flatMap(([name, value]) => (value ? [`${name}=${value}`] : []));
  const headers: Record<string, string> = written.length > 0 ? { [MARKS_HEADER]: ['zelu', ...written].join('; ') } : {};
  written_marks.set(headers, marks);
  return headers;
}

/** The object that these headers were made of: whoever sent it may be waiting for what the refusal says about it. */
export const marks_in = (headers: Record<string, string> = {}) => written_marks.get(headers);

export function read_marks(headers: Headers): RequestMarks {
  const text = headers.get(MARKS_HEADER) ?? '';
  // bounded: a header
  const value_of = (name: keyof RequestMarks) => new RegExp(`\\b${name}=([\\w-]+)`).exec(text)?.[1];
  return {
    creation_key: value_of('creation_key'),
    replaced_text: value_of('replaced_text'),
    replaced_value: value_of('replaced_value'),
    keeps_role: value_of('keeps_role'),
    site: value_of('site'),
    page: value_of('page'),
  };
}

/**
 * Tells a value from any other, but not from the forms in which it is shown or sent: blanks around a text and line ends
 * don't count, and nothing is the same as an empty text. Undefined where the platform cannot hash.
 */
export async function value_mark(value: unknown): Promise<string | undefined> {
  return (await sha256_hex(new TextEncoder().encode(plain_json(value)))) ?? undefined;
}

/** Whether two values have the same mark. */
export const same_value = (one: unknown, other: unknown) => plain_json(one) === plain_json(other);

const plain_json = (value: unknown) => JSON.stringify(value ?? null, in_plain_form);

function in_plain_form(key: string, value: unknown): unknown {
  if (typeof value === 'string') return value.replaceAll('\r\n', '\n').trim() || null;
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  const filled = Object.entries(value).filter(([, part]) => (part ?? '') !== '');
  return with_sorted_keys(key, Object.fromEntries(filled));
}

/** The order of an object's keys doesn't count; that of a list does. */
export const sorted_json = (value: unknown) => JSON.stringify(value ?? null, with_sorted_keys);

function with_sorted_keys(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)));
}
