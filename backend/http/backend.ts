import type { DataFolder } from '../database/data-folder.ts';
import type { SmtpSettings } from '../mail/smtp.ts';
import type { ReadJournal } from './read-journal.ts';
import type { AccessReader } from './request-identity.ts';

/** The settings of a back end that serves a network, behind a TLS proxy on the same machine. */
export type Network = {
  /** Where people reach it: "https://zelu.cabinet.fr". */
  public_origin: string;
  smtp: SmtpSettings;
};

/** State shared by all requests and tasks of the running back end. */
export type Backend = Pick<DataFolder, 'path' | 'database' | 'secrets'> & {
  /** Such as "http://127.0.0.1:54321". */
  origin: string;
  /** Undefined when it serves this machine only. */
  network?: Network;
  read_access: AccessReader;
  reads: ReadJournal;
  /** For background work: e-mails are not announced on the console. */
  is_quiet?: boolean;
};
