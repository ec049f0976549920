import { CONSULTATION_CALL, type ConsultationEvent } from '#contract/workspace/journal-and-menu.ts';
import { post_function } from '#renderer/app/clients/function-calls.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { NEW_TAB_ID_PREFIX, tab_target } from '#renderer/shell/state/tab-ids.ts';
import type { WorkspaceTab } from '#renderer/shell/state/types.ts';

export const JOURNAL_TARGET_MAX = 512;
export const JOURNAL_TITLE_MAX = 200;
export const JOURNAL_OPEN_ATTEMPTS = 3;

type Destination = Pick<ConsultationEvent, 'module' | 'cible' | 'titre' | 'icone'>;
type JournaledTab = Pick<WorkspaceTab, 'id' | 'key' | 'title' | 'icon'>;

/** The open tabs at one moment. `on_written` is called after the writes that they cause, if one succeeded. */
export type JournalState = {
  tabs: readonly JournaledTab[];
  module_of: (target: string) => string | undefined;
  on_written: () => unknown;
};

export async function shell_consultation_record(event: ConsultationEvent): Promise<void> {
  const { data, error } = await post_function(CONSULTATION_CALL, CONSULTATION_CALL.request.parse(event));
  if (error) throw new CapabilityError(await capability_error_from_invoke(error));
  if (!CONSULTATION_CALL.response.safeParse(data).success) throw new Error('SHELL_CONSULTATION_NOT_JOURNALED');
}

/** Browsers offer no random UUID on a page served over plain HTTP. */
export function new_journal_session_id(): string {
  return globalThis.crypto?.randomUUID?.() ?? `sess-${Date.now()}-${Math.random().toString(16).slice(2)}`;
}

/**
 * The journal of one window. Call the returned function at each change of the tabs: it writes the exits and openings,
 * one after another, and resolves when they are done. It never rejects; failures only reach the console.
 */
export function open_journal(record = shell_consultation_record): (state: JournalState) => Promise<void> {
  const session_id = new_journal_session_id();
  /** Recorded as open, or about to be. */
  const open = new Map<string, Destination>();
  const confirmed = new Set<string>();
  const automatic = new Map<string, boolean>();
  const failures = new Map<string, number>();
  let is_initial = true;
  let writes = Promise.resolve();

  async function write_exit(destination: Destination): Promise<boolean> {
    const { cible } = destination;
    if (!confirmed.has(cible)) {
      automatic.delete(cible);
      return false;
    }
    try {
      await record({ action: 'consultation.sortie', session_id, ...destination, automatique: null });
      confirmed.delete(cible);
      automatic.delete(cible);
      return true;
    } catch (error) {
      if (!open.has(cible)) open.set(cible, destination);
      console.warn('[journal] sortie non journalisée', cible, error);
      return false;
    }
  }

  async function write_opening(destination: Destination): Promise<boolean> {
    const { cible } = destination;
    try {
      const automatique = automatic.get(cible) ?? false;
      await record({ action: 'consultation.ouverture', session_id, ...destination, automatique });
      confirmed.add(cible);
      failures.delete(cible);
      return true;
    } catch (error) {
      // The tab may have been closed and opened again meanwhile; that later opening keeps its place.
      if (open.get(cible) === destination) open.delete(cible);
      const attempts = (failures.get(cible) ?? 0) + 1;
      failures.set(cible, attempts);
      if (attempts >= JOURNAL_OPEN_ATTEMPTS) {
        console.warn('[journal] ouverture abandonnée après', attempts, 'tentatives', cible, error);
      }
      return false;
    }
  }

  return ({ tabs, module_of, on_written }) => {
    const present = new Set(tabs.map(tab_target));
    const destinations = destinations_of(tabs, module_of);
    for (const { cible } of destinations) if (!automatic.has(cible)) automatic.set(cible, is_initial);
    if (destinations.length > 0 || tabs.some(({ id }) => id.startsWith(NEW_TAB_ID_PREFIX))) is_initial = false;
    for (const memory of [automatic, failures]) {
      for (const target of memory.keys()) if (!present.has(target) && !open.has(target)) memory.delete(target);
    }

    const exits = [...open.values()].filter(({ cible }) => !present.has(cible));
    const openings = destinations.filter(
      ({ cible }) => !open.has(cible) && (failures.get(cible) ?? 0) < JOURNAL_OPEN_ATTEMPTS,
    );
    if (exits.length + openings.length === 0) return writes;
    for (const { cible } of exits) open.delete(cible);
    for (const destination of openings) open.set(destination.cible, destination);

    writes = writes
      .then(async () => {
        const written: boolean[] = [];
        for (const destination of exits) written.push(await write_exit(destination));
        for (const destination of openings) written.push(await write_opening(destination));
        if (written.includes(true)) on_written();
      })
      .catch((error) => console.warn('[journal] écriture abandonnée (fail-soft)', error));
    return writes;
  };
}

/** One for each target that belongs to a module; of two tabs that show the same target, the later one counts. */
function destinations_of(tabs: JournalState['tabs'], module_of: JournalState['module_of']): Destination[] {
  const by_target = new Map<string, Destination>();
  for (const tab of tabs) {
    const cible = tab_target(tab);
    const module = cible.length > JOURNAL_TARGET_MAX ? undefined : module_of(cible);
    if (module) by_target.set(cible, { module, cible, titre: journal_title(tab.title), icone: tab.icon ?? null });
  }
  return [...by_target.values()];
}

/** The contract counts UTF-16 units, so the cut does too, without splitting a character. */
function journal_title(title: string): string {
  const cut = title.trim().slice(0, JOURNAL_TITLE_MAX);
  return cut.replace(/[\uD800-\uDBFF]$/, '') || translate('core.navigation_journal.untitled');
}
