import { useEffect, useRef, useState } from 'react';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { outcome_of } from '#renderer/core/entities/entity-search.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import type { FieldDescriptor, Revelation } from '../model/types.ts';
import { is_record } from '../model/unknown-values.ts';
import { box_attributes } from './cell-box.ts';
import { focus_is_lost } from './cell-focus.ts';
import { CellPopover } from './cell-popover.tsx';
import type { FieldCellProps } from './cell-props.ts';
import { is_sheet_place } from './cell-rules.ts';
import { StandardFieldCell } from './standard-field-cell.tsx';

export const SENSITIVE_MASK = '••••••';

export type SensitiveFieldCellProps = Pick<FieldCellProps, 'descriptor' | 'place' | 'className' | 'id'>;

type Reveal =
  { sorte: 'masque' | 'chargement' } | { sorte: 'revele'; valeur: unknown } | { sorte: 'erreur'; denied: boolean };

const BUTTON_CLASSES = `${icon_button_classes({ row: true })} ms-auto -outline-offset-2`;

/** A masked value, fetched only on a confirmed request. It lives in this cell alone and goes away with it. */
export function SensitiveFieldCell(props: SensitiveFieldCellProps) {
  const { cle: key, sans_valeur: is_empty } = props.descriptor.revelation ?? {};
  if (is_empty) {
    return <StandardFieldCell {...props} descriptor={{ ...unmasked(props.descriptor), readOnly: true }} value={null} />;
  }
  return <MaskedValue key={key === undefined ? 'none' : `key:${key}`} {...props} />;
}

const unmasked = (descriptor: FieldDescriptor): FieldDescriptor => ({
  ...descriptor,
  sensible: false,
  editable: false,
  revelation: undefined,
});

function MaskedValue({ descriptor, place = 'table', className, id }: SensitiveFieldCellProps) {
  const t = useTranslate();
  const { label, revelation } = descriptor;
  const button = useRef<HTMLButtonElement>(null);
  const request = useRef<AbortController>(undefined);
  const [state, set_state] = useState<Reveal>({ sorte: 'masque' });
  const [confirming, set_confirming] = useState(false);
  useEffect(() => () => request.current?.abort(), []);

  // The button that had the focus is replaced at each step.
  useEffect(() => {
    if (request.current && state.sorte !== 'chargement' && focus_is_lost())
      button.current?.focus({ preventScroll: true });
  }, [state]);

  async function reveal(source: Revelation) {
    request.current?.abort();
    request.current = new AbortController();
    const { signal } = request.current;
    set_confirming(false);
    set_state({ sorte: 'chargement' });
    const outcome = await outcome_of(() => source.reveler(signal));
    if (signal.aborted) return;
    set_state(
      outcome.ok
        ? { sorte: 'revele', valeur: outcome.value }
        : { sorte: 'erreur', denied: is_forbidden(outcome.error) },
    );
  }

  if (state.sorte === 'revele') {
    return (
      <div
        className={merge_classes(
          'flex w-full min-w-0 items-center',
          !is_sheet_place(place) && 'max-h-full pe-2',
          className,
        )}
      >
        <StandardFieldCell descriptor={unmasked(descriptor)} value={state.valeur} place={place} />
        <button
          ref={button}
          type="button"
          aria-label={t('core.field_cell.hide_again_label', { label })}
          title={t('core.field_cell.hide_again')}
          onClick={() => set_state({ sorte: 'masque' })}
          className={BUTTON_CLASSES}
        >
          <Icon.Lock />
        </button>
      </div>
    );
  }

  const loading = state.sorte === 'chargement';
  const reveal_name = t('core.field_cell.reveal_label', { label });
  // A sheet is narrow: there an error takes a line of its own.
  const wraps = is_sheet_place(place);
  return (
    <div
      {...box_attributes(
        { descriptor, place, className },
        'read-only',
        `text-text-secondary ${wraps ? 'flex-wrap' : ''}`,
      )}
    >
      <span aria-hidden="true" className={loading ? 'truncate' : undefined}>
        {loading ? t('core.field_cell.reveal_in_progress') : SENSITIVE_MASK}
      </span>
      <span className="sr-only">
        {t(loading ? 'core.field_cell.reveal_in_progress_label' : 'core.field_cell.masked_label', { label })}
      </span>
      {state.sorte === 'erreur' && (
        <InlineAlert
          tone="error"
          density="inline"
          icon={false}
          slot="field-reveal-error"
          className={`text-(--badge-text-error) ${wraps ? 'order-last basis-full' : ''}`}
          messageClassName={wraps ? undefined : 'truncate'}
        >
          {t(state.denied ? 'core.field_cell.reveal_denied' : 'core.field_cell.reveal_failed')}
        </InlineAlert>
      )}
      {revelation && !loading && (
        <button
          ref={button}
          id={id}
          type="button"
          aria-label={reveal_name}
          aria-haspopup="dialog"
          aria-expanded={confirming}
          onClick={() => set_confirming(!confirming)}
          className={BUTTON_CLASSES}
        >
          <Icon.Eye />
        </button>
      )}
      {revelation && confirming && (
        <CellPopover
          align="end"
          aria-label={reveal_name}
          anchorRef={button}
          onClose={() => set_confirming(false)}
          className="p-3"
        >
          <p>{t('core.field_cell.reveal_confirm', { label })}</p>
          <div className="mt-3 flex justify-end gap-2">
            <Button size="sm" onClick={() => set_confirming(false)}>
              {t('core.field_cell.cancel')}
            </Button>
            <Button size="sm" variant="primary" onClick={() => reveal(revelation)}>
              {t('core.field_cell.reveal')}
            </Button>
          </div>
        </CellPopover>
      )}
    </div>
  );
}

function is_forbidden(error: unknown): boolean {
  const details = error instanceof CapabilityError ? error.capability_error : error;
  return is_record(details) && details.code === 'forbidden';
}
