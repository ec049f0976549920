import type { ObjectMenuActionRequest, ObjectMenuActionResponse } from '#contract/workspace/journal-and-menu.ts';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import type { ObjectMenuItem } from '../types/module-entry.ts';
import { type DeclaredAction, object_menu_for_kind } from './object-menus.ts';

/** The object that an action is offered for. */
export type ObjectRef = ViewRef | ThreadRef | DocumentRef | EntityRef;

export type ViewRef = {
  kind: 'view';
  /** For a system view "system:", its table, ":" and its slug. */
  id: string;
  title: string;
  /** What the view shows; empty when no saved view is meant. */
  resource_kind: string;
  source: 'system' | 'perso' | 'tenant';
  /** The user may change or delete it. */
  can_manage: boolean;
};

export type ThreadRef = {
  kind: 'thread';
  id: string;
  title: string;
  status: 'active' | 'archived';
  can_manage: boolean;
};

export type DocumentRef = {
  kind: 'document';
  id: string;
  title: string;
  /** It is in the trash. */
  deleted?: boolean;
  /** The documents whose runs are in progress. */
  running_ids?: readonly string[];
  /** Targets one passage instead of the whole document. */
  chunkAnchor?: { index_chunk: number; heading_path: readonly string[]; page: number | null };
};

export type EntityRef = {
  kind: 'entite';
  /** Its node in the graph. */
  id: string;
  title: string;
  nature: string;
};

/** Null or undefined when no object is under the pointer. */
export type MaybeObject = ObjectRef | null | undefined;

export const OBJECT_ACTION_IDS = {
  open_record: 'open-record',
  link_entity: 'link-entity',
  open: 'open',
  edit: 'edit',
  view_relations: 'view-relations',
  launch_halo: 'launch-halo',
  delete: 'delete',
  restore: 'restore',
  purge: 'purge',
  add_to_fund: 'add-to-fund',
  interrupt_runs: 'interrupt-runs',
  view_export: 'view-export',
  view_rename: 'view-rename',
  view_delete: 'view-delete',
  view_pin: 'view-pin',
  view_apply: 'view-apply',
  view_save: 'view-save',
  view_density: 'view-density',
  view_dates: 'view-dates',
  view_table: 'view-table',
  view_icons: 'view-icons',
  view_graph: 'view-graph',
  view_columns: 'view-columns',
  thread_open: 'thread-open',
  thread_rename: 'thread-rename',
  thread_archive: 'thread-archive',
} as const;
export type ObjectActionId = (typeof OBJECT_ACTION_IDS)[keyof typeof OBJECT_ACTION_IDS];

export type ObjectAction = {
  id: ObjectActionId;
  label: string;
  icon: GlyphComponent;
  /** A "global" action applies to the screen, not to the object. */
  scope: 'entity' | 'global';
  destructive?: true;
  /** Shown as dangerous although nothing is lost. */
  danger?: true;
  /** Changes data on the back end. */
  write?: boolean;
  /** An outside AI agent may run it. */
  agentInvocable: boolean;
  /** The capability that the back end checks and logs; known only once a menu declares the action. */
  capability?: string;
  appliesTo: (object: MaybeObject) => boolean;
  available: (object: MaybeObject) => boolean | 'coming-soon';
  /** The second argument is the back end's answer. */
  run: (object: MaybeObject, answer?: ObjectMenuActionResponse) => void | Promise<void>;
  /** For the actions of views and threads that write nothing: applies a value that the user chose in the menu. */
  run_value?: (object: MaybeObject, value: unknown) => void;
};

/**
 * Receives the back end's response once the action is accepted, or the value that the user chose. For a value, it may
 * return a function that restores the previous one, or false if there is nothing to restore.
 */
export type ObjectMenuHandler = (
  object: ObjectRef,
  answer: ObjectMenuActionResponse | undefined,
  value: unknown,
) => unknown;

/** A promise is awaited, so that its failure is shown. */
type Handler<Ref extends ObjectRef> = (object: Ref) => unknown;

/** What a write needs besides its object: a new name, a configuration. */
export type PreparedFields = Omit<ObjectMenuActionRequest, 'kind' | 'object_id' | 'action_id'>;

/** The handlers of a screen. An action without a handler is not offered. */
export type ObjectActionHandlers = {
  object_actions?: Partial<Record<ObjectActionId, ObjectMenuHandler>>;
  openEntite?: Handler<EntityRef>;
  rattacherEntite?: Handler<EntityRef>;
  openChunk?: Handler<DocumentRef>;
  openDocument?: Handler<DocumentRef>;
  editVersion?: Handler<DocumentRef>;
  requestDelete?: Handler<DocumentRef>;
  requestRestore?: Handler<DocumentRef>;
  requestPurge?: Handler<DocumentRef>;
  requestInterrupt?: Handler<DocumentRef>;
  addToFonds?: () => unknown;
  /** Asks the user for the inputs of a write; null cancels the action. */
  prepare_object_action?: (object: ObjectRef, action_id: ObjectActionId) => Promise<PreparedFields | null>;
  /** `error` is null on success. Return true if the screen has displayed the failure itself. */
  on_object_outcome?: (
    object: ObjectRef,
    action_id: ObjectActionId,
    error: CapabilityErrorInfo | null,
  ) => boolean | undefined;
};

