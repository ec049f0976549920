import { DOCUMENT_MODULES_SET_CALL } from '#contract/documents/document-edits.ts';
import { resolve_module_id } from '#renderer/manifest/module-lookups.ts';
import { ecrire } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { require_resource } from '../../processing/classification/resources.ts';

/** Replaces the modules that a document belongs to. Former ids of modules are stored under their present ones. */
const set_document_modules = define_operation({
  ...DOCUMENT_MODULES_SET_CALL,
  rights: 'member',
  action: 'document_modules_set',
}).run(async ({ request: { document_id, modules: asked }, headers, tx }) => {
  const modules = [...new Set(asked.map(known_module))];
  await require_resource(tx, { document_id });
  const stored = await tx.one<object>('select modules from documents where id = $1', [document_id]);
  await check_replaced_members(headers, { ...stored }, { modules });
  await ecrire(tx, 'documents', document_id, { modules });
  return { document_id, modules };
});

function known_module(id: string): string {
  const module = resolve_module_id(id);
  if (module) return module;
  throw refuse('invalid_input', `Le module « ${id} » n’existe pas.`);
}

export const DOCUMENT_MODULES_SET: Operation[] = [set_document_modules];
