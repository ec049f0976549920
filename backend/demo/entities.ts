import type { Author, Step } from './step.ts';

/** Values by attribute code. */
export type Attributes = Record<string, unknown>;

const AUTHORS: readonly Author[] = ['camille', 'hugo', 'ines'];

/** Directory records, created by each member in turn. */
export const entity_steps = (nature: string, entities: [name: string, payload: Attributes][]): Step[] =>
  entities.map(([name, payload], index) => ({
    ...{ name, path: 'entites/creer', author: AUTHORS[index % AUTHORS.length], made: 'noeud_id' },
    body: () => ({ nature, chemin: 'creation', payload }),
  }));
