import type { ReactNode } from 'react';
import type { ProcessRowResult } from '#renderer/core/processes/types.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import type { SelectionActions } from '#renderer/core/views/table/types.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import type { RowChoice, RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ColumnWidth } from '#renderer/manifest/types/field-type.ts';
import type { ApplyScope, CreationPresentation, RowProposal } from './dialog-props.ts';
import type { RelationFieldDeclaration } from './relation-targets.ts';

export type SourceTextInput = {
  id: string;
  label: string;
  value: string;
  onChange: (text: string) => void;
  placeholder?: string;
  required?: boolean;
  disabled?: boolean;
};

export type FormFileInput = {
  label: string;
  accept: readonly string[];
  max_files: number;
  file_limit?: number;
  onChange: (files: File[]) => void;
  drop_label?: string;
  text?: SourceTextInput;
  add_text?: { label: string; disabled: boolean; onClick: () => void };
  /** Without `onClick` the browser's own folder chooser is used. */
  folder?: { label: string; onClick?: () => void };
  badges?: readonly { key: string; label: string }[];
  onRemoveFile?: (key: string) => void;
  remove_disabled?: boolean;
  notice?: string;
};

/** "add" undoes the skipping of a ready row. */
export type OfferedChoice = { value: RowChoice | 'add'; label: string };

export type ShownDecision = {
  state: RowDecision['state'];
  reason?: string;
  choices?: readonly OfferedChoice[];
  choice?: OfferedChoice['value'];
  /** Absent while nothing can be chosen. */
  onChoice?: (value: OfferedChoice['value']) => void;
};

export type ShownResult = { state: ProcessRowResult['state']; label: string; detail?: string };

export type FormRowsTable = {
  visible_rows: number;
  apply_fields: readonly string[];
  default_columns?: readonly string[];
  column_widths?: Readonly<Record<string, ColumnWidth>>;
  selection_label: string;
  all_label: string;
  selected_keys: readonly string[];
  selection_actions?: SelectionActions;
  onSelectionChange: (keys: string[]) => void;
  /** `shown`: the indices of the rows in the order on screen. */
  onApply: (key: string, scope: ApplyScope, shown: readonly number[]) => void;
};

/** Every list but `champs`, `hidden` and `proposals` has one entry for each row. */
export type FormRowsInput = {
  champs: readonly FieldDescriptor[];
  rows: readonly Row[];
  keys?: readonly string[];
  labels?: readonly string[];
  /** The indices of withdrawn rows. */
  hidden?: readonly number[];
  files?: readonly (File | undefined)[];
  graphs?: readonly ReactNode[];
  decisions?: readonly ShownDecision[];
  actions?: readonly (readonly { key: string; label: string; onClick: () => void }[])[];
  proposals?: readonly RowProposal[];
  rejected_proposals?: readonly (readonly string[])[];
  onProposal?: (row: number, field: string, value: unknown) => void;
  onRejectProposal?: (row: number, key: string) => void;
  /** By field key. */
  relations?: Readonly<Record<string, RelationFieldDeclaration>>;
  table?: FormRowsTable;
  locked?: readonly boolean[];
  retry?: { label: string; indices: readonly number[]; onRetry: (row: number) => void };
  results?: readonly (ShownResult | undefined)[];
  onCommit: (row: number, key: string, value: unknown) => void;
};

export type DeclaredRowDialogProps = {
  /** Lets a generic creation form recognise these props. */
  dialogue_ligne_declaree?: true;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  description: ReactNode;
  submit_label: string;
  cancel_label: string;
  champs: readonly FieldDescriptor[];
  row: Row;
  field_options?: Readonly<Record<string, { max_length?: number; placeholder?: string }>>;
  onCommit: (key: string, value: unknown) => void;
  file_input?: FormFileInput;
  rows_input?: FormRowsInput;
  creation?: CreationPresentation;
  onHelp?: (button: HTMLElement) => void;
  onSubmit: () => void;
  disabled?: boolean;
  cancel_disabled?: boolean;
  input_disabled?: boolean;
  submit_disabled?: boolean;
  error?: string | MessageDescriptor | null;
  /** Given when a new sign-in lifts the error: the form offers it, and calls this first. */
  on_sign_in?: () => void;
  slot: string;
  secret_reset_key?: string | number;
};
