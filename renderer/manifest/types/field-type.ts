/** What a field holds; it decides how a value is read, shown, edited, sorted and filtered. */
export type FieldType =
  | 'text'
  | 'text_multiline'
  | 'long_text'
  | 'link'
  | 'record_ref'
  | 'text_array'
  | 'enum'
  | 'number'
  | 'boolean'
  | 'date'
  | 'timestamp'
  | 'uuid'
  | 'relation'
  | 'jsonb'
  | 'adresse'
  | 'identifiant'
  | 'role'
  | 'provenance'
  | 'statut'
  | 'date_precision';

/** Sized to its content, or taking the width that remains. */
export type ColumnWidth = 'compact' | 'fill';
export type NumberFormat = 'currency' | 'raw' | 'file_size';