/** The actions that the screen can run on an object; narrowed to those that its menu declares, when one is given. */
export function object_action_catalogue(
  handlers: ObjectActionHandlers,
  menu?: readonly DeclaredAction[],
  t: Translate = translate,
): ObjectAction[] {
  const catalogue = [
    ...menu_actions('view', handlers, t),
    ...menu_actions('thread', handlers, t),
    ...ENTITY_ACTIONS.map((action) => fixed_action('entite', action, handlers, t)),
    ...DOCUMENT_ACTIONS.map((action) => fixed_action('document', action, handlers, t)),
    add_to_fund_action(handlers, t),
  ];
  if (!menu) return catalogue;
  return menu.flatMap(({ id, capability }) => {
    const action = catalogue.find((candidate) => candidate.id === id);
    return action ? { ...action, capability } : [];
  });
}

type ActionLook = { label_key: TextKey; icon: GlyphComponent; danger?: true };

/** The appearance of the menu actions that the manifest declares. */
const MENU_ACTION_LOOKS = {
  'view-export': { label_key: 'core.template_library.export', icon: Icon.ExternalLink },
  'view-rename': { label_key: 'core.template_library.rename_view', icon: Icon.Pencil },
  'view-delete': { label_key: 'core.template_library.delete_view', icon: Icon.Trash },
  'view-pin': { label_key: 'core.view_library.pin', icon: Icon.Pin },
  'view-apply': { label_key: 'core.entity_actions.open', icon: Icon.Eye },
  'view-save': { label_key: 'core.template_library.save_changes', icon: Icon.Save },
  'view-density': { label_key: 'core.template_library.density', icon: Icon.Sliders },
  'view-dates': { label_key: 'core.template_library.date_format', icon: Icon.CalendarClock },
  'view-table': { label_key: 'core.template_library.borders_and_stripes', icon: Icon.Table },
  'view-icons': { label_key: 'core.template_library.column_icons', icon: Icon.Template },
  'view-graph': { label_key: 'core.view_toolbar.graph', icon: Icon.Network },
  'view-columns': { label_key: 'core.view_toolbar.columns', icon: Icon.Columns },
  'thread-open': { label_key: 'core.entity_actions.open', icon: Icon.Folder },
  'thread-rename': { label_key: 'conversation.conversation_view.rename_menu', icon: Icon.Pencil },
  'thread-archive': { label_key: 'conversation.conversation_view.archive_menu', icon: Icon.Trash, danger: true },
} as const satisfies Partial<Record<ObjectActionId, ActionLook>>;
type MenuActionId = keyof typeof MENU_ACTION_LOOKS;

function is_menu_action_id(id: string): id is MenuActionId {
  return Object.hasOwn(MENU_ACTION_LOOKS, id);
}

function menu_actions(kind: 'view' | 'thread', handlers: ObjectActionHandlers, t: Translate): ObjectAction[] {
  return (object_menu_for_kind(kind)?.actions ?? []).flatMap((item) =>
    is_menu_action_id(item.id) ? menu_action(kind, item.id, item, handlers, t) : [],
  );
}

function menu_action(
  kind: 'view' | 'thread',
  id: MenuActionId,
  { write, destructive, agent_invocable }: ObjectMenuItem,
  handlers: ObjectActionHandlers,
  t: Translate,
): ObjectAction {
  const { label_key, ...look }: ActionLook = MENU_ACTION_LOOKS[id];
  const handler = handlers.object_actions?.[id];
  return {
    id,
    label: t(label_key),
    ...look,
    scope: 'entity',
    ...(destructive && { destructive }),
    write,
    agentInvocable: agent_invocable,
    appliesTo: (object) => object?.kind === kind,
    available: (object) => handler !== undefined && object?.kind === kind && allows_menu_action(object, id, write),
    run: async (object, answer) => {
      if (object) await handler?.(object, answer, undefined);
    },
    ...(!write && {
      run_value: (object, value) => {
        if (object) handler?.(object, undefined, value);
      },
    }),
  };
}

function allows_menu_action(object: ViewRef | ThreadRef, id: MenuActionId, write: boolean): boolean {
  if (object.kind === 'thread') {
    return (object.can_manage || !write) && !(id === 'thread-archive' && object.status === 'archived');
  }
  // A pin belongs to the user, whoever owns the view.
  if (id === 'view-pin') return object.source !== 'system';
  return !write || (object.can_manage && object.source !== 'system');
}

