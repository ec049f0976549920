import type { Operation } from '../../http/operation.ts';
import { set_profil_cabinet } from './set-profil-cabinet.ts';

export const PROCEDURES: Operation[] = [set_profil_cabinet];
