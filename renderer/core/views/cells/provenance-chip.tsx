import {
  type ComponentProps,
  cloneElement,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  useId,
  useRef,
  useState,
} from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tag } from '#renderer/ui/tag.tsx';
import type { ValueProvenance } from '../model/types.ts';
import { CellPopover } from './cell-popover.tsx';
import { is_pending_provenance } from './proposal-rules.ts';
import { focus_gesture, InsideChipContext, ProvenanceMarker } from './provenance-marker.tsx';

export type ProvenanceChipProps = {
  provenance: ValueProvenance;
  libelle: string;
  /** Drawn inside the chip: normally a `ProvenanceMarker` of the same provenance. */
  gestes?: ReactNode;
  /** The chip stands in a row that holds as many as fit on one line. */
  fitted?: boolean;
  /** The chip, normally a `Tag` or a `Badge`. */
  children: ReactElement<ComponentProps<'span'>>;
};

/**
 * The buttons lie over the end of the label. On a chip so short that they would cover its middle, where a click asks
 * for the justification, they stay away: its popover has them too, and the keyboard still reaches them.
 */
const ACTIONS_CLASSES =
  '@container pointer-events-none absolute inset-0 @max-[92px]:*:not-has-focus-visible:pointer-events-none! @max-[92px]:*:not-has-focus-visible:opacity-0!';

/** Just long enough for the buttons. A row without room to spare keeps its short chips short. */
const ACTIONS_ROOM = 'min-w-[96px]';

/** Turns the content of a chip into a button that shows where its value comes from. */
export function ProvenanceChip({ provenance, libelle, gestes, fitted, children: chip }: ProvenanceChipProps) {
  const t = useTranslate();
  const popover_id = useId();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, set_open] = useState(false);

  const pending = is_pending_provenance(provenance);
  const is_chip = chip.type === Tag || chip.type === Badge;
  const reveals_gestures = is_chip && (pending || Boolean(gestes));
  const trigger_name = t('core.provenance.show_detail_named', { label: libelle });

  function handle_key(event: KeyboardEvent<HTMLElement>) {
    if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return;
    if (!focus_gesture(event.currentTarget, event.key === 'ArrowRight' ? 'approuver' : 'refuser')) return;
    event.preventDefault();
    event.stopPropagation();
  }

  return cloneElement(
    chip,
    {
      role: 'group',
      'aria-label': provenance.proposee ? t('core.provenance.proposal_group', { label: libelle }) : libelle,
      className: merge_classes(
        chip.props.className,
        reveals_gestures && 'group/chip relative',
        is_chip && pending && gestes && !fitted && ACTIONS_ROOM,
      ),
    },
    <button
      ref={trigger}
      type="button"
      data-slot="provenance-trigger"
      aria-label={trigger_name}
      aria-haspopup="dialog"
      aria-expanded={open}
      aria-controls={open ? popover_id : undefined}
      className="inline-flex h-full min-w-0 cursor-pointer items-center gap-1 rounded-sm text-start -outline-offset-2"
      onKeyDown={handle_key}
      onClick={(event) => {
        event.stopPropagation();
        set_open(!open);
      }}
    >
      {chip.props.children}
    </button>,
    gestes && (is_chip || !pending) && (
      <InsideChipContext value={is_chip}>
        <span className={pending ? ACTIONS_CLASSES : 'contents'} inert={pending && open}>
          {gestes}
        </span>
      </InsideChipContext>
    ),
    open && (
      <CellPopover
        id={popover_id}
        data-slot="provenance-detail"
        aria-label={trigger_name}
        anchorRef={trigger}
        onClose={() => set_open(false)}
        sideOffset={4}
        className="flex flex-col gap-1 wrap-anywhere"
        onOpenAutoFocus={(event) => {
          // Enter must not approve by accident.
          event.preventDefault();
          document.getElementById(popover_id)?.focus();
        }}
      >
        {pending ? <ProvenanceMarker provenance={provenance} libelle={libelle} detail /> : <p>{provenance.detail}</p>}
        {provenance.date && <p className="text-meta text-text-secondary">{provenance.date}</p>}
        {provenance.extrait && (
          <p className="border-s-2 border-border-subtle ps-2 text-text-secondary">{provenance.extrait}</p>
        )}
      </CellPopover>
    ),
  );
}
