/*
 * Renders what surrounds the fields of one form row. The block reads lists that run parallel to
 * the rows, picks the entry at the row's index and leaves out whatever has none. The result and
 * the proposals are worked out by separate components that take the same form and index. Nothing
 * is stored here: each gesture goes to a callback of the form, and the new state comes back
 * through the props.
 */
import { ProvenanceChip } from '#renderer/core/views/cells/provenance-chip.tsx';
import { ProvenanceMarker } from '#renderer/core/views/cells/provenance-marker.tsx';
import type { ValueProvenance } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { is_row_locked, is_row_settled, type RowsForm, uses_assistant } from './form-rows.ts';

type RowProps = { form: RowsForm; index: number };

/**
 * Skipped shares the tone of success, so the text of the result has to tell the two apart.
 */
const RESULT_TONES = { failed: 'error', partial: 'warning', success: 'info', skipped: 'info' } as const;

/** What there is to know and to decide about one row: its result, its actions, its decision, its proposals. */
export function RowBlock({ form, index }: RowProps) {
  // The gestures do not share one condition: action and retry buttons follow the form's disabled
  // flag, the decision radios follow is_row_settled, and proposals follow is_row_locked together
  // with the field's own editable flag.
  const { rows_input, creation, slot, disabled } = form;
  const { retry } = rows_input;
  // A row may have no entry, in which case neither the reason nor the choices appear. With the
  // assistant the radios are left out even when choices exist, while the reason still shows.
  const decision = rows_input.decisions?.[index];
  return (
    <>
      <RowResult form={form} index={index} />
      {creation?.note && (
        <p role="note" data-slot={`${slot}-note`} className="text-small text-text-secondary">
          {creation.note}
        </p>
      )}
      <div className="flex flex-wrap gap-2 empty:hidden">
        {rows_input.actions?.[index]?.map(({ key, label, onClick }) => (
          <Button key={key} size="sm" disabled={disabled} onClick={onClick}>
            {label}
          </Button>
        ))}
        {retry?.indices.includes(index) && (
          <Button size="sm" disabled={disabled} onClick={() => retry.onRetry(index)}>
            {retry.label}
          </Button>
        )}
      </div>
      {decision?.reason && (
        <InlineAlert tone={decision.state === 'refused' ? 'error' : 'warning'} slot={`${slot}-decision-${index}`}>
          {decision.reason}
        </InlineAlert>
      )}
      {!uses_assistant(form) && decision?.choices && (
        <div role="radiogroup" aria-label={rows_input.labels?.[index]} className="flex flex-wrap gap-x-4 gap-y-1">
          {decision.choices.map(({ value, label }) => (
            <label key={value} className="flex min-h-6 items-center gap-2 text-small">
              <input
                type="radio"
                name={`${slot}-decision-${index}`}
                className="size-4 accent-accent"
                checked={decision.choice === value}
                disabled={is_row_settled(form, index)}
                onChange={() => decision.onChoice?.(value)}
              />
              {label}
            </label>
          ))}
        </div>
      )}
      <RowProposals form={form} index={index} />
    </>
  );
}

function RowResult({ form, index }: RowProps) {
  const result = form.rows_input.results?.[index];
  if (!result) return null;
  const { state, label, detail } = result;
  // The assistant can supply its own wording for the label. When it gives none, the ordinary rule
  // on the next line decides.
  const assistant_title = uses_assistant(form) ? form.creation?.process_labels?.result(label) : undefined;
  // A title is set apart only when the detail adds something. Label 'Failed' with detail 'File too
  // large' gives the title 'Failed' over the detail; with no detail, or one equal to the label,
  // there is no title and the label becomes the body.
  const title = assistant_title ?? (detail && detail !== label ? label : undefined);
  return (
    <InlineAlert tone={RESULT_TONES[state]} slot={`${form.slot}-result-${index}`} title={title}>
      {title ? detail : label}
    </InlineAlert>
  );
}

/** The proposed values that the row neither holds nor has rejected. */
export function RowProposals({ form, index }: RowProps) {
  const { champs, rows, proposals, rejected_proposals, onProposal, onRejectProposal } = form.rows_input;
  return proposals?.map(({ key, field, label, reason, value }) => {
    // A proposal for a field that the form does not contain finds no descriptor and is not
    // rendered.
    const descriptor = champs.find((candidate) => candidate.key === field);
    const held = rows[index]?.[field];
    // Items are compared by their JSON text, so two separate objects with equal content match, but
    // the order of properties counts: {a:1,b:2} and {b:2,a:1} differ. A held value that is not a
    // list never counts as holding the proposal.
    const is_held = is_list(held) && held.some((item) => JSON.stringify(item) === JSON.stringify(value));
    // Acceptance is recognised by value and rejection by key. An accepted proposal therefore shows
    // again once its value is removed from the field, while a rejected one stays hidden as long as
    // its key is listed.
    if (!descriptor || is_held || rejected_proposals?.[index]?.includes(key)) return null;
    // The proposal is dressed as a provenance so that the shared chip and marker can show it. Its
    // key serves as the assignment id, and occupe holds back the gestures while the row is locked
    // or the field is not editable.
    const provenance: ValueProvenance = {
      assignation_id: key,
      protegee: false,
      proposee: true,
      detail: reason,
      occupe: is_row_locked(form, index) || descriptor.editable === false,
      // The async wrappers give the marker a promise in every case, even when the form passes no
      // callback and the gesture does nothing.
      approuver: async () => onProposal?.(index, field, value),
      refuser: async () => onRejectProposal?.(index, key),
    };
    return (
      <div key={key} data-slot={`${form.slot}-proposal`} className="flex flex-col items-start gap-1">
        <ProvenanceChip
          provenance={provenance}
          libelle={label}
          gestes={<ProvenanceMarker provenance={provenance} libelle={label} sans_bulle />}
        >
          <Badge tone="candidate" size="compact" state="proposed">
            {label}
          </Badge>
        </ProvenanceChip>
        <p className="text-small text-text-secondary">{reason}</p>
      </div>
    );
  });
}
