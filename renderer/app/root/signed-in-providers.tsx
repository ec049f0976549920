/*
 * Nests the contexts that the signed-in screens read, from the shell's state on the outside to the
 * edits left in cells on the inside. A provider can use only what stands above it, so its place in
 * the nesting is part of how it works. Contributions of the modules are registered once, when this
 * module loads, and the contexts for cell editors and generated tables are filled here with
 * components from the modules.
 */
import type { ReactNode } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { EntityNatureLabelsProvider } from '#renderer/core/entities/nature-labels.tsx';
import { ApprobationRelationsProvider } from '#renderer/core/records/relations/relation-approvals.tsx';
import { WidgetRegistryProvider } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { CellEditorsContext } from '#renderer/core/views/cells/cell-editors.tsx';
import { LeftEditsProvider } from '#renderer/core/views/cells/left-edits-notice.tsx';
import { LotImportProvider } from '#renderer/modules/documentation/import/batch-provider.tsx';
import { CELL_EDITORS } from '#renderer/modules/processes/dialog/lazy-cell-editors.tsx';
import { SqlTableHostContext } from '#renderer/modules/tables/sql/sql-table-host.ts';
import { sign_in_again } from '#renderer/shell/state/edited-tabs.ts';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';
import { NotificationProvider } from '#renderer/shell/workspace/notification-provider.tsx';
import { OpenRecordRequestHost } from '#renderer/shell/workspace/open-record-host.tsx';
import { UpdateToasts } from '#renderer/shell/workspace/update-toasts.tsx';
import { SignInAgainContext } from '#renderer/ui/sign-in-again.tsx';
import { register_module_contributions } from './contributions.ts';
import { DocumentOpenProvider, PrebuiltElementProvider, SqlSourcesProvider } from './documentation-providers.tsx';
import { LazyGeneratedTable } from './lazy-table.tsx';

// Runs at import and not in a component, so the contributions are in place before the first render
// and a remount does not register them again.
register_module_contributions();

/**
 * The providers of the signed-in screens, inside the query cache, the firm's id and the router. Add a new provider
 * here, so that the application and `render_screen` both get it.
 */
export function SignedInProviders({ children }: { children: ReactNode }) {
  // `OpenRecordRequestHost` and `UpdateToasts` stand beside the screens, inside the notifications
  // and the opening of documents but outside the providers that follow. Moving either one further
  // out would take those two contexts away from it.
  return (
    // Keyed by firm, so that no tab of one firm stays open in another.
    <ShellProvider key={useCompanyId()}>
      <SignInAgainContext value={sign_in_again}>
        <NotificationProvider>
          <DocumentOpenProvider>
            <OpenRecordRequestHost />
            <UpdateToasts />
            <EntityNatureLabelsProvider>
              <WidgetRegistryProvider>
                <ApprobationRelationsProvider>
                  <CellEditorsContext value={CELL_EDITORS}>
                    <SqlTableHostContext value={LazyGeneratedTable}>
                      <PrebuiltElementProvider>
                        <SqlSourcesProvider>
                          <LotImportProvider>
                            <LeftEditsProvider>{children}</LeftEditsProvider>
                          </LotImportProvider>
                        </SqlSourcesProvider>
                      </PrebuiltElementProvider>
                    </SqlTableHostContext>
                  </CellEditorsContext>
                </ApprobationRelationsProvider>
              </WidgetRegistryProvider>
            </EntityNatureLabelsProvider>
          </DocumentOpenProvider>
        </NotificationProvider>
      </SignInAgainContext>
    </ShellProvider>
  );
}
