import { createContext, use, useSyncExternalStore } from 'react';
import { EMPTY_LOT_SNAPSHOT, type LotImportSnapshot } from './batch-snapshot.ts';
import type { LotImportStore } from './batch-store.ts';

/** The window's one import store, which outlives the screens that use it. */
export const LotImportContext = createContext<LotImportStore | null>(null);

const subscribe_to_nothing = () => () => {};
const empty_snapshot = () => EMPTY_LOT_SNAPSHOT;

/** Renders again on every change of the store, that is several times for each file of a batch. */
export function useLotImportSnapshot(store: LotImportStore | null | undefined): LotImportSnapshot {
  return useSyncExternalStore(store?.subscribe ?? subscribe_to_nothing, store?.getSnapshot ?? empty_snapshot);
}

export function useSharedLotImport(): LotImportStore {
  const store = use(LotImportContext);
  if (!store) throw new Error('useSharedLotImport needs a LotImportProvider');
  return store;
}
