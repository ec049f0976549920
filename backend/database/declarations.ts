/** The fields of a table whose value history is recorded, with the ids under which callers ask for them. */
export type CellTable = {
  id: string;
  fields: CellField[];
};

export type CellField = {
  id: string;
  /** The column, then the keys inside its JSON: ["metadata", "summary"]. */
  path: string[];
  /** False for long or secret values: the history records the change without the value. */
  keeps_value: boolean;
};

/** What the audit log records of a read: how often it was called, or which records it returned. */
export type ReadAudit =
  | { mode: 'request_only' }
  /** `path` locates the ids in the response; "[]" means each item of a list: "records[].record_id". */
  | { mode: 'ids'; path: string }
  /** `path` locates the id in the request; it is logged only if the response's `served_path` isn't empty. */
  | { mode: 'input'; path: string; served_path?: string };

/** What the manifest declares about value history and the auditing of reads. */
export type Declarations = {
  cells: ReadonlyMap<string, CellTable>;
  reads: ReadonlyMap<string, ReadAudit>;
};
