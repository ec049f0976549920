/*
 * Lists alerts and records when one was read or dismissed. Both changes go through `set_time`,
 * which writes first and reads the alert afterwards, so that a repeated call gets the same answer
 * with `updated` false instead of an error.
 */
import {
  ALERT_DISMISS_CALL,
  ALERT_LIST_CALL,
  ALERT_MARK_READ_CALL,
  type AlertStateResponse,
  MemberAlert,
} from '#contract/workspace/member-alerts.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** The member's own alerts, newest first. Alerts in a format that this version cannot read are only counted. */
const list_alerts = define_operation({
  ...ALERT_LIST_CALL,
  rights: 'member',
  action: 'alerts.list',
}).run(async ({ request: { limit, offset, include_dismissed }, tx }) => {
  // Reads one row beyond the limit to learn whether more exist without counting: with limit 20, a
  // 21st row sets `truncated` and is then cut off.
  const rows = await tx.rows(
    `select * from alerts where $1 or dismissed_at is null order by created_at desc, id limit $2 offset $3`,
    [include_dismissed, limit + 1, offset],
  );
  const page = rows.slice(0, limit).map((row) => MemberAlert.safeParse(row));
  const alerts = page.flatMap(({ data }) => data ?? []);
  // Rows that fail the schema yield no data: 20 rows with 2 unreadable ones give 18 alerts and a
  // count of 2.
  return { alerts, truncated: rows.length > limit, unreadable_count: page.length - alerts.length };
});

const mark_alert_read = define_operation({
  ...ALERT_MARK_READ_CALL,
  rights: 'member',
  action: 'alerts.update',
}).run(({ request, tx }) => set_time(tx, request.id, 'read_at'));

const dismiss_alert = define_operation({
  ...ALERT_DISMISS_CALL,
  rights: 'member',
  action: 'alerts.update',
}).run(({ request, tx }) => set_time(tx, request.id, 'dismissed_at'));

/** Keeps the time if it is already set. */
async function set_time(tx: FirmTransaction, id: string, column: 'read_at' | 'dismissed_at') {
  // A column name cannot be a query parameter, so it is put into the text; the type of `column`
  // limits it to these two names.
  const updated = await tx.run(`update alerts set ${column} = now() where id = $1 and ${column} is null`, [id]);
  const alert = await tx.row<Omit<AlertStateResponse, 'updated'>>(
    'select id, read_at, dismissed_at from alerts where id = $1',
    [id],
  );
  // Zero updated rows can mean that the time was already set or that the alert is gone; only this
  // read tells the two apart.
  if (!alert) throw refuse('not_found', 'Cette alerte n’existe plus.');
  return { ...alert, updated: updated > 0 };
}

export const ALERTS: Operation[] = [list_alerts, mark_alert_read, dismiss_alert];
