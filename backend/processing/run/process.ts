import type { FirmTransaction } from '../../database/transaction.ts';
import type { Backend } from '../../http/backend.ts';
import type { Model } from '../../providers/model-access.ts';
import type { ModelUse } from '../../providers/model-use.ts';
import type { ProviderError } from '../../providers/provider-error.ts';
import type { TaskContext } from '../queue.ts';
import type { RunPlan } from '../runs.ts';
import type { TextReader } from '../work-on-text.ts';
import type { Label } from './firm-labels.ts';
import type { Heading } from './outline.ts';
import type { Survey } from './survey.ts';

/** The document as it was when the run was taken up. */
export type RunDocument = {
  id: string;
  title: string;
  characters: number;
  text_hash: string | null;
  page_starts: number[];
  unread_pages: number[];
  /** The stored outline, if it was made from this text. */
  outline: Heading[] | null;
  has_passages: boolean;
  /** It is an article of a website, or is being written as one. */
  is_article: boolean;
  /** All or part of the text was recognised on pictures. */
  is_scan: boolean;
};

/** One vector for each passage: a provider's, or one that is already written as the database reads it. */
export type Vectors = { space: string; values: (number[] | string)[] };

export type Asked<T> = { ok: true; value: T; model: Model } | { ok: false; error: ProviderError };

/**
 * What a process is given. `document` and `memory` are how it hands its results to the following ones. The text itself is
 * kept from it: whatever grows with a text is computed by `read`, where it can't stop the back end.
 */
export type Run = {
  backend: Backend;
  company_id: string;
  plan: RunPlan;
  document: RunDocument;
  /** The firm's categories and tags, if the run classifies. */
  labels: Label[];
  memory: { survey?: Survey; vectors?: Vectors };
  /** Works on the document's text. What it throws for one that is too heavy ends the run. */
  read: TextReader;
  /** To be called when the file was read again. */
  replace_text(markdown: string): void;
  /** Whether a model is set for this process. */
  has_model: boolean;
  /** A short transaction of this process. What earlier processes have found is saved first. */
  transact: TaskContext['transact'];
  /** For a quick read on the way: saves nothing. */
  look: TaskContext['transact'];
  /** Shows the process as running. To be called before anything slow. */
  announce(): Promise<void>;
  /**
   * Ends the run's task in the transaction in which `add_next` adds another for the same run. That one must queue the
   * run again, which then begins with this process.
   */
  hand_over(add_next: (tx: FirmTransaction, run_id: string) => Promise<void>): Promise<never>;
  /** Calls the process's model. A retryable failure is thrown, a permanent one is returned. */
  ask<T>(source: ModelUse['source'], call: (model: Model, use: ModelUse) => Promise<T>): Promise<Asked<T>>;
};

export type Verdict = {
  /** `success` unless given. */
  status?: 'degraded' | 'failed';
  reason_code?: string;
  metrics?: Record<string, unknown>;
};

export type Outcome = Verdict & {
  /** Writes the results, in the transaction that records the process as done. It may amend the verdict. */
  // biome-ignore lint/suspicious/noConfusingVoidType: most savers return nothing
  save?(tx: FirmTransaction): Promise<Verdict | void>;
};

/** Thrown by a process without which the run can't go on, when trying again wouldn't help. */
export class RunFailure extends Error {
  readonly reason_code: string;
  constructor(reason_code: string) {
    super(reason_code);
    this.reason_code = reason_code;
  }
}

/** Computes outside any transaction. Returns undefined when it has nothing to do, which leaves no run row. */
export type Process = (run: Run) => Promise<Outcome | undefined>;

/** `unusable` is the reason when the model did answer, but nothing could be made of it. */
export const model_failure = ({ kind, reason_code }: ProviderError, unusable: string): Verdict => ({
  status: 'failed',
  reason_code: kind === 'nonsense' ? unusable : reason_code,
});

export const model_metrics = ({ provider, model }: Model) => ({ provider, model });
