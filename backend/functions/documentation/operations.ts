import type { Operation } from '../../http/operation.ts';
import { modifier_date } from './modifier-date.ts';
import { modifier_metadata } from './modifier-metadata.ts';

export const DOCUMENTATION: Operation[] = [modifier_metadata, modifier_date];
