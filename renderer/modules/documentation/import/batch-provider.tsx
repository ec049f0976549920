import type { ReactNode } from 'react';
import { LotImportContext } from './batch-context.ts';
import { BatchNotices } from './batch-notices.tsx';
import { useLotImport } from './use-batch-import.ts';

/** Holds the import store above every tab, so that a batch ends, and says so, whichever screen is open by then. */
export function LotImportProvider({ children }: { children: ReactNode }) {
  const store = useLotImport();
  return (
    <LotImportContext value={store}>
      {children}
      <BatchNotices store={store} />
    </LotImportContext>
  );
}
