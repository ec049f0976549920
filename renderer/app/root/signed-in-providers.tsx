import type { ReactNode } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { EntityNatureLabelsProvider } from '#renderer/core/entities/nature-labels.tsx';
import { ApprobationRelationsProvider } from '#renderer/core/records/relations/relation-approvals.tsx';
import { WidgetRegistryProvider } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { CellEditorsContext } from '#renderer/core/views/cells/cell-editors.tsx';
import { CELL_EDITORS } from '#renderer/modules/processes/dialog/lazy-cell-editors.tsx';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { NotificationProvider } from '#renderer/shell/workspace/notification-provider.tsx';
import { OpenDocumentRequestHost } from '#renderer/shell/workspace/open-document-host.tsx';
import { OpenRecordRequestHost } from '#renderer/shell/workspace/open-record-host.tsx';
import { UpdateToasts } from '#renderer/shell/workspace/update-toasts.tsx';
import { register_module_contributions } from './contributions.ts';

register_module_contributions();

/**
 * The providers of the signed-in screens, inside the query cache, the firm's id and the router. Add a new provider
 * here, so that the application and `render_screen` both get it.
 */
export function SignedInProviders({ children }: { children: ReactNode }) {
  return (
    // Keyed by firm, so that no tab of one firm stays open in another.
    <ShellProvider key={useCompanyId()}>
      <NotificationProvider>
        <OpenDocumentRequestHost />
        <OpenRecordRequestHost />
        <UpdateToasts />
        <EntityNatureLabelsProvider>
          <WidgetRegistryProvider>
            <ApprobationRelationsProvider>
              <CellEditorsContext value={CELL_EDITORS}>{children}</CellEditorsContext>
            </ApprobationRelationsProvider>
          </WidgetRegistryProvider>
        </EntityNatureLabelsProvider>
      </NotificationProvider>
    </ShellProvider>
  );
}
