import { memo } from 'react';
import type { FieldCellProps } from './cell-props.ts';
import { SecretFieldCell } from './secret-cell.tsx';
import { SensitiveFieldCell } from './sensitive-cell.tsx';
import { StandardFieldCell } from './standard-field-cell.tsx';

export type { FieldCellProps };

/** Shows and edits one field of one record, in a table, on a card, in a form or on a record sheet. */
export const FieldCell = memo(function FieldCell(props: FieldCellProps) {
  const { descriptor, place, id, className } = props;
  if (descriptor.write_only_secret) return <SecretFieldCell key={props.secretResetKey} {...props} />;
  if (descriptor.sensible)
    return <SensitiveFieldCell descriptor={descriptor} place={place} id={id} className={className} />;
  return <StandardFieldCell {...props} />;
});
