/*
 * Offers a screen the actions that an object's menu declares, runs them and keeps the last failure
 * for a toast. An ordinary action asks the back end first and updates the screen only once it has
 * agreed. Setting a value works the other way round: the screen changes at once, and a refusal
 * takes the change back. Two refs, the current object and a counter of values sent, let a late
 * refusal be recognised and ignored.
 */
import { createElement, type ReactElement, useCallback, useRef } from 'react';
import { value_mark } from '#contract/kit/request-marks.ts';
import type { ObjectMenuActionResponse } from '#contract/workspace/journal-and-menu.ts';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import { object_action_error } from './object-action-errors.ts';
import { type ObjectActionFailure, ObjectActionToast } from './object-action-toast.tsx';
import {
  type MaybeObject,
  type ObjectAction,
  type ObjectActionHandlers,
  type ObjectActionId,
  type ObjectRef,
  object_action_catalogue,
  type PreparedFields,
} from './object-actions.ts';
import { documentation_menu_action, object_menu_action } from './object-menu-calls.ts';
import { type DeclaredAction, object_menu_for_kind, table_object_menu } from './object-menus.ts';

export type ObjectActions = {
  /** The actions that the object's menu declares and the screen can run, ready to be run. */
  actionsFor: (
    object: ObjectRef,
    handlers: ObjectActionHandlers,
    labels?: Partial<Record<ObjectActionId, string>>,
  ) => ObjectAction[];
  /** The last failure, until its toast is closed or another action starts. */
  error: CapabilityErrorInfo | null;
  /** To be rendered by the screen. */
  errorToast: ReactElement | null;
};

/** How the back end is asked for an action. */
export type ObjectMenuCalls = {
  object_menu_action: typeof object_menu_action;
  documentation_menu_action: typeof documentation_menu_action;
};
/**
 * A constant of the module, so the default keeps its identity between renders; a new object each
 * time would rebuild `actionsFor` on every render.
 */
const BACK_END: ObjectMenuCalls = { object_menu_action, documentation_menu_action };

/**
 * `table_id` is set only for menus found through a table, and a document can't be asked for
 * without it.
 */
type ObjectMenu = { table_id?: string; actions: readonly DeclaredAction[] };

/** The actions of the objects that a screen shows, and the toast that tells when one has failed. */
export function useObjectActions(toast_slot = 'object-action-error', calls = BACK_END): ObjectActions {
  const t = useTranslate();
  const { notice, show, toastProps } = useNotice<ObjectActionFailure>();
  /** The number of values sent, by object and action. */
  const sent_values = useRef(new Map<string, number>());
  // The key of the object last passed to `actionsFor`. Being a ref, it gives a late refusal the
  // present value, not the one from when the request was sent.
  const current_object = useRef('');

  const actionsFor = useCallback<ObjectActions['actionsFor']>(
    (object, handlers, labels = {}) => {
      current_object.current = object_key(object);
      const menu = declared_menu(object);
      if (!menu) return [];

      // The screen hears of the failure first; the toast shows unless its handler returns exactly
      // true.
      const fail = (failed: ObjectRef, id: ObjectActionId, thrown: unknown, restored = false) => {
        const error = object_action_error(thrown);
        if (handlers.on_object_outcome?.(failed, id, error) !== true) show({ error, restored });
      };

      /** Waits for the back end, then updates the screen. */
      const run = async (action: ObjectAction, target: MaybeObject) => {
        if (!target) return;
        show(null);
        try {
          // Three results: an action that doesn't write gets an empty object and goes on; null
          // means that the user gave up, and ends the run without an outcome; undefined, from a
          // write without a prepare handler, makes `request_action` throw.
          const prepared = action.write ? await handlers.prepare_object_action?.(target, action.id) : {};
          if (prepared === null) return;
          const request = request_action(calls, menu, target, action.id, prepared);
          const answer = await (action.write ? until_written(request) : request);
          // Runs inside the same try, so a screen handler that fails after the back end agreed is
          // reported too.
          await action.run(target, answer);
          handlers.on_object_outcome?.(target, action.id, null);
        } catch (thrown) {
          fail(target, action.id, thrown);
        }
      };

      /** Optimistic: updates the screen at once, and rolls back if the back end refuses. */
      const run_value = (id: ObjectActionId, target: MaybeObject, value: unknown) => {
        const handler = handlers.object_actions?.[id];
        if (!target || !handler) return;
        show(null);
        let rollback: unknown;
        try {
          // There is no answer yet, hence undefined. What the handler returns is kept as the way
          // back, if it is a function.
          rollback = handler(target, undefined, value);
        } catch (thrown) {
          fail(target, id, thrown);
          return;
        }
        // The change stays on the screen, and no request follows.
        if (!is_recorded(target, value)) return;

        const key = `${object_key(target)} ${id}`;
        const number = (sent_values.current.get(key) ?? 0) + 1;
        sent_values.current.set(key, number);
        const request = { kind: target.kind, object_id: target.id, action_id: id, config: { menu_value: value } };
        // Only a refusal is followed up; on success `on_object_outcome` is not called for a value.
        calls.object_menu_action(request).catch((thrown: unknown) => {
          // If values 1 and 2 were sent and 1 is refused, the counter stands at 2, so the refusal
          // is dropped: rolling back would undo the newer choice.
          const is_latest = sent_values.current.get(key) === number;
          if (!is_latest || current_object.current !== object_key(target)) return;
          const { restored, error } = roll_back(rollback, thrown);
          fail(target, id, error, restored);
        });
      };

      return object_action_catalogue(handlers, menu.actions, t).map((action) => ({
        ...action,
        label: labels[action.id] ?? action.label,
        // `action` is still the catalogue's entry here, so the `action.run` inside `run` reaches
        // the screen's handler and doesn't call itself.
        run: (target) => run(action, target),
        ...(action.run_value && { run_value: (target, value) => run_value(action.id, target, value) }),
      }));
    },
    [t, show, calls],
  );

  const errorToast =
    notice && createElement(ObjectActionToast, { ...notice.value, toast_props: toastProps, data_slot: toast_slot });
  return { actionsFor, error: notice?.value.error ?? null, errorToast };
}

