import { useCallback, useLayoutEffect, useRef } from 'react';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import {
  download_text_file,
  type ExportedView,
  type ExportFormat,
  export_date_stamp,
  export_file_name,
  exported_columns,
  exported_rows,
  view_to_csv,
  view_to_markdown,
} from './view-export.ts';
import type { ViewWidgetProps } from './widget-props.ts';

/** Returns a stable function that downloads the view as it is at the moment of the call. */
export function useViewExport(
  view: ExportedView & { title: string } & Pick<ViewWidgetProps, 'readAllRows'>,
): (format: ExportFormat) => void {
  const appearance = useAppearanceOrDefaults();
  const exported = { ...view, datePattern: view.state.dateFormat ?? appearance.dateFormat };
  const latest = useRef(exported);
  useLayoutEffect(() => {
    latest.current = exported;
  });
  return useCallback((format) => {
    const { readAllRows, ...shown } = latest.current;
    if (!readAllRows) return download(shown, format);
    void readAllRows().then((data) => data && download({ ...shown, data }, format));
  }, []);
}

function download(view: ExportedView & { title: string }, format: ExportFormat): void {
  const { title } = view;
  const rows = exported_rows(view);
  const columns = exported_columns(view);
  const content = format === 'csv' ? view_to_csv(rows, columns) : view_to_markdown(rows, columns, title);
  download_text_file(export_file_name(title, format, export_date_stamp(new Date())), format, content);
}
