import { useMemo, useRef, useState } from 'react';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import type { DashboardLayout } from '#renderer/core/views/saved/dashboard-layout.ts';
import {
  type DashboardLayoutStore,
  purge_legacy_dashboard_layout,
  read_legacy_dashboard_layout,
} from '#renderer/core/views/saved/legacy-dashboard-layout.ts';
import { dashboard_resource_kind } from '#renderer/core/views/saved/saved-views.ts';
import {
  type DashboardLayoutPersistence,
  useDashboardLayout,
} from '#renderer/core/views/saved/use-dashboard-layout.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';

type Gesture = 'save' | 'reset';
/** The notice that the account's layout replaced the one kept on this machine. */
type ConflictNotice = { actif: boolean; acquitter: (open: boolean) => void };

export type DashboardEditState = ReturnType<typeof useDashboardEditState>;

/** The editing cycle of a dashboard: changes go to a working layout, which is saved when the user is done. */
export function useDashboardEditState(persistance: DashboardLayoutPersistence, conflict?: ConflictNotice) {
  const t = useTranslate();
  const [editing, set_editing] = useState(false);
  const [working, set_working] = useState<DashboardLayout | null>(null);
  useUnsavedInput(working !== null);
  const latest = useRef<DashboardLayout | null>(null);
  /** The stored layout that the user has begun to change. */
  const seen = useRef<unknown>(undefined);
  const [confirmationReset, demanderReset] = useState(false);
  const [confirmationAbandon, demanderAbandon] = useState(false);
  const [gesteEnEchec, set_failed] = useState<Gesture>();
  /** Another window has saved its own arrangement, and the user has to choose between the two. */
  const [is_contested, set_contested] = useState(false);
  const [failure_count, set_failure_count] = useState(0);
  const [toastOuvert, fermerToast] = useState(false);

  function changer(layout: DashboardLayout | null) {
    if (!latest.current) seen.current = persistance.stored;
    latest.current = layout;
    set_working(layout);
  }

  function clear_failure() {
    set_failed(undefined);
    fermerToast(false);
  }

  function leave() {
    changer(null);
    clear_failure();
    set_editing(false);
  }

  function fail(gesture: Gesture, error?: unknown) {
    set_failed(gesture);
    set_contested(error instanceof ValueConflict);
    set_failure_count((count) => count + 1);
    fermerToast(true);
  }

  function terminer() {
    const saved = latest.current;
    if (!saved) return leave();
    clear_failure();
    persistance.save(saved, seen.current).then(
      // A change made during the save is newer than what was saved, so editing goes on.
      () => {
        seen.current = saved;
        return latest.current && latest.current !== saved ? clear_failure() : leave();
      },
      (error: unknown) => {
        // The user now knows of the other one, and may replace it.
        if (error instanceof ValueConflict) seen.current = error.stored;
        fail('save', error);
      },
    );
  }

  const failure = gesteEnEchec === 'reset' ? persistance.resetError : persistance.saveError;
  return {
    persistance,
    editing,
    layout: working ?? persistance.layout,
    editionPossible: !persistance.isPending && !persistance.isError && !persistance.repriseError,
    confirmationReset,
    confirmationAbandon,
    gesteEnEchec,
    messageEchec: gesteEnEchec && (failure ?? t('core.dashboard_chrome.unknown_error')),
    /** Changes with every failure, so that its toast is shown afresh. */
    failure_count,
    toastOuvert,
    conflitRepris: conflict?.actif ?? false,
    commencer() {
      set_editing(true);
      // The layout is saved whole: another window of the user may have changed it since it was read.
      void persistance.read_again();
    },
    changer,
    terminer,
    is_contested,
    keep_other: () => persistance.read_again().then(leave),
    demanderReset,
    demanderAbandon,
    reinitialiser() {
      demanderReset(false);
      clear_failure();
      persistance.reset().then(leave, () => fail('reset'));
    },
    abandonner() {
      demanderAbandon(false);
      void persistance.abandonnerReprise();
    },
    fermerToast,
    acquitterConflit: (open: boolean) => conflict?.acquitter(open),
  };
}

/** The edit state of a module's dashboard, which takes over a layout that an earlier version kept on this machine. */
export function useDashboardLayoutEdition(owner: string, default_layout: DashboardLayout): DashboardEditState {
  const [actif, acquitter] = useState(false);
  const store = useMemo<DashboardLayoutStore>(
    () => ({
      lire: () => read_legacy_dashboard_layout(owner),
      purger: () => purge_legacy_dashboard_layout(owner),
      onConflit: () => acquitter(true),
    }),
    [owner],
  );
  const persistance = useDashboardLayout(dashboard_resource_kind(owner), default_layout, store);
  return useDashboardEditState(persistance, { actif, acquitter });
}