/**
 * The kind is part of the key, so a view and a thread with the same id stay distinct.
 */
function object_key({ kind, id }: ObjectRef): string {
  return `${kind} ${id}`;
}

/**
 * Views and threads have their menu declared by a module, other kinds by a table. Without exactly
 * one declaration the result is undefined, and the screen gets no actions.
 */
function declared_menu({ kind }: ObjectRef): ObjectMenu | undefined {
  return kind === 'view' || kind === 'thread' ? object_menu_for_kind(kind) : table_object_menu(kind);
}

/** An unprepared write, or an object that no operation accepts, is a programming error. */
async function request_action(
  calls: ObjectMenuCalls,
  { table_id }: ObjectMenu,
  { kind, id: object_id, title }: ObjectRef,
  action_id: ObjectActionId,
  prepared: PreparedFields | undefined,
): Promise<ObjectMenuActionResponse | undefined> {
  if (prepared && (kind === 'view' || kind === 'thread')) {
    // The prepared fields come first, so they can't replace the kind, the id or the action.
    const request = { ...prepared, kind, object_id, action_id };
    if (action_id !== 'thread-rename') return calls.object_menu_action(request);
    // A rename also passes a mark of the title that the screen held, as the value being replaced.
    return calls.object_menu_action(request, { replaced_value: await value_mark({ name: title }) });
  }
  if (prepared && kind === 'document' && table_id) {
    // Prepared fields are not sent for a document, and its handler gets no answer.
    await calls.documentation_menu_action({ table_id, action_id, document_id: object_id });
    return undefined;
  }
  // The function is async, so this becomes a rejection that `run` catches and reports like a
  // refusal.
  throw new Error('CAPABILITY_INVALID_INPUT');
}

/** Application-wide choices and unsaved views are local to this window, and not sent to the back end. */
function is_recorded(object: ObjectRef, value: unknown): object is Extract<ObjectRef, { kind: 'view' | 'thread' }> {
  if (object.kind === 'thread') return true;
  if (object.kind !== 'view' || object.source === 'system' || object.resource_kind === '') return false;
  // Null is a value that gets sent; it is tested first because `in` would throw on it.
  return !(typeof value === 'object' && value !== null && 'scope' in value && value.scope === 'application');
}

/**
 * A rollback counts as done unless it returns exactly false, so one that returns nothing is a
 * success. If it throws, its own error is reported instead of the refusal.
 */
function roll_back(rollback: unknown, refusal: unknown): { restored: boolean; error: unknown } {
  if (typeof rollback !== 'function') return { restored: false, error: refusal };
  try {
    return { restored: rollback() !== false, error: refusal };
  } catch (error) {
    return { restored: false, error };
  }
}
