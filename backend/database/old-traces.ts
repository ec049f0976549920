/** How long the firm's members are told that their reading is kept, and their writing. */
const KEPT = `case when lecture then interval '12 months' else interval '5 years' end`;

/**
 * A clock that is far ahead makes everything look old. So nothing goes unless the journal has a line of the last months
 * that isn't of today.
 */
const CLOCK_IS_RIGHT = `exists (
  select from action_audit_log where created_at between now() - interval '3 months' and now() - interval '1 day')`;

/** Takes out of the journals what has been kept long enough. */
export const FORGET_OLD_TRACES = [
  `delete from consultations where created_at < now() - interval '12 months' and ${CLOCK_IS_RIGHT}`,
  `delete from action_audit_log where created_at < now() - ${KEPT} and ${CLOCK_IS_RIGHT}`,
];
