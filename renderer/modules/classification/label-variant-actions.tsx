/*
 * Turns one label variant into a provenance chip and, when the caller allows it, an edit button.
 * The variant's status and company settle which decisions the chip's provenance carries; the
 * caller decides on rights by passing or leaving out the callbacks.
 */
import type { ConceptLabelVariantRecord as Variant } from '#contract/directory/natures-and-labels.ts';
import { ProvenanceChip } from '#renderer/core/views/cells/provenance-chip.tsx';
import type { ValueProvenance } from '#renderer/core/views/model/types.ts';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';

export type VariantDecision = 'approve' | 'reject';

/**
 * Typed by the contract's origins, so a new origin does not compile until it has a text here.
 */
const ORIGINS: Record<Variant['origin'], TextKey> = {
  human: 'settings.concept_labels.human',
  agent: 'settings.concept_labels.agent',
  process: 'settings.concept_labels.process',
  pack: 'settings.concept_labels.pack',
};
const STATUSES: Record<Variant['review_status'], TextKey> = {
  proposed: 'settings.concept_labels.proposed',
  approved: 'settings.concept_labels.approved',
  rejected: 'settings.concept_labels.rejected',
};

type VariantActionsProps = {
  variant: Variant;
  /** Offered on a variant that the firm's people or agents proposed. */
  onDecide?: (decision: VariantDecision) => Promise<unknown>;
  /**
   * Without it the row has no pencil.
   */
  onEdit?: () => void;
};

/** The provenance of one label variant, and what the user may do with it. */
export function VariantActions({ variant, onDecide, onEdit }: VariantActionsProps) {
  const t = useTranslate();
  const { label, origin, review_status, company_id } = variant;
  // The credential that made the proposal takes precedence over the person.
  const proposer = variant.proposed_credential ?? variant.proposed_by;
  const proposee = review_status === 'proposed';
  // Needs a proposed variant that belongs to a company. An approved one, or one whose company is
  // null, gets no decision even if `onDecide` is passed.
  const decide = proposee && company_id !== null ? onDecide : undefined;
  // A null company marks the value as protected, which also selects the lock icon. The detail
  // joins origin, status and proposer with a dot, and a missing proposer leaves no trailing
  // separator. `useWriteDate` is a hook, so it must stay outside any condition; an empty date
  // becomes undefined. The two decision callbacks are absent, not undefined, when no decision is
  // possible.
  const provenance: ValueProvenance = {
    assignation_id: variant.variant_id,
    protegee: company_id === null,
    detail: [t(ORIGINS[origin]), t(STATUSES[review_status]), proposer].filter(Boolean).join(' · '),
    date: useWriteDate()(variant.approved_at) || undefined,
    proposee,
    ...(decide && { approuver: () => decide('approve'), refuser: () => decide('reject') }),
  };
  const show_provenance = t('settings.concept_labels.provenance');
  const edit = t('settings.concept_labels.edit');
  const Glyph = provenance.protegee ? Icon.Lock : Icon.Info;
  // Icons, because the table is in a narrow panel. The decisions are offered in the provenance popover.
  return (
    <>
      <ProvenanceChip provenance={provenance} libelle={label}>
        <span title={show_provenance} className={icon_button_classes({ row: true })}>
          <Glyph className="size-4" />
        </span>
      </ProvenanceChip>
      {onEdit && (
        <RowButton aria-label={edit} tooltip={edit} onPress={onEdit}>
          <Icon.Pencil />
        </RowButton>
      )}
    </>
  );
}
