/** The parts of a firm's data whose open lists follow what colleagues change. */
export const FOLLOWED_PARTS = ['fonds', 'annuaire', 'classement', 'tables', 'vues', 'equipe', 'site'] as const;
export type FollowedPart = (typeof FOLLOWED_PARTS)[number];

/** When another window changed each part last, and when that was read, in microseconds of the back end's clock. */
export type Revisions = { now: number; changed: Partial<Record<FollowedPart, number>> };

/** Comes with an answer that the page asks for regularly anyway. A hosted back end may not send it. */
export const REVISIONS_HEADER = 'Zelu-Revisions';

export const revisions_text = ({ now, changed }: Revisions): string =>
  Object.entries({ now, ...changed })
    .map(([name, time]) => `${name}=${time}`)
    .join(' ');

export function parse_revisions(text: string | null): Revisions | undefined {
  const times = new Map((text ?? '').split(' ').map((entry) => [entry.split('=')[0], Number(entry.split('=')[1])]));
  const now = times.get('now');
  if (!now) return undefined;
  return { now, changed: Object.fromEntries(FOLLOWED_PARTS.map((part) => [part, times.get(part) || 0])) };
}
