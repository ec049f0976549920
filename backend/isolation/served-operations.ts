import { FUNCTIONS } from '#backend/functions/all-operations.ts';
import { PROCEDURES } from '#backend/functions/procedures/operations.ts';
import type { Operation } from '#backend/http/operation.ts';

export type ServedOperation = { name: string; address: string; operation: Operation };

const served = (service: string) => (operation: Operation) => ({
  name: [operation.path, operation.body_action ?? (operation.when && operation.action)].filter(Boolean).join(' '),
  address: `${service}/${operation.path}`,
  operation,
});

/** Every registered operation, for the tests that try them all. */
export const SERVED_OPERATIONS: ServedOperation[] = [
  ...FUNCTIONS.map(served('functions/v1')),
  ...PROCEDURES.map(served('rest/v1/rpc')),
];
