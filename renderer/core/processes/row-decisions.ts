/*
 * Pairs every row with the file and the decision at the same index, and keeps the triples that are
 * to be written. One bad decision throws for the whole set, so no part of it reaches a writer.
 */
import type { Row } from '#renderer/core/views/model/types.ts';
import type { RowChoice, RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { DecidedRow, ProcessFileSource } from './types.ts';

const ROW_CHOICES: readonly RowChoice[] = ['skip', 'import_anyway', 'republish'];

/** Returns the rows that are to be written. Throws when a decision is missing or inconsistent. */
export function check_row_decisions(
  files: readonly ProcessFileSource[],
  rows: readonly Row[],
  decisions: readonly (RowDecision | undefined)[],
  reason_keys: Readonly<Record<string, string>>,
): DecidedRow[] {
  const incomplete = () => new Error('Décisions de lignes incomplètes');
  if (files.length !== rows.length || decisions.length !== rows.length) throw incomplete();
  return rows.flatMap((row, index) => {
    const file = files[index];
    const decision = decisions[index];
    if (!decision) throw new Error('Décision de ligne absente');
    if (!file) throw incomplete();
    return is_written(decision, reason_keys) ? { row, file, decision } : [];
  });
}

function is_written(decision: RowDecision, reason_keys: Readonly<Record<string, string>>): boolean {
  const { state, choice, choices = [], reason_code = '', existing_id } = decision;
  // A ready row is written even when it carries no choice; an explicit "skip" is what drops it.
  if (state === 'ready') return choice !== 'skip';
  // `Object.hasOwn` keeps inherited names such as "constructor" from passing as known reasons.
  // Refused rows need a known reason too, although they are never written.
  if (!Object.hasOwn(reason_keys, reason_code)) throw new Error(`Motif de ligne inconnu : ${reason_code}`);
  if (state === 'refused') return false;
  if (state !== 'duplicate') throw new Error('État de ligne inconnu');

  // A repeated choice shrinks the set: ['skip', 'skip'] gives size 1 against length 2 and is
  // rejected.
  const are_distinct = new Set(choices).size === choices.length;
  if (choices.length === 0 || !are_distinct || !choices.every((offered) => ROW_CHOICES.includes(offered))) {
    throw new Error('Choix de doublon invalides');
  }
  if (!choice || !choices.includes(choice)) throw new Error('Doublon sans choix explicite');
  // The id is trimmed first, so ' ' counts as no identity.
  if (choice === 'republish' && !existing_id?.trim()) throw new Error('Republication sans identité existante');
  return choice !== 'skip';
}
