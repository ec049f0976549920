/*
 * Chooses between two table components by the presence of one prop, and hands the remaining props
 * on unchanged.
 */
import type { Row } from '../model/types.ts';
import { ConsultationTable } from './consultation-table.tsx';
import { InteractiveTable } from './interactive-table.tsx';
import type { ConsultationSpec, InteractiveTableProps } from './types.ts';

export type TableViewProps<Item extends Row = Row> = InteractiveTableProps<Item> & {
  consultation?: ConsultationSpec<Item>;
};

/** The table template: light and read-only with a consultation, interactive otherwise. */
export function TableView<Item extends Row>({ consultation, ...props }: TableViewProps<Item>) {
  // Adding or removing `consultation` on a mounted view swaps the component, so React drops the
  // state held inside.
  return consultation ? <ConsultationTable {...props} consultation={consultation} /> : <InteractiveTable {...props} />;
}
