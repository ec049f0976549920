const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

/** How long a read counts as fresh, by kind of data. `referentiel` is for what the members of a firm don't edit. */
export const QUERY_FRESHNESS = {
  referentiel: 12 * HOUR,
  liste: 2 * MINUTE,
  detail: 45 * SECOND,
  temps_reel: 0,
  libelles: 2 * MINUTE,
} as const;

/** How old the stored copy of the query cache may be when it is restored. */
export const QUERY_CACHE_MAX_AGE = 24 * HOUR;
