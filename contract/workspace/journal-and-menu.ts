import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text, without_direction_marks } from '#contract/kit/text-limits.ts';
import { RESOURCE_CODE, UUID } from '#contract/kit/text-patterns.ts';

/**
 * "system:", the kind of resource that the view shows, ":" and the view's slug. Kinds are named in several ways:
 * "documents", "settings:process-runs", "annuaire.public_notices".
 */
export const SYSTEM_VIEW_ID_PATTERN = /^system:[a-z][a-z0-9:._-]*:[a-z][a-z0-9._-]*$/;

const MENU_ACTION_ID = text({ pattern: /^[a-z][a-z0-9-]{0,31}$/ });
const ACCEPTED = z.literal(true);

export const CONSULTATION_ACTIONS = ['consultation.ouverture', 'consultation.sortie'] as const;

/** A view was opened or left. */
export const ConsultationEvent = with_rules(
  closed(() => ({
    action: z.enum(CONSULTATION_ACTIONS),
    /** Identifies one period of work in one window. */
    session_id: text({ min: 1, max: 128 }),
    module: trimmed_text(1, 80),
    cible: text({ min: 1, max: 512 }),
    titre: text({ min: 1, max: 200, normalise: without_direction_marks }),
    icone: text({ pattern: /^[a-z0-9-]{1,64}$/ }).nullable(),
    /** Opened by the application rather than by the user; null when it is left. */
    automatique: z.boolean().nullable(),
  })),
  [{ holds: ({ action, automatique }) => (action === 'consultation.sortie') === (automatique === null) }],
);
export type ConsultationEvent = z.infer<typeof ConsultationEvent>;

export const ConsultationResponse = stripping(() => ({ accepted: ACCEPTED }));
export type ConsultationResponse = z.infer<typeof ConsultationResponse>;

export const CONSULTATION_CALL = define_call({
  path: 'shell-consultation',
  request: ConsultationEvent,
  response: ConsultationResponse,
});

/** An action from the menu of a documents table. */
export const MenuActionRequest = closed(() => ({
  table_id: RESOURCE_CODE,
  action_id: MENU_ACTION_ID,
  document_id: UUID.optional(),
}));
export type MenuActionRequest = z.infer<typeof MenuActionRequest>;

export const MenuActionResponse = stripping(() => ({ accepted: ACCEPTED }));
export type MenuActionResponse = z.infer<typeof MenuActionResponse>;

export const MENU_ACTION_CALL = define_call({
  path: 'documents-read/menu-action',
  request: MenuActionRequest,
  response: MenuActionResponse,
});

/** For actions that need only their target. */
export const ObjectMenuTargetRequest = closed(() => ({ object_id: UUID }));
export type ObjectMenuTargetRequest = z.infer<typeof ObjectMenuTargetRequest>;

/** An action from the menu of a view or a conversation. Saved views are written through it. */
export const ObjectMenuActionRequest = closed(() => ({
  kind: z.enum(['view', 'thread']),
  object_id: z.union([UUID, text({ pattern: SYSTEM_VIEW_ID_PATTERN })]),
  action_id: MENU_ACTION_ID,
  /** The firm's view, or the user's own. */
  scope: z.enum(['tenant', 'perso']).optional(),
  resource_kind: text({ pattern: /^[a-z0-9:._-]{1,128}$/ }).optional(),
  name: trimmed_text(1, 200).optional(),
  config: open({}).optional(),
  pinned: z.boolean().optional(),
}));
export type ObjectMenuActionRequest = z.infer<typeof ObjectMenuActionRequest>;

export const ThreadMessage = stripping(() => ({
  id: UUID,
  role: z.enum(['user', 'assistant']),
  content: z.string(),
  created_at: z.string(),
  /** The passages that it cites. */
  source_chunks: z.unknown().optional(),
}));
export type ThreadMessage = z.infer<typeof ThreadMessage>;

export const ConversationThread = stripping(() => ({
  id: UUID,
  title: z.string().nullable(),
  status: z.enum(['active', 'archived']),
  messages: z.array(ThreadMessage),
}));
export type ConversationThread = z.infer<typeof ConversationThread>;

export const ObjectMenuActionResponse = stripping(() => ({
  accepted: ACCEPTED,
  /** Set after an action on a conversation. */
  thread: ConversationThread.optional(),
}));
export type ObjectMenuActionResponse = z.infer<typeof ObjectMenuActionResponse>;

/** These calls share one request; each operation narrows it to the fields that its action needs. */
const OBJECT_MENU = { request: ObjectMenuActionRequest, response: ObjectMenuActionResponse };

export const VIEW_MENU_CALL = define_call({ ...OBJECT_MENU, path: 'object-menu/view-menu-action' });
export const THREAD_OPEN_CALL = define_call({ ...OBJECT_MENU, path: 'object-menu/thread-open' });
export const THREAD_RENAME_CALL = define_call({ ...OBJECT_MENU, path: 'object-menu/thread-rename', replaces: true });
export const THREAD_ARCHIVE_CALL = define_call({ ...OBJECT_MENU, path: 'object-menu/thread-archive' });
