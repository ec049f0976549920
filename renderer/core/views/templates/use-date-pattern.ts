import { useMemo } from 'react';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import type { DatePattern } from '../model/types.ts';
import { useViewSettings } from '../model/view-settings.ts';

/** The view's date pattern, else the user's. Never relative: it labels periods and axes. */
export function useAbsoluteDatePattern(): DatePattern {
  const appearance = useAppearanceOrDefaults();
  const pattern = useViewSettings().dateFormat ?? appearance.dateFormat;
  return useMemo(() => ({ ...pattern, relative: false }), [pattern]);
}
