import { RestError } from './rest-error.ts';

/** One column to return, or the columns of a row that this one refers to. */
export type Selected = { column: string } | { embed: string; is_inner: boolean; columns: string[] };

export type Filter = {
  /** Set when the condition is about an embedded row. */
  embed?: string;
  column: string;
  is_negated: boolean;
  test:
    | { kind: 'eq'; value: string }
    | { kind: 'in'; values: string[] }
    | { kind: 'is'; value: 'null' | 'true' | 'false' };
};

export type RestQuery = {
  /** Empty: every column that may be read. */
  select: Selected[];
  filters: Filter[];
  order: { column: string; is_descending: boolean }[];
  limit?: number;
  offset: number;
};

const NAME = /^[a-z_]+$/;
/** The database builds a JSON object of at most 50 members; no readable table has as many columns. */
const LIST_MAX = 50;

const unreadable = (part: string) => new RestError('PGRST100', `"failed to parse ${part}"`);

/** Parses the subset of the REST grammar that the application uses. Anything else is refused, never ignored. */
export function parse_query(parameters: URLSearchParams): RestQuery {
  const query: RestQuery = { select: [], filters: [], order: [], offset: 0 };
  for (const [key, value] of parameters) {
    if (key === 'select') query.select = value === '*' ? [] : parse_select(value);
    else if (key === 'order') query.order = bounded(value.split(',')).map(parse_order);
    else if (key === 'limit') query.limit = parse_count(value);
    else if (key === 'offset') query.offset = parse_count(value);
    else query.filters.push(parse_filter(key, value));
  }
  return query;
}

function parse_select(text: string): Selected[] {
  // Commas inside brackets belong to the embedded row.
  return bounded(split_list(text, /\(/, /\)$/)).map((part) => {
    const [, embed, inner, columns] = /^([a-z_]+)(!inner)?\((.*)\)$/.exec(part) ?? [];
    if (embed !== undefined && columns !== undefined) {
      const names = bounded(columns.split(',')).map((name) => require_name(name.trim()));
      return { embed, is_inner: inner !== undefined, columns: names };
    }
    return { column: require_name(part) };
  });
}

function bounded(parts: string[]): string[] {
  if (parts.length > LIST_MAX) throw unreadable(`a list of more than ${LIST_MAX} columns`);
  return parts;
}

function require_name(text: string): string {
  if (!NAME.test(text)) throw unreadable(`select parameter (${text})`);
  return text;
}

function parse_order(text: string) {
  const [, column, direction] = /^([a-z_]+)(?:\.(asc|desc))?$/.exec(text) ?? [];
  if (column === undefined) throw unreadable(`order (${text})`);
  return { column, is_descending: direction === 'desc' };
}

function parse_count(text: string): number {
  if (!/^\d{1,9}$/.test(text)) throw unreadable(`count (${text})`);
  return Number(text);
}

function parse_filter(key: string, text: string): Filter {
  const [, embed, column] = /^(?:([a-z_]+)\.)?([a-z_]+)$/.exec(key) ?? [];
  if (column === undefined) throw unreadable(`filter on (${key})`);
  const is_negated = text.startsWith('not.');
  const [, operator, operand = ''] = /^([a-z]+)\.(.*)$/s.exec(is_negated ? text.slice(4) : text) ?? [];
  return { embed, column, is_negated, test: parse_test(operator, operand, text) };
}

function parse_test(operator: string | undefined, operand: string, text: string): Filter['test'] {
  if (operator === 'eq') return { kind: 'eq', value: operand };
  if (operator === 'is' && (operand === 'null' || operand === 'true' || operand === 'false')) {
    return { kind: 'is', value: operand };
  }
  const [, list] = /^\((.*)\)$/s.exec(operand) ?? [];
  if (operator === 'in' && list !== undefined) {
    return { kind: 'in', values: parse_values(list) };
  }
  throw unreadable(`filter (${text})`);
}

/** `a,b c,"d,e"`: values with a comma or a bracket come in quotes, which the client doesn't escape inside. */
function parse_values(list: string): string[] {
  if (list === '') return [];
  return split_list(list, /^"/, /"$/).map((value) => (/^".*"$/s.test(value) ? value.slice(1, -1) : value));
}

/**
 * Splits at commas, except from a piece that `opens` to the next one that `closes`. One expression for both would try each
 * comma against the whole rest of the text.
 */
function split_list(text: string, opens: RegExp, closes: RegExp): string[] {
  const parts: string[] = [];
  let open: string[] = [];
  for (const piece of text.split(',')) {
    if (open.length === 0 && !opens.test(piece)) {
      parts.push(piece);
      continue;
    }
    open.push(piece);
    // A quote that opens a value doesn't close it too.
    if (!closes.test(open.length === 1 ? piece.slice(1) : piece)) continue;
    parts.push(open.join(','));
    open = [];
  }
  return [...parts, ...open];
}
