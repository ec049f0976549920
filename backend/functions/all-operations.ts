import type { Operation } from '../http/operation.ts';
import { INVITE_USER } from './invite-user/operations.ts';
import { SETTINGS_READ } from './settings-read/operations.ts';
import { SETTINGS_WRITE } from './settings-write/operations.ts';

/** Every function that is served, family by family. */
export const FUNCTIONS: Operation[] = [...INVITE_USER, ...SETTINGS_READ, ...SETTINGS_WRITE];
