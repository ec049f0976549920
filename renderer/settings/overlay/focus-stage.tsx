import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { EditedRecordContext } from '#renderer/core/views/cells/left-edits.ts';
import {
  type FullscreenOpener,
  FullscreenOpenerContext,
  set_fullscreen_handoff,
} from '#renderer/core/views/host/fullscreen-handoff.ts';
import { RowPanelHostContext } from '#renderer/core/views/host/row-panel-handover.tsx';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { icon_name } from '#renderer/shell/state/icon-names.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { unique_id_part } from '#renderer/shell/state/tab-ids.ts';
import { FullscreenResourceKindContext, FullscreenStageContext } from '#renderer/ui/settings-dataset.tsx';
import { SectionBoundary, type SettingsSection } from './settings-section.tsx';

/** The content of a section, whose tables can each be opened in a workspace tab. */
export function SectionContent({ section }: { section: SettingsSection }) {
  const { id, icon, label, title = label } = section;
  const { openTab, closeSettings } = useShellActions();
  // A refused edit is named after its section, unless it was made in a row or on the sheet of one.
  const content = useMemo(
    () => <EditedRecordContext value={() => ({ label: title })}>{section.content}</EditedRecordContext>,
    [title, section.content],
  );
  const open_fullscreen = useCallback<FullscreenOpener>(
    ({ resourceKind, viewId, title }) => {
      set_fullscreen_handoff({ resourceKind, viewId });
      openTab({
        id: `settings:${id}:${resourceKind}`,
        title,
        icon: icon_name(icon),
        // A new key, so that a tab that is already open starts again from the view that was handed over.
        content: (
          <SettingsFocusStage key={unique_id_part()} resourceKind={resourceKind}>
            {content}
          </SettingsFocusStage>
        ),
      });
      closeSettings();
    },
    [id, icon, content, openTab, closeSettings],
  );
  return (
    <FullscreenOpenerContext value={open_fullscreen}>
      <RowPanelHostContext value={TableWithPanel}>{content}</RowPanelHostContext>
    </FullscreenOpenerContext>
  );
}

function TableWithPanel({ children }: { children: ReactNode }) {
  return <RowPanelHost fitsContent>{children}</RowPanelHost>;
}

/** Renders a whole section out of sight and shows only its table of the given resource kind. */
export function SettingsFocusStage({ resourceKind, children }: { resourceKind: string; children: ReactNode }) {
  const [stage, set_stage] = useState<HTMLElement | null>(null);
  return (
    <SectionBoundary>
      <div ref={set_stage} data-slot="settings-focus-stage" className="flex h-full min-h-0 flex-col" />
      <div data-slot="settings-focus-source" hidden>
        <FullscreenResourceKindContext value={resourceKind}>
          <FullscreenStageContext value={stage}>{children}</FullscreenStageContext>
        </FullscreenResourceKindContext>
      </div>
    </SectionBoundary>
  );
}
