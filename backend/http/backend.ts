import type { DataFolder } from '../database/data-folder.ts';
import type { ReadJournal } from './read-journal.ts';
import type { AccessReader } from './request-identity.ts';

/** What every request and every task of the running back end shares. */
export type Backend = Pick<DataFolder, 'path' | 'database' | 'secrets'> & {
  /** Where it answers: "http://127.0.0.1:54321". */
  origin: string;
  read_access: AccessReader;
  reads: ReadJournal;
  /** For work that nobody waits for: letters are sent without a word on the console. */
  is_quiet?: boolean;
};