type FixedAction<Ref extends ObjectRef> = Pick<
  ObjectAction,
  'id' | 'icon' | 'destructive' | 'write' | 'agentInvocable'
> & {
  label_key: TextKey;
  /** Whether the action makes sense for the object as it is now. */
  fits?: (object: Ref) => boolean;
  handler?: (handlers: ObjectActionHandlers, object: Ref) => Handler<Ref> | undefined;
  /** Without a handler, show it as "coming soon" instead of hiding it. */
  announced?: true;
};

const ENTITY_ACTIONS: readonly FixedAction<EntityRef>[] = [
  {
    id: 'open-record',
    label_key: 'core.entity_actions.open_entity',
    icon: Icon.User,
    agentInvocable: true,
    handler: ({ openEntite }) => openEntite,
  },
  {
    id: 'link-entity',
    label_key: 'core.entity_actions.link',
    icon: Icon.Link,
    agentInvocable: true,
    handler: ({ rattacherEntite }) => rattacherEntite,
    announced: true,
  },
];

const is_live = ({ deleted }: DocumentRef) => deleted !== true;
const is_trashed = ({ deleted }: DocumentRef) => deleted === true;

const DOCUMENT_ACTIONS: readonly FixedAction<DocumentRef>[] = [
  {
    id: 'open',
    label_key: 'core.entity_actions.open',
    icon: Icon.FileText,
    agentInvocable: true,
    fits: is_live,
    handler: ({ openChunk, openDocument }, { chunkAnchor }) => (chunkAnchor ? openChunk : openDocument),
  },
  {
    id: 'edit',
    label_key: 'core.entity_actions.publish_version',
    icon: Icon.Pencil,
    agentInvocable: true,
    fits: is_live,
    handler: ({ editVersion }) => editVersion,
  },
  {
    id: 'view-relations',
    label_key: 'core.entity_actions.view_relations',
    icon: Icon.Network,
    agentInvocable: true,
    fits: is_live,
    announced: true,
  },
  {
    id: 'launch-halo',
    label_key: 'core.entity_actions.launch_halo',
    icon: Icon.Sparkles,
    agentInvocable: true,
    fits: is_live,
    announced: true,
  },
  {
    id: 'delete',
    label_key: 'core.entity_actions.delete',
    icon: Icon.Trash,
    destructive: true,
    agentInvocable: false,
    fits: is_live,
    handler: ({ requestDelete }) => requestDelete,
  },
  {
    id: 'restore',
    label_key: 'core.entity_actions.restore',
    icon: Icon.Restore,
    agentInvocable: false,
    fits: is_trashed,
    handler: ({ requestRestore }) => requestRestore,
  },
  {
    id: 'purge',
    label_key: 'core.entity_actions.purge',
    icon: Icon.Trash,
    destructive: true,
    agentInvocable: false,
    fits: is_trashed,
    handler: ({ requestPurge }) => requestPurge,
  },
  {
    id: 'interrupt-runs',
    label_key: 'core.entity_actions.interrupt_runs',
    icon: Icon.Square,
    destructive: true,
    write: true,
    agentInvocable: false,
    fits: (document) => is_live(document) && (document.running_ids ?? []).length > 0,
    handler: ({ requestInterrupt }) => requestInterrupt,
  },
];

function fixed_action<Kind extends 'entite' | 'document'>(
  kind: Kind,
  { label_key, fits, handler, announced, ...shown }: FixedAction<Extract<ObjectRef, { kind: Kind }>>,
  handlers: ObjectActionHandlers,
  t: Translate,
): ObjectAction {
  type Ref = Extract<ObjectRef, { kind: Kind }>;
  const concerns = (object: MaybeObject): object is Ref => object?.kind === kind;
  return {
    ...shown,
    label: t(label_key),
    scope: 'entity',
    appliesTo: concerns,
    available: (object) => {
      if (!concerns(object) || fits?.(object) === false) return false;
      if (handler?.(handlers, object)) return true;
      return announced ? 'coming-soon' : false;
    },
    run: async (object) => {
      if (concerns(object)) await handler?.(handlers, object)?.(object);
    },
  };
}

function add_to_fund_action({ addToFonds }: ObjectActionHandlers, t: Translate): ObjectAction {
  return {
    id: 'add-to-fund',
    label: t('core.entity_actions.add_documents'),
    icon: Icon.Plus,
    scope: 'global',
    agentInvocable: true,
    appliesTo: (object) => Boolean(object),
    available: () => addToFonds !== undefined,
    run: async () => {
      await addToFonds?.();
    },
  };
}
