import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { type BlockModelProps, useDashboardBlockModel } from './block-model.tsx';
import { DashboardGrid } from './grid-editor.tsx';

export type DashboardBlocksProps = BlockModelProps & {
  /** The grid's accessible name. */
  label: string;
  /** Shown in place of the grid when there is no block to offer. */
  empty?: ReactNode;
  onLayoutRefused?: (refused: boolean) => void;
};

export function DashboardBlocks({ label, empty, onLayoutRefused, ...props }: DashboardBlocksProps) {
  const model = useDashboardBlockModel(props);
  const refused = model?.layout_refused ?? false;
  const report = useEffectEvent((value: boolean) => onLayoutRefused?.(value));
  useEffect(() => {
    report(refused);
  }, [refused]);

  if (!model) return null;
  if (empty && !model.loading && model.catalog.length === 0) return empty;
  return <DashboardGrid {...model} label={label} editing={props.editing && !refused && !model.loading} />;
}
