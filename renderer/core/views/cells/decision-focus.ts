import type { ApprovalAction } from '../model/types.ts';
import { CELL_SELECTOR, focus_is_lost, force_focus } from './cell-focus.ts';

export const CHIP_SELECTOR = '[data-slot="tag"], [data-slot="badge"]';
export const PROVENANCE_TRIGGER_SELECTOR = '[data-slot="provenance-trigger"]';

const POPOVER_SELECTOR = '[data-slot="provenance-detail"]';
const FRAME_SELECTOR = `[data-slot="chip-picker"], [data-slot="chips-overflow-panel"], ${POPOVER_SELECTOR}, ${CELL_SELECTOR}, [data-slot="relations-tableau"]`;
const FRAME_CONTROL_SELECTOR = 'input:enabled, button:enabled:not([data-slot^="provenance-"])';

/** Where the focus goes when a decision removes the button that had it. */
export type DecisionFocus = {
  /** Places the focus if it was lost. May be called several times: the page is redrawn some time after the decision. */
  restore: () => void;
  cancel: () => void;
};

/** Notes the surroundings of a decision's button. A focus that lands elsewhere in the meantime cancels the return. */
export function remember_decision_focus(button: HTMLElement, gesture: ApprovalAction): DecisionFocus {
  // A popover is portalled to the end of the page, so its chip is found through the button that opened it.
  const popover = button.closest(POPOVER_SELECTOR);
  const origin = (popover && document.querySelector(`[aria-controls="${CSS.escape(popover.id)}"]`)) ?? button;
  const frames = [button, origin].map((element) => element.closest<HTMLElement>(FRAME_SELECTOR));
  const chip = origin.closest<HTMLElement>(CHIP_SELECTOR);
  const list = chip?.closest('[data-badges-liste]') ?? chip?.parentElement;
  const position = chip && list ? chips_of(list).indexOf(chip) : -1;

  const pending = new AbortController();
  const cancel = () => pending.abort();
  document.addEventListener('focusin', ({ target }) => target === button || target === popover || cancel(), {
    signal: pending.signal,
  });

  function focus_target(): HTMLElement | null | undefined {
    const frame = frames.find((element) => element?.isConnected);
    if (gesture === 'approuver') return frame?.querySelector<HTMLElement>(FRAME_CONTROL_SELECTOR) ?? frame;
    const chips = list?.isConnected ? chips_of(list) : [];
    const successor = chips[position] ?? chips.at(-1);
    return successor?.querySelector<HTMLElement>(PROVENANCE_TRIGGER_SELECTOR) ?? successor ?? frame;
  }

  function restore() {
    if (pending.signal.aborted || !focus_is_lost()) return;
    cancel();
    const target = focus_target();
    if (target) force_focus(target);
  }

  return { restore, cancel };
}

function chips_of(list: Element): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>(CHIP_SELECTOR)];
}
