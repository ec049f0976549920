/*
 * Turns each question into a step for the path `converse`, which waits until no document run of
 * the firm is left.
 */
import type { Step } from './step.ts';

/** Each opens a thread of its own. */
const QUESTIONS = [
  'Quelle indemnité d’éviction le bailleur devrait-il à la librairie Tournebise ?',
  'D’où viennent les fissures et les infiltrations du bâtiment B, selon le pré-rapport d’expertise ?',
];

export const CONVERSATION_STEPS: Step[] = QUESTIONS.map((query) => ({
  ...{ name: query, path: 'converse', needs_passages: true },
  body: () => ({ query }),
}));
