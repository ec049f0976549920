import type { Operation } from '../http/operation.ts';
import { ALERTS } from './alerts/operations.ts';
import { DOCUMENT_MODULES_SET } from './document-modules-set/operations.ts';
import { DOCUMENTATION } from './documentation/operations.ts';
import { DOCUMENTS_READ } from './documents-read/operations.ts';
import { ENTITES } from './entites/operations.ts';
import { INVITE_USER } from './invite-user/operations.ts';
import { NOTEBOOK } from './notebook/operations.ts';
import { OBJECT_MENU } from './object-menu/operations.ts';
import { SETTINGS_COLUMNS } from './settings-columns/operations.ts';
import { SETTINGS_READ } from './settings-read/operations.ts';
import { SETTINGS_WRITE } from './settings-write/operations.ts';
import { SHELL_CONSULTATION } from './shell-consultation/operations.ts';

/** Every function that is served, family by family. */
export const FUNCTIONS: Operation[] = [
  ...ALERTS,
  ...DOCUMENTATION,
  ...DOCUMENTS_READ,
  ...DOCUMENT_MODULES_SET,
  ...ENTITES,
  ...INVITE_USER,
  ...NOTEBOOK,
  ...OBJECT_MENU,
  ...SETTINGS_COLUMNS,
  ...SETTINGS_READ,
  ...SETTINGS_WRITE,
  ...SHELL_CONSULTATION,
];
