import type { MessageDescriptor } from '#renderer/i18n/translate.ts';

/** The decision for one import row; the user resolves duplicates. */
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

/** Thrown by a row writer when the user must decide first. */
export class DecisionRequiseProcessus extends Error {
  override readonly name = 'DecisionRequiseProcessus';
  readonly decision: Omit<RowDecision, 'choice'>;

  constructor({ choice: _, ...decision }: RowDecision) {
    super(decision.reason_code);
    this.decision = decision;
  }
}
