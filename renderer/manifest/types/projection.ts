import type { VariantConceptKind } from './concept-kinds.ts';
import type { ColumnWidth, FieldType, NumberFormat } from './field-type.ts';
import type { RecordPanelDeclaration } from './table.ts';

/** A named view of a module's data: where rows come from, which columns they show, and how a value is written back. */
export type ProjectionDeclaration = {
  /** Unique across all modules. */
  id: string;
  /** Its title where it is shown as a table of its own. */
  label_key?: string;
  confirmed_process?: ConfirmedProcessDeclaration;
  source: ProjectionSource;
  columns?: readonly ProjectionColumn[];
  /** Columns by which the table is grouped at first. */
  default_group_keys?: readonly string[];
  record_context?: RecordContext;
  /** By column key: the projection of the same module that writes this one field. */
  field_writers?: Readonly<Record<string, string>>;
  writer?: ProjectionWriter;
  /** Panels of a record whose entity type is this projection's id. */
  record_panels?: readonly RecordPanelDeclaration[];
};

export type ProjectionSource =
  | { kind: 'table'; table_id: string }
  | { kind: 'aggregate'; name: string; selector: string }
  | { kind: 'capacity'; name: string; selector?: string }
  | { kind: 'rpc'; name: string };

export type ProjectionColumn = {
  key: string;
  label_key: string;
  help_key?: string;
  short_label_key?: string;
  field_type: FieldType;
  column_width?: ColumnWidth;
  number_format?: NumberFormat;
  editable?: boolean;
  sortable?: boolean;
  filterable?: boolean;
  groupable?: boolean;
  exportable?: boolean;
  /** The user can't hide it. */
  non_masquable?: boolean;
  priorite_adaptative?: 'secondaire';
  enum_values?: readonly DeclaredEnumValue[];
  locked_reason_key?: string;
  group_key?: string;
  /** Not a column of the screen. */
  hidden?: boolean;
};

export type DeclaredEnumValue = {
  value: string;
  label_key: string;
  description_key?: string;
  tone?: 'neutral' | 'warning';
};

/** The record that a row represents; a sheet opened on it must show the same table. */
export type RecordContext = {
  kind: 'table';
  table: string;
  /** The row's field that identifies the record; "id" when absent. */
  key?: string;
  /** The concept that the record is, when the firm can give it labels of its own. */
  concept_kind?: VariantConceptKind;
};

export type MemberGuard = 'member' | 'admin';

export type ProjectionWriter = {
  /** Writes the record, writes the part of it that changed, or runs a process once it is confirmed. */
  operation: 'record' | 'json_patch' | 'process';
  source: WriterSource;
  guard: MemberGuard;
  /** Why the field can't be edited, while it can't. */
  locked_reason_key: string;
  /** The arguments of the source, in order. */
  inputs: readonly WriterInput[];
  /** If set, this writer can't clear the field. */
  on_null?: string;
};

/** An edge function, or a named adapter supplied by the screen. */
export type WriterSource = { kind: 'rpc' | 'capacity'; name: string } | { kind: 'edge'; name: string; action: string };

export type WriterInput = {
  name: string;
  type: 'string' | 'number' | 'boolean' | 'json' | 'string[]';
  /** The edited value, or a value passed by the screen. */
  from: 'field' | 'context';
  key: string;
  nullable?: boolean;
  /** Left out when another field is edited. */
  optional?: boolean;
  /** For "json_patch": which values go into the object, and where. */
  patch_fields?: readonly PatchField[];
};

/** `path` is dotted; with `empty` "omit", an empty value is not sent. */
export type PatchField = { key: string; path: string; empty?: 'omit' };

/** A dialog that gathers a confirmation, fields, files or rows, and the steps that it then runs. */
export type ConfirmedProcessDeclaration = {
  /** Unique across all projections. */
  id: string;
  surface: string;
  table: string;
  guard: MemberGuard;
  mode: 'confirmation' | 'creation';
  title_key: string;
  description_key: string;
  confirm_label_key: string;
  cancel_label_key: string;
  /** Parameters of the description that are shown in bold. */
  description_strong_params?: readonly string[];
  description_parts?: readonly DescriptionPart[];
  severity: 'primary' | 'destructive';
  presentation?: ProcessPresentation;
  fields: readonly ProcessFormField[];
  /** A field whose value must be unique, and the message shown when it isn't. */
  unique_field?: string;
  duplicate_key?: string;
  file_input?: FileInputDeclaration;
  rows_input?: RowsInputDeclaration;
  /** The record acted on: its id is read from the context. */
  target?: { readonly context_key: string; readonly input_name: string };
  row_writers?: RowWriters;
  steps: readonly ProcessStep[];
};

