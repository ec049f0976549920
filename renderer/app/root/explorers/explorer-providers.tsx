import type { ReactNode } from 'react';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { DashboardExplorerProvider, DirectoryExplorerProvider } from './dashboards.tsx';
import { GeneratedModulesExplorerProvider } from './generated-modules.tsx';

type ExplorerProvidersProps = { navigate: (path: string) => void; children: ReactNode };

/** What each module shows in the explorer. Add a coded module's provider around that of the directory. */
export function ExplorerProviders({ navigate, children }: ExplorerProvidersProps) {
  return (
    <DashboardExplorerProvider>
      <DirectoryExplorerProvider>
        <GeneratedModulesExplorerProvider manifeste={MODULE_MANIFEST} navigate={navigate}>
          {children}
        </GeneratedModulesExplorerProvider>
      </DirectoryExplorerProvider>
    </DashboardExplorerProvider>
  );
}
