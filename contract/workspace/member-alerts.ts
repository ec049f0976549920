/*
 * Defines the contracts for listing a member's alerts and for marking one as read or dismissing
 * it. alert_type decides which payload an alert carries. The read and dismissed dates are shared
 * between a listed alert and the answer to a change, so a client can copy them from one to the
 * other.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { TIMESTAMP_WITH_OFFSET, UUID } from '#contract/kit/text-patterns.ts';

export const ALERTS_PAGE_MAX = 100;
/**
 * Keep this at or below ALERTS_PAGE_MAX: zod fills in a default without checking it against the
 * range.
 */
export const ALERTS_PAGE_DEFAULT = 50;

/**
 * One letter and up to 79 more characters make 80, the same ceiling as the action text.
 */
const ACTION_PATTERN = /^[a-z][a-z0-9_.-]{0,79}$/;
/**
 * Matches ACTION_PATTERN itself, so parsing an already replaced action again leaves it as it is.
 */
const UNSHOWABLE_ACTION = 'action_non_affichable';

/** What an outside assistant did in the member's name. */
export const AgentActionAlertPayload = closed(() => ({
  /** The action's entry in the audit log. */
  audit_id: UUID,
  /** A malformed action code is not shown. */
  action: text({ min: 1, max: 80 }).overwrite((action) => (ACTION_PATTERN.test(action) ? action : UNSHOWABLE_ACTION)),
  request_id: text({ min: 1, max: 80 }).optional(),
}));
/**
 * A code such as "Read File" is replaced and the alert survives; an empty or overlong one is still
 * refused.
 */
export type AgentActionAlertPayload = z.infer<typeof AgentActionAlertPayload>;

/**
 * Null means not yet. The dates are independent, so an alert may be dismissed without having been
 * read.
 */
const ALERT_STATE = {
  read_at: TIMESTAMP_WITH_OFFSET.nullable(),
  dismissed_at: TIMESTAMP_WITH_OFFSET.nullable(),
};
const ALERT = {
  id: UUID,
  company_id: UUID,
  /** The recipient. */
  member_id: UUID,
  module: z.literal('dashboard'),
  created_at: TIMESTAMP_WITH_OFFSET,
  ...ALERT_STATE,
};

/**
 * An unknown alert_type fails the parse of the whole list, so such alerts have to be left out and
 * counted in unreadable_count.
 */
export const MemberAlert = z.discriminatedUnion('alert_type', [
  closed(() => ({ ...ALERT, alert_type: z.literal('dashboard.agent_action'), payload: AgentActionAlertPayload })),
  closed(() => ({ ...ALERT, alert_type: z.literal('dashboard.shadow_applicability'), payload: closed({}) })),
  closed(() => ({ ...ALERT, alert_type: z.literal('dashboard.used_by'), payload: closed({}) })),
]);
export type MemberAlert = z.infer<typeof MemberAlert>;

/**
 * An empty object is a complete request: it becomes limit 50, offset 0 and no dismissed alerts.
 */
export const AlertListRequest = closed(() => ({
  limit: z.int().min(1).max(ALERTS_PAGE_MAX).default(ALERTS_PAGE_DEFAULT),
  offset: COUNT.max(1_000_000).default(0),
  include_dismissed: z.boolean().default(false),
}));
export type AlertListRequest = z.infer<typeof AlertListRequest>;

export const AlertListResponse = closed(() => ({
  alerts: z.array(MemberAlert).max(ALERTS_PAGE_MAX),
  truncated: z.boolean(),
  /** The number of the member's alerts that are stored in an unknown format, and not listed. */
  unreadable_count: COUNT,
}));
export type AlertListResponse = z.infer<typeof AlertListResponse>;

export const ALERT_LIST_CALL = define_call({
  path: 'alerts/list',
  request: AlertListRequest,
  response: AlertListResponse,
});

/** The alert to mark as read, or to dismiss. */
export const AlertTargetRequest = closed(() => ({ id: UUID }));
export type AlertTargetRequest = z.infer<typeof AlertTargetRequest>;

/**
 * Both dates come back whichever of the two calls was made, also when updated is false.
 */
export const AlertStateResponse = closed(() => ({
  id: UUID,
  ...ALERT_STATE,
  /** The call changed the alert. */
  updated: z.boolean(),
}));
export type AlertStateResponse = z.infer<typeof AlertStateResponse>;

export const ALERT_MARK_READ_CALL = define_call({
  path: 'alerts/mark-read',
  request: AlertTargetRequest,
  response: AlertStateResponse,
});

/**
 * Takes and returns the same types as the call above, so the compiler won't notice if the two are
 * swapped; only the path differs.
 */
export const ALERT_DISMISS_CALL = define_call({
  path: 'alerts/dismiss',
  request: AlertTargetRequest,
  response: AlertStateResponse,
});
