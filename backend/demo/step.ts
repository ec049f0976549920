import type { FirmTransaction } from '../database/transaction.ts';

/** The members of the firm. Camille is its administrator. */
export type Author = 'camille' | 'hugo' | 'ines';

export type Known = {
  /** The id of what an earlier step has made, by that step's name. */
  id_of(step: string): string;
  /** Calls a read-only operation. */
  read(path: string, body: object): Promise<unknown>;
};

/** One call of an operation, as a member would make it from the page. */
type MemberCall = {
  path: string;
  body(known: Known): object | Promise<object>;
  /** Defaults to Camille. */
  author?: Author;
  /** Path of the created id in the response: "table.id". */
  made?: string;
  /** The deposited document waits until `release_runs` is called. */
  is_held?: true;
};

/** Work that the application would do in the background, in one short transaction. */
type OwnWork = { work(tx: FirmTransaction, known: Known): Promise<unknown> };

/** One change to the demonstration firm. Its unique name records that it is done. */
export type Step = {
  name: string;
  /** It waits until the documents deposited so far are processed. */
  needs_passages?: boolean;
} & (MemberCall | OwnWork);