/** One more paragraph; `params` name the context entries that fill its text. */
export type DescriptionPart = {
  key: string;
  /** Shown only when this context entry is set. */
  when?: string;
  slot?: string;
  params?: Readonly<Record<string, string>>;
  strong_params?: readonly string[];
};

/** The context entries that replace or extend the declared texts. */
export type ProcessPresentation = {
  title_context?: string;
  description_context?: string;
  confirm_label_context?: string;
  detail_lines_context?: string;
  list_context?: string;
  trailing_context?: string;
  alternate_label_context?: string;
  alternate_slot?: string;
};

export type ProcessFormField = {
  key: string;
  label_key: string;
  field_type: Extract<FieldType, 'text' | 'date' | 'text_array' | 'number' | 'enum' | 'relation'>;
  required?: boolean;
  /** Shown, never sent. */
  read_only?: boolean;
  placeholder_key?: string;
  help_key?: string;
  /** Another label and placeholder while the field `field` holds `value`. */
  wording_when?: { field: string; value: string; label_key: string; placeholder_key: string };
  /** In characters; for each value of a list. */
  max_length?: number;
  max_items?: number;
  /** The context entry that gives the field's live state: caps, lock, options. */
  state_context?: string;
  /** The context entry that gives the choices, after an empty one when it has a value and a label. */
  options_context?: string;
  empty_value?: string;
  empty_label_key?: string;
  column_width?: ColumnWidth;
  number_format?: NumberFormat;
  number_unit_key?: string;
  enum_values?: readonly DeclaredEnumValue[];
  /** The page computes the value from the file. */
  client_value?: 'file_size' | 'file_date' | 'file_type' | 'duplicate_verdict';
  relation?: RelationFieldDeclaration;
  /** Never prefilled, cleared after a failure, and handed to capabilities only. */
  write_only_secret?: boolean;
};

export type RelationFieldDeclaration = {
  /** The kind of record that receives the relations. */
  nature_source: string;
  picker: {
    readonly resource: string;
    /** The tables whose records can be chosen. */
    readonly tables: readonly string[];
    readonly creation: { readonly table: string; readonly source: ProcessStepSource; readonly action_code: string };
  };
  loading_key: string;
  unavailable_key: string;
  empty_key: string;
};

export type FileInputDeclaration = {
  key: string;
  label_key: string;
  /** Extensions with their dot, or media types. */
  accept: readonly string[];
  max_files: number;
  /** For each file. */
  max_bytes: number;
  prepare_adapter: string;
  /** A typed text becomes a file of this name. */
  text_input?: {
    readonly label_key: string;
    readonly placeholder_key: string;
    readonly add_label_key: string;
    readonly filename: string;
  };
  directory?: { readonly label_key: string; readonly adapter: string };
};

export type RowsInputDeclaration = {
  key: string;
  max_rows: number;
  fields: readonly ProcessFormField[];
  table?: {
    readonly visible_rows: number;
    /** The fields that can be given to several rows at once. */
    readonly apply_fields: readonly string[];
    readonly selection_label_key: string;
    readonly all_label_key: string;
    readonly default_columns: readonly string[];
    readonly column_widths: Readonly<Record<string, ColumnWidth>>;
  };
  decisions?: {
    readonly reason_keys: Readonly<Record<string, string>>;
    readonly choice_keys: Readonly<Record<'skip' | 'import_anyway' | 'republish', string>>;
  };
};

/** The steps that write one row, by id. */
export type RowWriters = {
  /** The entry of a step's result that identifies the written record. */
  identity_key: string;
  create: string;
  republish: string;
  relations?: string;
  result_keys: Readonly<Record<'success' | 'partial' | 'failed' | 'skipped', string>>;
  retry_label_key?: string;
};

export type ProcessStep = {
  id?: string;
  action_code?: string;
  source: ProcessStepSource;
  inputs: readonly StepInput[];
  /** The step is skipped when this form field is empty or equals `skip_value`. */
  when_field?: string;
  skip_value?: string;
};

/** "process" names an adapter supplied by the screen. */
export type ProcessStepSource = { kind: 'process' | 'capacity' | 'rpc' | 'edge'; name: string; action?: string };

export type StepInput = {
  name: string;
  from:
    | 'context'
    | 'target'
    | 'field'
    | 'file'
    | 'rows'
    | 'row'
    | 'row_file'
    | 'row_decision'
    | 'row_target'
    | 'row_relations'
    /** The result of the previous step. */
    | 'result';
  key: string;
  type: 'string' | 'number' | 'boolean' | 'object' | 'array' | 'file';
};
