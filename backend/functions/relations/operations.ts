/*
 * Gathers the operations on relations, five that read and four that write, into one list, so that
 * other code needs a single import.
 */
import type { Operation } from '../../http/operation.ts';
import { applicability } from './applicability.ts';
import { read_column } from './column.ts';
import { read_rows } from './rows.ts';
import { targets_of_row, targets_of_type } from './targets.ts';
import { approve, pose, refuse_proposed, undo } from './writes.ts';

export const RELATIONS: Operation[] = [
  applicability,
  targets_of_type,
  targets_of_row,
  read_rows,
  read_column,
  pose,
  approve,
  refuse_proposed,
  undo,
];
