/*
 * Contract of two reads, the saved views of a resource and the pins, each made of a path, a
 * request schema and a response schema joined by `define_call`. Saved views are checked loosely:
 * only their id is required. Pins are checked strictly, one by one as a union of two shapes and
 * then together against a limit for each source.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { SYSTEM_VIEW_ID_PATTERN } from './journal-and-menu.ts';

/** Maximum per response: pins of saved views, and states of system views. */
export const PINS_PER_SOURCE_MAX = { saved: 1000, system: 200 } as const;

/** What the views show: the key of a table or a list. */
const RESOURCE_KIND = text({ min: 1, max: 200 });

/**
 * Only the projection "id" takes `ordered`, and there it must be given, as it has no default.
 */
export const SavedViewsRequest = z.discriminatedUnion('projection', [
  closed(() => ({ projection: z.literal('list'), resource_kind: RESOURCE_KIND })),
  closed(() => ({ projection: z.literal('personal'), resource_kind: RESOURCE_KIND })),
  closed(() => ({ projection: z.literal('id'), resource_kind: RESOURCE_KIND, ordered: z.boolean() })),
]);
export type SavedViewsRequest = z.infer<typeof SavedViewsRequest>;

/**
 * Keys beyond `id` survive parsing: `{ id, name: 'Baux' }` comes back with its name.
 */
export const SavedViewsResponse = z.array(open(() => ({ id: UUID }))).max(1000);
export type SavedViewsResponse = z.infer<typeof SavedViewsResponse>;

export const SAVED_VIEWS_CALL = define_call({
  path: 'settings-read/saved-views',
  request: SavedViewsRequest,
  response: SavedViewsResponse,
});

/** A saved view that is pinned, or a system view that was pinned or unpinned by hand. */
export const ViewPin = z.union([
  closed(() => ({ view_id: UUID, system_view_id: z.null().optional(), pinned: z.literal(true).optional() })),
  closed(() => ({
    view_id: z.null(),
    system_view_id: text({ max: 120, pattern: SYSTEM_VIEW_ID_PATTERN }),
    pinned: z.boolean(),
  })),
]);
export type ViewPin = z.infer<typeof ViewPin>;

export const SavedViewPinsRequest = closed(() => ({}));
export type SavedViewPinsRequest = z.infer<typeof SavedViewPinsRequest>;

/**
 * The limits depend on the mix of pins, so the rule needs the whole array. A plain maximum of 1200
 * would let 1100 saved pins through.
 */
export const SavedViewPinsResponse = with_rules(z.array(ViewPin), [
  { holds: within_pin_limits, message: 'too many pins for one source' },
]);
export type SavedViewPinsResponse = z.infer<typeof SavedViewPinsResponse>;

export const SAVED_VIEW_PINS_CALL = define_call({
  path: 'settings-read/saved-view-pins',
  request: SavedViewPinsRequest,
  response: SavedViewPinsResponse,
});

/**
 * Pins without a `view_id` count as system pins. With 1000 saved and 201 system pins, 1201 - 1000
 * = 201 exceeds 200, and the list is refused.
 */
function within_pin_limits(pins: ViewPin[]): boolean {
  const saved = pins.filter(({ view_id }) => view_id !== null).length;
  return saved <= PINS_PER_SOURCE_MAX.saved && pins.length - saved <= PINS_PER_SOURCE_MAX.system;
}
