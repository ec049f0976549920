/*
 * Nests the providers that together build the explorers of the modules. The coded ones stand
 * outside and the generated one inside, because the latter completes the entries it receives and
 * skips pages for modules that already have one. The children come innermost and therefore read
 * the finished map.
 */
import type { ReactNode } from 'react';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { DocumentationExplorerProvider } from '#renderer/modules/documentation/library/documentation-explorer.tsx';
import { ProcessTabResolverProvider } from '#renderer/modules/processes/runs/process-tab-resolver.tsx';
import { SeoExplorerProvider } from '#renderer/modules/seo/seo-explorer.tsx';
import { DashboardExplorerProvider, DirectoryExplorerProvider } from './dashboards.tsx';
import { GeneratedModulesExplorerProvider } from './generated-modules.tsx';
import { useExplorerScreens } from './screens.tsx';

type ExplorerProvidersProps = { navigate: (path: string) => void; children: ReactNode };

/** What each module shows in the explorer. Add a coded module's provider around that of the directory. */
export function ExplorerProviders({ navigate, children }: ExplorerProvidersProps) {
  // The hook call inside the JSX runs as part of this component, so it reads the screens from
  // above all these providers and must stay unconditional.
  return (
    <DashboardExplorerProvider>
      <DocumentationExplorerProvider dashboard={useExplorerScreens().documentation_dashboard}>
        <SeoExplorerProvider>
          <DirectoryExplorerProvider>
            <GeneratedModulesExplorerProvider manifeste={MODULE_MANIFEST} navigate={navigate}>
              <ProcessTabResolverProvider>{children}</ProcessTabResolverProvider>
            </GeneratedModulesExplorerProvider>
          </DirectoryExplorerProvider>
        </SeoExplorerProvider>
      </DocumentationExplorerProvider>
    </DashboardExplorerProvider>
  );
}
