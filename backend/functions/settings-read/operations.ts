import type { Operation } from '../../http/operation.ts';
import { team } from './team.ts';

export const SETTINGS_READ: Operation[] = [team];
