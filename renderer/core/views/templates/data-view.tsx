import type { Row } from '../model/types.ts';
import { ViewSettingsContext } from '../model/view-settings.ts';
import { DataViewBody } from './data-view-body.tsx';
import type { DataViewProps } from './types.ts';

/** Shows any list of records in one of the templates. It neither fetches nor stores: the host owns data and settings. */
// biome-ignore lint/suspicious/noShadowRestrictedNames: the page never reads binary buffers
export function DataView<Item extends Row>({ settings, ...props }: DataViewProps<Item>) {
  if (!settings) return <DataViewBody {...props} />;
  return (
    <ViewSettingsContext value={settings}>
      <div
        data-slot="dataview-settings-scope"
        data-density={settings.density ?? undefined}
        className="flex h-full min-h-0 min-w-0 flex-1 flex-col"
      >
        <DataViewBody {...props} />
      </div>
    </ViewSettingsContext>
  );
}
