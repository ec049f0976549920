type Keyed = { readonly key: string };

/** What a screen adds to a column of its projection. */
export type ColumnPresentations<Column extends Keyed> = Readonly<Record<string, (column: Column) => Partial<Column>>>;

/** Merges a presentation into each column. Throws if a column or a presentation has no counterpart. */
export function merge_column_presentations<Column extends Keyed>(
  columns: readonly Column[],
  presentations: ColumnPresentations<Column>,
): Column[] {
  const keys = new Set(columns.map(({ key }) => key));
  for (const key of Object.keys(presentations)) {
    if (!keys.has(key)) throw new Error(`Présentation sans colonne de projection : ${key}`);
  }
  return columns.map((column) => {
    const present = Object.hasOwn(presentations, column.key) ? presentations[column.key] : undefined;
    if (!present) throw new Error(`Présentation absente pour la colonne : ${column.key}`);
    return overlay(column, present(column));
  });
}

/** A copy in which getters stay getters, so that texts keep following the language. */
function overlay<Column extends Keyed>(column: Column, presentation: Partial<Column>): Column {
  return Object.defineProperties(
    { ...column },
    { ...Object.getOwnPropertyDescriptors(column), ...Object.getOwnPropertyDescriptors(presentation) },
  );
}
