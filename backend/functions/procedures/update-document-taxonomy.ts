/*
 * Changes a document's categories, tags and description in one transaction, after
 * `require_resource` has looked the document up. Each part is skipped when its field is null.
 */
import { UPDATE_DOCUMENT_TAXONOMY_PROCEDURE } from '#contract/classification/procedures.ts';
import { ecrire } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { replace_values } from '../../processing/classification/assignments.ts';
import { require_resource } from '../../processing/classification/resources.ts';

/** Writes only the given fields, so that concurrent changes to the others are kept. */
export const update_document_taxonomy = define_operation({
  ...UPDATE_DOCUMENT_TAXONOMY_PROCEDURE,
  rights: 'member',
  action: 'update_document_taxonomy',
}).run(async ({ request: { p_document_id, p_categories_primary, p_tags, p_description }, headers, tx }) => {
  const document = await require_resource(tx, { document_id: p_document_id });
  // An empty list is truthy, so it still reaches `replace_values`; only a missing list leaves the
  // stored values alone.
  if (p_categories_primary) await replace_values(tx, document, 'categories', p_categories_primary);
  if (p_tags) await replace_values(tx, document, 'etiquettes', p_tags);
  // The test is against null because an empty description is a real value: "  " is trimmed to
  // nothing and stored as null, which clears the field.
  if (p_description !== null) {
    const stored = await tx.one<object>('select description as p_description from documents where id = $1', [
      p_document_id,
    ]);
    await check_replaced_members(headers, { ...stored }, { p_description });
    await ecrire(tx, 'documents', p_document_id, { description: p_description.trim() || null });
  }
  return null;
});
