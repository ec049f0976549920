/*
 * Checks that disk-full errors, recognised by `code` alone, become one refusal and one log line.
 */
import { expect, test, vi } from 'vitest';
import { refusal_of } from './refusals.ts';

test.each(['ENOSPC', 'EDQUOT', '53100', '25006'])(
  'a full disk (%s) is refused as such, and leaves a line in the log',
  (code) => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const error = Object.assign(new Error('no space left'), { code });
    expect(refusal_of(error, 'ingest-document').code).toBe('disk_full');
    // Exactly one call: the path for unexpected errors would log an id and a stack instead.
    expect(log.mock.calls).toEqual([['ingest-document: the disk is full (no space left)']]);
    log.mockRestore();
  },
);
