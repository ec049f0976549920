/** Which fields of a table keep a trace of every value they had, by the ids that callers ask with. */
export type CellTable = {
  id: string;
  fields: CellField[];
};

export type CellField = {
  id: string;
  /** The column, then the keys inside its JSON: ["metadata", "summary"]. */
  path: string[];
  /** Long or secret values leave a trace that they changed, without the value. */
  keeps_value: boolean;
};

/** What the journal keeps of a read: how often it was asked, or which records it showed. */
export type ReadAudit =
  | { mode: 'request_only' }
  /** `path` leads to the ids in the answer, "[]" standing for each item of a list: "records[].record_id". */
  | { mode: 'ids'; path: string }
  /** `path` leads to the id in the request; it counts when the answer's `served_path` isn't empty. */
  | { mode: 'input'; path: string; served_path?: string };

/** What the manifest says about the keeping of traces. */
export type Declarations = {
  cells: ReadonlyMap<string, CellTable>;
  reads: ReadonlyMap<string, ReadAudit>;
};
