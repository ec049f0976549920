import type { Declarations } from './database/declarations.ts';

export function manifest_declarations(): Declarations {
  return { cells: new Map(), reads: new Map([['team_read', { mode: 'request_only' }]]) };
}
