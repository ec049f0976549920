import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';

/** Names of products, the same in every language. */
const SOURCE_NAMES = [
  { value: 'wordpress', label: 'WordPress' },
  { value: 'gsc', label: 'Search Console' },
];

/** The columns of a projection whose `source` column holds the code of a source. */
export function columns_with_source(projection_id: string): FieldDescriptor[] {
  const columns = projection_column_descriptors('seo', projection_id);
  const presentation = (key: string) => () => (key === 'source' ? { enumValues: SOURCE_NAMES } : {});
  return merge_column_presentations(columns, Object.fromEntries(columns.map(({ key }) => [key, presentation(key)])));
}
