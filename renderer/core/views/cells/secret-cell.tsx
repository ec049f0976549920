import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Input } from '#renderer/ui/input.tsx';
import { box_attributes, CELL_CONTROL_CLASSES } from './cell-box.ts';
import type { FieldCellProps } from './cell-props.ts';

export type SecretFieldCellProps = Pick<
  FieldCellProps,
  'descriptor' | 'onCommit' | 'disabled' | 'id' | 'maxLength' | 'inputPlaceholder' | 'place'
>;

/**
 * A secret that can be replaced but never read back. Erasing what was typed commits the empty text, which callers
 * must read as "unchanged".
 */
export function SecretFieldCell(props: SecretFieldCellProps) {
  const { descriptor, onCommit, disabled, id, maxLength, inputPlaceholder, place } = props;
  const t = useTranslate();
  const defined = descriptor.secret_defined;
  const status = defined !== undefined && (
    <span className="max-w-full truncate text-text-secondary">
      {t(defined ? 'core.field_cell.secret_defined' : 'core.field_cell.secret_not_defined')}
    </span>
  );
  if (place !== 'form') return status && <div {...box_attributes({ descriptor, place }, 'read-only')}>{status}</div>;
  return (
    <div {...box_attributes({ descriptor, place }, 'editable', 'flex-col')}>
      {status}
      <Input
        id={id}
        type="password"
        autoComplete="new-password"
        aria-label={descriptor.label}
        maxLength={maxLength}
        placeholder={inputPlaceholder ?? t(defined ? 'core.field_cell.secret_replace' : 'core.field_cell.enter')}
        disabled={disabled || !onCommit}
        onChange={(event) => onCommit?.(event.target.value)}
        className={CELL_CONTROL_CLASSES.form}
      />
    </div>
  );
}
