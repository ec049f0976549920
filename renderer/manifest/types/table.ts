import type { ColumnWidth, FieldType } from './field-type.ts';
import type { LocalizedText } from './localized-text.ts';
import type { SlotReference } from './slot-reference.ts';

/** A table that a module shows. Its `colonnes` say where its columns come from. */
export type TableDeclaration = SqlTableDeclaration | AttributeTableDeclaration | VocabularyTableDeclaration;
export type SqlTableDeclaration = TableIdentity & SqlTableColumns;
export type AttributeTableDeclaration = TableIdentity & AttributeTableColumns;
export type VocabularyTableDeclaration = TableIdentity & VocabularyTableColumns;

type TableIdentity = {
  /** Unique across all modules. */
  id: string;
  label: string;
  label_key: string;
  labels: LocalizedText;
  type: 'entites' | 'vocabulaire';
  /** The kinds of record that it holds; with one or more it is an entity table. */
  natures: readonly string[];
  classification: readonly TableClassificationCap[];
  /** The columns shown at first, in order, and the widths in px of those that need another than their type's. */
  vue_par_defaut?: { readonly colonnes: readonly string[]; readonly largeurs?: Readonly<Record<string, number>> };
  disposition_colonnes?: ColumnDisposition;
  /** By field key: fields whose values are links kept in a table of their own. */
  sources_association?: Readonly<Record<string, AssociationSource>>;
  icone: string;
  /** An action of the same module; without one the table offers no creation. */
  creation_action?: string;
  menu_actions?: readonly TableMenuAction[];
  record_panels?: readonly RecordPanelDeclaration[];
  /** The code of the opener that shows a record. */
  record_screen?: { readonly component: string };
  /** Full ids, such as "system:documents:table". */
  default_pinned_views?: readonly string[];
  /** A row whose `column` is set is in the trash. */
  soft_delete?: { readonly column: string };
  empty_states?: Readonly<Record<'active' | 'trash', EmptyStateTexts>>;
  view_stats?: ViewStats;
  system_views?: readonly SystemViewDeclaration[];
};

/** Declared fields, read through SQL. */
type SqlTableColumns = {
  colonnes: 'sql';
  champs_sql: readonly SqlFieldDeclaration[];
  /** The fields of a card in the gallery. */
  champs_carte?: readonly SqlFieldDeclaration[];
  /** One table holds "documents" and one "dossiers"; the tables of "settings" never feed a dashboard. */
  regime?: TableRegime;
  referentiel?: undefined;
};

/** The attributes that the firm's vocabulary gives to the natures of the table. */
type AttributeTableColumns = {
  colonnes: 'attributs';
  champs_sql?: undefined;
  champs_carte?: undefined;
  regime?: undefined;
  referentiel?: undefined;
};

/** A value list that the firm can edit. */
type VocabularyTableColumns = {
  colonnes: 'registre';
  /** The code of the value list. */
  referentiel: string;
  champs_sql?: undefined;
  champs_carte?: undefined;
  regime?: undefined;
};

export type TableRegime = 'documents' | 'dossiers' | 'settings';

export type TableClassificationCap = {
  /** The code under which the classification is stored: "categories", "etiquettes". */
  code: string;
  plafond_defaut: number;
  plafond_max: number;
  /** At least one value is needed. */
  obligatoire: boolean;
  description: string;
};

export type SqlFieldDeclaration = {
  key: string;
  label_key: string;
  type: FieldType;
  /** The column of the row that holds the value, when it isn't called `key`. */
  source_field?: string;
  group_key?: string;
  /** Masked until it is revealed. */
  sensitive: boolean;
  sortable?: boolean;
  filterable?: boolean;
  /** Never a column. */
  hidden?: boolean;
  /** Hidden until the default columns, a layout or the user show it. */
  default_hidden?: boolean;
  column_width?: ColumnWidth;
};

export type ColumnDisposition = {
  layout: readonly DeclaredLayoutItem[];
  /** Whether relations are grouped by the kind of their target or by their own type. */
  relation_mode?: 'entity_type' | 'relationship_type';
  relationship_type_order: readonly string[];
  variants: readonly LayoutVariant[];
};

/** Another layout, that a system view can choose. */
export type LayoutVariant = { id: string; label_key: string; layout: readonly DeclaredLayoutItem[] };

export type DeclaredLayoutItem = LayoutColumn | LayoutGroup;

export type LayoutColumn = { column: string; format?: LayoutFormat };

export type LayoutGroup = {
  group: string;
  label_key: string;
  labels: LocalizedText;
  columns: readonly string[];
  /** Adds a state column for each process of the table, or the relation columns of the table. */
  source?: 'declared_processes' | 'applicable_relations';
  format?: LayoutFormat;
  /** False: a column for each member in place of one for the group. */
  merged?: boolean;
  /** True: the members added by `source` are shown at first. */
  default_visible?: boolean;
};

export type LayoutFormat = 'default' | 'chips' | 'text';

/** The table that holds the links, and the capability that sets them. */
export type AssociationSource = { table: string; capability: string };

export type TableMenuAction = { slot: SlotReference; id: string; capability: string };

/** A panel shown for one record. It is offered when exactly one of `component` and `view` is given. */
export type RecordPanelDeclaration = {
  id: string;
  slot: SlotReference;
  label_key: string;
  icon: string;
  /** A panel that the module draws itself. */
  component?: string;
  /** The rows of a table whose column `filtre_sur` holds the record's id. */
  view?: { readonly table: string; readonly filtre_sur: string };
  /** The name under which another module may show the panel. */
  panel_role?: string;
  inspector_tab?: 'meta' | 'actions' | 'preview';
  /** For the component "linked_projection": what it lists, and the row key that holds the record's id. */
  projection?: string;
  filter_key?: string;
};

export type EmptyStateTexts = { title_key: string; description_key: string };

/** Distributions over the loaded rows; the footnote receives their number as `count`. */
export type ViewStats = {
  footnote_key: string;
  fields: readonly { readonly field: string; readonly title_key: string; readonly empty_label_key: string }[];
};

export type SystemViewDeclaration = {
  /** The view's id is "system:", the table id, ":" and the slug. */
  slug: string;
  label_key: string;
  /** The table's default columns, or those of a layout variant; absent: the columns of any new view. */
  columns?: 'default_view' | { readonly variant: string };
  template?: 'table' | 'kanban' | 'gallery' | 'calendar' | 'timeline' | 'bars' | 'stat';
  pivot_field?: string;
  calendar_grain?: 'month';
  chart_category_field?: string;
  /** All of them must hold. */
  filters?: readonly SystemViewFilter[];
  sorts?: readonly { readonly field: string; readonly desc: boolean }[];
  /** Said when the view's own filter keeps no row. */
  empty_key?: string;
};

export type SystemViewFilter = { id: string; field: string } & (
  | { operator: 'is'; value: string }
  | { operator: 'is_any_of'; value: readonly string[] }
);
