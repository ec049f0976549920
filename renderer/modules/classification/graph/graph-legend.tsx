import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

export type GraphLegendProps = {
  className?: string;
  entity_label?: string;
  show_document?: boolean;
  /** Never wraps: the labels are truncated instead. */
  une_ligne?: boolean;
};

export function GraphLegend({ className, entity_label, show_document = true, une_ligne = false }: GraphLegendProps) {
  const t = useTranslate();
  const item = (label: string, swatch_classes: string) => (
    <li className="flex min-w-0 items-center gap-1">
      <span aria-hidden="true" className={`size-3 shrink-0 border ${swatch_classes}`} />
      <span className={une_ligne ? 'truncate' : undefined} title={une_ligne ? label : undefined}>
        {label}
      </span>
    </li>
  );
  return (
    <ul
      data-slot="graph-legend"
      aria-label={t('core.graph.legend')}
      className={merge_classes(
        'flex min-w-0 items-center gap-x-3 gap-y-1 text-small text-text-secondary',
        !une_ligne && 'flex-wrap',
        className,
      )}
    >
      {show_document && item(t('core.graph.node_document'), 'rounded-[3px] border-accent bg-accent/20')}
      {item(entity_label ?? t('core.graph.node_entity'), 'rounded-full border-info bg-info/20')}
    </ul>
  );
}
