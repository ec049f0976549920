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

/** Returns a stable function that downloads the view as it is at the moment of the call. */
export function useViewExport(view: ExportedView & { title: string }): (format: ExportFormat) => void {
  const appearance = useAppearanceOrDefaults();
  const exported = { ...view, datePattern: view.state.dateFormat ?? appearance.dateFormat };
  const latest = useRef(exported);
  useLayoutEffect(() => {
    latest.current = exported;
  });
  return useCallback((format) => {
    const { title } = latest.current;
    const rows = exported_rows(latest.current);
    const columns = exported_columns(latest.current);
    const content = format === 'csv' ? view_to_csv(rows, columns) : view_to_markdown(rows, columns, title);
    download_text_file(export_file_name(title, format, export_date_stamp(new Date())), format, content);
  }, []);
}
