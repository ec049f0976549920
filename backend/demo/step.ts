import type { FirmTransaction } from '../database/transaction.ts';

/** The members of the firm. Camille is its administrator. */
export type Author = 'camille' | 'hugo' | 'ines';

export type Known = {
  /** The id of what an earlier step has made, by that step's name. */
  id_of(step: string): string;
  /** Calls a read-only operation. */
  read(path: string, body: object): Promise<unknown>;
};

/** What a member does through the page: one call of one operation. */
type MemberCall = {
  path: string;
  body(known: Known): object | Promise<object>;
  /** Camille unless given. */
  author?: Author;
  /** Where the answer holds the id of what was made: "table.id". */
  made?: string;
};

/** What the application does by itself, in one short transaction. */
type OwnWork = { work(tx: FirmTransaction, known: Known): Promise<unknown> };

/** One change of the firm. It is remembered by its name, which is unique. */
export type Step = {
  name: string;
  /** It waits until the documents deposited so far are processed. */
  needs_passages?: boolean;
} & (MemberCall | OwnWork);
