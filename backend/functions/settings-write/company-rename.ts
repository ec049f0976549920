/*
 * Changes the firm's name and, if given, its slug. Both are validated before the database is read,
 * and the stored values go through check_replaced_members before the update.
 */
import { COMPANY_RENAME_CALL } from '#contract/firm/installation-and-switches.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

const NAME_MAX = 200;
/**
 * Groups of lower-case letters or digits joined by single hyphens: 'cabinet-12' passes, while
 * '-a', 'a--b' and an empty slug do not.
 */
const SLUG = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;

export const rename_company = define_operation({
  ...COMPANY_RENAME_CALL,
  rights: 'admin',
  action: 'companies.update',
}).run(async ({ request, identity, headers, tx }) => {
  // Trimmed first, so a name made of spaces is refused and the length is that of the stored name.
  const name = request.name.trim();
  if (name === '' || name.length > NAME_MAX) {
    throw refuse('refus_metier', `Le nom du cabinet doit compter de 1 à ${NAME_MAX} caractères.`);
  }
  if (request.slug !== undefined && (!SLUG.test(request.slug) || request.slug.length > NAME_MAX)) {
    throw refuse('refus_metier', 'L’identifiant ne peut contenir que des minuscules, des chiffres et des tirets.');
  }
  // Must be read before the update, or the check would compare the new values with themselves.
  const stored = await tx.one<object>('select name, slug from companies where id = $1', [identity.company_id]);
  await check_replaced_members(headers, { ...stored }, { name, slug: request.slug });
  // `coalesce` keeps the stored slug when the request has none.
  await tx.run('update companies set name = $2, slug = coalesce($3, slug) where id = $1', [
    identity.company_id,
    name,
    request.slug,
  ]);
  return { ok: true };
});
