// Parsing and checking cost time and memory for each value, and code that walks a value recursively overflows the stack.
const DEPTH_MAX = 64;
/** More than the vectors of one call to an AI provider hold, and than a body that is full of ids. */
const VALUES_MAX = 200_000;

export type StructureFault = 'unbalanced' | 'too_deep' | 'too_many';

const [QUOTE, COMMA, BACKSLASH] = [0x22, 0x2c, 0x5c];
const [ARRAY, ARRAY_END, OBJECT, OBJECT_END] = [0x5b, 0x5d, 0x7b, 0x7d];

/**
 * Judges JSON without parsing it, as its bytes arrive. The function that it returns takes the next bytes, and tells what
 * is wrong so far.
 */
export function open_structure_check(): (bytes: Uint8Array) => StructureFault | undefined {
  let depth = 0;
  let values = 0;
  let is_in_string = false;
  /** Whether the last bytes ended in a string, with a backslash that escapes the next byte. */
  let is_escaped = false;

  /** The index of the quote that ends the string, or the number of bytes. */
  function end_of_string(bytes: Uint8Array, start: number): number {
    const first = is_escaped ? start + 1 : start;
    for (let end = bytes.indexOf(QUOTE, first); end !== -1; end = bytes.indexOf(QUOTE, end + 1)) {
      if (!escapes(bytes, first, end)) {
        is_in_string = is_escaped = false;
        return end;
      }
    }
    is_escaped = bytes.length >= first && escapes(bytes, first, bytes.length);
    return bytes.length;
  }

  return (bytes) => {
    for (let index = 0; index < bytes.length; index += 1) {
      if (is_in_string) index = end_of_string(bytes, index);
      else {
        const sign = bytes[index];
        if (sign === QUOTE) is_in_string = true;
        else if (sign === ARRAY || sign === OBJECT) depth += 1;
        else if (sign === ARRAY_END || sign === OBJECT_END) depth -= 1;
        if (sign === COMMA || sign === ARRAY || sign === OBJECT) values += 1;
        if (depth < 0) return 'unbalanced';
        if (depth > DEPTH_MAX) return 'too_deep';
        if (values > VALUES_MAX) return 'too_many';
      }
    }
    return undefined;
  };
}

/** Whether an odd number of backslashes stands before `end`. */
function escapes(bytes: Uint8Array, start: number, end: number): boolean {
  let backslashes = 0;
  while (end - backslashes > start && bytes[end - backslashes - 1] === BACKSLASH) backslashes += 1;
  return backslashes % 2 === 1;
}

const encoder = new TextEncoder();

/** What is wrong with a whole text. */
export const structure_fault = (text: string) => open_structure_check()(encoder.encode(text));

/** Whether a text inside an answer, such as one event of a stream, may be parsed. */
export const is_parsable = (text: string) => [undefined, 'unbalanced'].includes(structure_fault(text));

const BYTE_ORDER_MARK = [0xef, 0xbb, 0xbf];
const SPACE = 0x20;

/** Judges an answer that may be JSON, or a page or a stream of events: only an array or an object can hold many values. */
export function open_answer_check(): (bytes: Uint8Array) => StructureFault | undefined {
  let check: ReturnType<typeof open_structure_check> | undefined;
  return (bytes) => {
    if (!check) {
      const first = bytes.find((byte) => byte > SPACE && !BYTE_ORDER_MARK.includes(byte));
      if (first === undefined) return undefined;
      check = first === ARRAY || first === OBJECT ? open_structure_check() : () => undefined;
    }
    return check(bytes);
  };
}
