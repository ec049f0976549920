/** SQL: the day in France. The database counts in UTC, where the day begins an hour or two later. */
export const TODAY = `(now() at time zone 'Europe/Paris')::date`;
