const OPENING = '<think>';
const CLOSING = '</think>';
/** An answer may speak of the mark. */
const QUOTED = /[`"«“‘']\s?$/;
/** In an object, the mark stands in a text. */
const OBJECT = /^\s*(?:\{|```)/;

/** `starts_over`: what was shown so far was reasoning, and the answer begins with this text. */
type Shown = { text: string; starts_over?: boolean };

/**
 * Passes an answer on without the reasoning that some models write before it. Either mark may be split between two pieces.
 * Reasoning that never ends leaves no answer. Some providers leave out the first mark: only the second then tells.
 */
export function open_reasoning_filter() {
  let state: 'beginning' | 'reasoning' | 'answer' = 'beginning';
  let held = '';
  let may_start_over = true;

  function release(text: string): Shown {
    state = 'answer';
    held = '';
    may_start_over &&= !OBJECT.test(text);
    return may_start_over ? find_late_end(text) : { text };
  }

  function find_late_end(piece: string): Shown {
    const recent = held + piece;
    const [opening, end] = [recent.indexOf(OPENING), recent.indexOf(CLOSING)];
    held = recent.slice(-CLOSING.length - 2);
    const is_end = end !== -1 && opening === -1 && !QUOTED.test(recent.slice(0, end));
    may_start_over = end === -1 && opening === -1;
    return is_end ? { text: recent.slice(end + CLOSING.length), starts_over: true } : { text: piece };
  }

  return {
    /** Returns the text that can be shown now. */
    push(piece: string): Shown {
      if (state === 'answer') return may_start_over ? find_late_end(piece) : { text: piece };
      // A faulty provider may write nothing but blanks.
      held = (held + piece).trimStart();
      const begun = held.slice(0, OPENING.length);
      if (state === 'beginning' && begun !== OPENING) return OPENING.startsWith(begun) ? { text: '' } : release(held);
      state = 'reasoning';
      may_start_over = false;
      const end = held.indexOf(CLOSING);
      if (end !== -1) return release(held.slice(end + CLOSING.length));
      // Enough to recognise the mark, should its beginning have come.
      held = held.slice(-CLOSING.length);
      return { text: '' };
    },
    /** What was still held back when the answer ended. */
    rest: () => (state === 'beginning' ? held : ''),
  };
}

export function without_reasoning(answer: string): string {
  const filter = open_reasoning_filter();
  return filter.push(answer).text + filter.rest();
}
