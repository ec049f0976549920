const OPENING = '<think>';
const CLOSING = '</think>';

/**
 * Passes an answer on without the reasoning that some models write before it. Either mark may be split between two pieces.
 * Reasoning that never ends leaves no answer.
 */
export function open_reasoning_filter() {
  let state: 'beginning' | 'reasoning' | 'answer' = 'beginning';
  let held = '';

  function release(text: string): string {
    state = 'answer';
    return text;
  }

  return {
    /** Returns the text that can be shown now. */
    push(piece: string): string {
      if (state === 'answer') return piece;
      held += piece;
      const begun = held.trimStart().slice(0, OPENING.length);
      if (state === 'beginning' && begun !== OPENING) return OPENING.startsWith(begun) ? '' : release(held);
      state = 'reasoning';
      const end = held.indexOf(CLOSING);
      if (end !== -1) return release(held.slice(end + CLOSING.length));
      // Enough to recognise the mark, should its beginning have come.
      held = held.slice(-CLOSING.length);
      return '';
    },
    /** What was still held back when the answer ended. */
    rest: () => (state === 'beginning' ? held : ''),
  };
}

export function without_reasoning(answer: string): string {
  const filter = open_reasoning_filter();
  return filter.push(answer) + filter.rest();
}
