import type { MessageDescriptor } from '#renderer/i18n/translate.ts';

/** What becomes of one row of an import; the user settles duplicates. */
export type RowDecision = {
  state: 'ready' | 'refused' | 'duplicate';
  /** A key of the reasons that the process declares. */
  reason_code?: string;
  /** Offered for a duplicate. */
  choices?: readonly RowChoice[];
  choice?: RowChoice;
  /** The record that a republication replaces. */
  existing_id?: string;
  duplicate_verdict?: 'exact' | 'quasi' | 'unknown';
  detail?: string;
  /** Wins over `detail`, and follows the language. */
  detail_message?: MessageDescriptor;
};

export type RowChoice = 'skip' | 'import_anyway' | 'republish';

export function is_row_decision_skipped({ state, choice }: Pick<RowDecision, 'state' | 'choice'>): boolean {
  return state === 'refused' || choice === 'skip';
}

/** Thrown by what writes a row, when the user has to decide about it first. */
export class DecisionRequiseProcessus extends Error {
  override readonly name = 'DecisionRequiseProcessus';
  readonly decision: Omit<RowDecision, 'choice'>;

  constructor({ choice: _, ...decision }: RowDecision) {
    super(decision.reason_code);
    this.decision = decision;
  }
}
