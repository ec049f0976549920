import type { Matter } from '../data/matters.ts';
import type { LotImportStore } from '../import/batch-store.ts';
import type { ProcessingTracker } from '../tracking/status-tracking.tsx';

export type ExistingDocument = { id: string; title: string };

/** The document whose text a new version replaces. */
export type VersionTarget = {
  document_id: string;
  title: string;
  tags: readonly string[];
  /** Undefined while the list that shows it is unknown. */
  document_date: unknown;
};

export type IngestWizardProps = {
  /** Absent when documents are being added. */
  versionOf?: VersionTarget;
  /** Added documents start out in it. */
  matter?: Matter;
  /** A new version is being published. */
  pending: boolean;
  onClose: () => void;
  schedule_batch: LotImportStore['lancer_a_la_suite'];
  schedule_retry: LotImportStore['reprendre_lignes'];
  schedule_version: ProcessingTracker['republier'];
  onOpenExisting: (document: ExistingDocument) => void;
  /** Rejects when the document could not be restored. */
  onRestoreExisting: (document: ExistingDocument) => Promise<unknown>;
  onRemoveBatchSource: LotImportStore['retirer_source'];
};
