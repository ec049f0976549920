import { createContext, type KeyboardEvent, type SyntheticEvent, useContext, useEffect, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { BADGE_ACTION_BUTTON_CLASSES, BADGE_ACTIONS_CLASSES } from '#renderer/ui/badge-tones.ts';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import type { ApprovalAction, ValueProvenance } from '../model/types.ts';
import { failure_message } from './block-approval.ts';
import {
  CHIP_SELECTOR,
  type DecisionFocus,
  PROVENANCE_TRIGGER_SELECTOR,
  remember_decision_focus,
} from './decision-focus.ts';
import { useLazyTooltip } from './lazy-tooltip.tsx';
import { is_pending_provenance } from './proposal-rules.ts';

/** True for the action buttons that `ProvenanceChip` draws inside its chip. */
export const InsideChipContext = createContext(false);

export type ProvenanceMarkerProps = {
  provenance: ValueProvenance | null | undefined;
  libelle?: string;
  /** Shows what produced a proposal, and puts the buttons in the tab order. */
  detail?: boolean;
  /** No popover offers the actions, so those of a decided value stay visible on touch screens. */
  sans_bulle?: boolean;
  /** With `detail`: only the text of a pending proposal, without its actions. */
  texte_seul?: boolean;
  /** Lies over the end of the chip, whose element must be a positioned `group/chip`. */
  surplomb?: boolean;
};

const GESTURES = {
  approuver: {
    slot: 'provenance-approve',
    name: 'core.provenance.approve',
    named: 'core.provenance.approve_named',
    running: 'core.provenance.approval_in_progress',
    failed: 'core.provenance.approval_failed',
  },
  refuser: {
    slot: 'provenance-refuse',
    name: 'core.provenance.refuse',
    named: 'core.provenance.refuse_named',
    running: 'core.provenance.refusal_in_progress',
    failed: 'core.provenance.refusal_failed',
  },
} as const;

const CELL_EDGE_CLASSES = 'end-0 top-1/2 flex -translate-y-1/2 items-center gap-px rounded-sm bg-surface-raised';

function placement_classes(inerte_sans_survol: boolean) {
  const reveal = { overlay: true, transition: false, inerte_sans_survol };
  return {
    chip: `${BADGE_ACTIONS_CLASSES} ${hover_reveal_classes({ ...reveal, group: 'chip' })}`,
    cell: `${CELL_EDGE_CLASSES} ${hover_reveal_classes({ ...reveal, group: 'cell' })}`,
    inline: 'inline-flex items-center gap-1',
  };
}
const HIDDEN_ON_TOUCH = placement_classes(true);
const SHOWN_ON_TOUCH = placement_classes(false);

/** The approve and refuse buttons of one value, or the glyph of its provenance when there is nothing to decide. */
export function ProvenanceMarker({ provenance, ...options }: ProvenanceMarkerProps) {
  return provenance ? <Marker {...options} provenance={provenance} /> : null;
}

function Marker(props: ProvenanceMarkerProps & { provenance: ValueProvenance }) {
  const { provenance, libelle, detail = false, sans_bulle = false, texte_seul = false, surplomb = false } = props;
  const t = useTranslate();
  const in_chip = useContext(InsideChipContext);
  const { running, error, run } = useDecision(provenance);

  const pending = is_pending_provenance(provenance);
  const state = { 'data-slot': 'provenance-valeur', 'data-approbation': pending ? 'proposed' : undefined };
  const overlay = surplomb || (!detail && (pending || in_chip));
  const explanation = detail && pending && (
    <span data-slot="provenance-texte" className={overlay && !texte_seul ? 'sr-only' : 'min-w-0 grow wrap-anywhere'}>
      {provenance.detail}
    </span>
  );
  if (explanation && texte_seul) return <span {...state}>{explanation}</span>;

  const can_approve = provenance.approuver !== undefined && provenance.protegee !== true;
  const can_refuse = provenance.refuser !== undefined && pending;
  const placements = !surplomb && (pending || !sans_bulle) ? HIDDEN_ON_TOUCH : SHOWN_ON_TOUCH;
  const StateGlyph = provenance.protegee ? Icon.Lock : Icon.Sparkles;

  const button = (gesture: ApprovalAction, glyph: GlyphComponent, help: string) => (
    <GestureButton
      slot={GESTURES[gesture].slot}
      name={libelle ? t(GESTURES[gesture].named, { label: libelle }) : t(GESTURES[gesture].name)}
      help={error ?? (running === gesture ? t(GESTURES[gesture].running) : help)}
      glyph={glyph}
      tabStop={detail}
      busy={running === gesture}
      disabled={running !== null || provenance.occupe === true}
      onPress={(element) => run(gesture, element)}
    />
  );

  return (
    <span {...state} className={overlay ? placements.chip : placements[detail ? 'inline' : 'cell']}>
      {explanation}
      {can_approve &&
        button(
          'approuver',
          pending ? Icon.Check : Icon.Sparkles,
          t('core.provenance.approve_detail', { detail: provenance.detail }),
        )}
      {can_refuse && button('refuser', Icon.X, provenance.refuse_detail ?? t('core.provenance.refuse_detail'))}
      {!can_approve && !can_refuse && (
        <span role="img" aria-label={provenance.detail} title={provenance.detail} className="flex px-0.5">
          <StateGlyph className="size-3" />
        </span>
      )}
      {error && (
        <InlineAlert tone="error" density="inline" icon={false} slot="provenance-valeur-erreur" className="sr-only">
          {error}
        </InlineAlert>
      )}
    </span>
  );
}

/** Runs one decision at a time and keeps the keyboard focus near the value when its button disappears. */
function useDecision(provenance: ValueProvenance) {
  const t = useTranslate();
  const [running, set_running] = useState<ApprovalAction | null>(null);
  const [error, set_error] = useState<string | null>(null);
  const focus = useRef<DecisionFocus>(undefined);

  // An approved value loses its buttons and a refused one its chip, before or after the decision has completed.
  const decided = !is_pending_provenance(provenance);
  const is_protected = provenance.protegee === true;
  useEffect(() => {
    if (decided || is_protected) focus.current?.restore();
  }, [decided, is_protected]);
  useEffect(
    () => () => {
      const last = focus.current;
      if (!last) return;
      setTimeout(() => {
        last.restore();
        last.cancel();
      });
    },
    [],
  );

  async function run(gesture: ApprovalAction, button: HTMLElement) {
    if (running !== null || provenance.occupe) return;
    focus.current?.cancel();
    const return_focus = remember_decision_focus(button, gesture);
    focus.current = return_focus;
    set_running(gesture);
    set_error(null);
    try {
      await until_written(provenance[gesture]?.());
      setTimeout(return_focus.restore);
    } catch (failure) {
      return_focus.cancel();
      set_error(failure_message(failure, t(GESTURES[gesture].failed)));
    } finally {
      set_running(null);
    }
  }

  return { running, error, run };
}

/** Focuses the approve or refuse button of the chip around `from`. Tells whether the focus moved. */
export function focus_gesture(from: Element, gesture: ApprovalAction): boolean {
  const scope = from.closest(CHIP_SELECTOR) ?? from.closest('[data-slot="provenance-valeur"]');
  const button = scope?.querySelector<HTMLElement>(`[data-slot="${GESTURES[gesture].slot}"]`);
  if (!button || button === from) return false;
  button.focus();
  return true;
}

type GestureButtonProps = {
  slot: string;
  name: string;
  help: string;
  glyph: GlyphComponent;
  tabStop: boolean;
  busy: boolean;
  disabled: boolean;
  onPress: (button: HTMLElement) => void;
};

const GESTURE_BUTTON_CLASSES = `${BADGE_ACTION_BUTTON_CLASSES} relative -outline-offset-1 aria-disabled:cursor-not-allowed aria-disabled:opacity-60`;
const stop = (event: SyntheticEvent) => event.stopPropagation();

function GestureButton({ slot, name, help, glyph: Glyph, tabStop, busy, disabled, onPress }: GestureButtonProps) {
  const { triggers, tooltip } = useLazyTooltip(help);

  function handle_key(event: KeyboardEvent<HTMLElement>) {
    const button = event.currentTarget;
    const trigger = button.closest(CHIP_SELECTOR)?.querySelector<HTMLElement>(PROVENANCE_TRIGGER_SELECTOR);
    if (event.key === 'Escape' && !tabStop && trigger) trigger.focus();
    else if (event.key === 'ArrowLeft') focus_gesture(button, 'approuver');
    else if (event.key === 'ArrowRight') focus_gesture(button, 'refuser');
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <button
      type="button"
      {...triggers}
      data-slot={slot}
      data-captures-escape={tabStop ? undefined : ''}
      aria-label={name}
      aria-busy={busy || undefined}
      aria-disabled={disabled || undefined}
      tabIndex={tabStop ? 0 : -1}
      className={GESTURE_BUTTON_CLASSES}
      onPointerDown={stop}
      onKeyDown={handle_key}
      onClick={(event) => {
        event.stopPropagation();
        onPress(event.currentTarget);
      }}
    >
      <Glyph />
      {tooltip}
    </button>
  );
}
