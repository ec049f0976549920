/*
 * Wraps the generic view widget with the settings that the tables of a process page share. The
 * projection name alone decides the columns, and the remaining props go straight to the widget.
 */
import { useMemo } from 'react';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { ViewWidgetProps } from '#renderer/core/views/host/widget-props.ts';
import type { Row, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { process_country_fields, written_cell_fields } from './process-page-rows.ts';

/**
 * Built once outside the component, so the widget receives the same object on each render.
 */
const VIEW_CONFIG: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', dateDisplay: 'datetime' };

/**
 * Descriptors are removed from the accepted props because they are derived from the projection.
 */
type ProcessTableProps<Item extends Row> = Omit<ViewWidgetProps<Item>, 'descriptors'> & {
  /** The manifest projection that declares the columns. */
  projection: string;
};

/** A read-only table of the process page, as high as its rows. */
export function ProcessTable<Item extends Row>({ projection, ...props }: ProcessTableProps<Item>) {
  const t = useTranslate();
  // Written cells need text columns, as their values are already worded; other projections get
  // country options for their enums. The memo rebuilds the columns when the projection or the
  // translator changes.
  const descriptors = useMemo(
    () => (projection === 'cell_provenance_cells' ? written_cell_fields() : process_country_fields(projection, t)),
    [projection, t],
  );
  // The caller's props are spread last, so they can override the defaults set here, such as the
  // error message.
  return (
    <ViewWidget
      config={VIEW_CONFIG}
      descriptors={descriptors}
      errorMessage={t('settings.process_page.read_error')}
      rowSelectionEnabled={false}
      serverAggregate
      renderAllRows
      largeurs_adaptatives
      {...props}
    />
  );
}
