import {
  VOCABULARY_ADD_VALUE_CALL,
  VOCABULARY_UPDATE_VALUE_CALL,
  type VocabularyValueResponse,
} from '#contract/firm/vocabulary-values.ts';
import { choice_form } from '#contract/kit/letter-forms.ts';
import { vocabulary_tables_of_modules } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

/** The most values that one list can hold. */
const VALUES_MAX = 500;
const CODE_MAX = 60;

const VALUE = 'code, label, actif';

export const add_value = define_operation({
  ...VOCABULARY_ADD_VALUE_CALL,
  rights: 'admin',
  action: 'vocabulaires.ajouter_valeur',
}).run(async ({ request: { table_id, label, description }, identity, headers, tx }) => {
  const id = creation_id({ identity, headers });
  const list_id = await find_list(tx, table_id);
  const known = await tx.rows<{ code: string; label: string; ordre: number }>(
    'select code, label, ordre from lists_valeurs where referentiel_id = $1 and id <> $2',
    [list_id, id],
  );
  if (known.some((value) => choice_form(value.label) === choice_form(label))) {
    throw refuse('VOCABULAIRE_VALEUR_EXISTE', `La valeur « ${label} » existe déjà dans cette liste.`);
  }
  const texts = { label, description: description?.trim() || null };
  const corrected = await corrected_row<VocabularyValueResponse>(tx, 'lists_valeurs', id, texts, VALUE);
  if (corrected) return corrected;
  if (known.length >= VALUES_MAX) {
    throw refuse('VOCABULAIRE_LISTE_PLEINE', `Une liste contient ${VALUES_MAX} valeurs au plus.`);
  }
  const code = free_code(label, new Set(known.map((value) => value.code)));
  const ordre = Math.max(0, ...known.map((value) => value.ordre));
  const value = { id, referentiel_id: list_id, code, ...texts, pack: 'universel', ordre };
  const added = await tx.insert<VocabularyValueResponse>('lists_valeurs', value, { returning: VALUE });
  return added;
});

export const update_value = define_operation({
  ...VOCABULARY_UPDATE_VALUE_CALL,
  rights: 'admin',
  action: 'vocabulaires.modifier_valeur',
}).run(async ({ request: { table_id, code, ...change }, headers, tx }) => {
  const list_id = await find_list(tx, table_id);
  const stored = await tx.row<object>(
    'select label, description, actif from lists_valeurs where referentiel_id = $1 and code = $2 and company_id = auth.company()',
    [list_id, code],
  );
  if (stored) await check_replaced_members(headers, { ...stored }, change);
  const changed = await tx.row<VocabularyValueResponse>(
    `update lists_valeurs set label = coalesce($3, label), actif = coalesce($4, actif),
       description = case when $5 then $6 else description end
     where referentiel_id = $1 and code = $2 and company_id = auth.company() returning ${VALUE}`,
    [list_id, code, change.label, change.actif, change.description !== undefined, change.description?.trim() || null],
  );
  if (changed) return changed;
  if (await tx.row('select from lists_valeurs where referentiel_id = $1 and code = $2', [list_id, code])) {
    throw refuse('VOCABULAIRE_VALEUR_SYSTEME', 'Cette valeur appartient au système : elle ne peut pas être modifiée.');
  }
  throw refuse('VOCABULAIRE_VALEUR_INCONNUE', 'Cette valeur n’existe plus dans la liste.');
});

async function find_list(tx: FirmTransaction, table_id: string): Promise<string> {
  const table = vocabulary_tables_of_modules(MODULE_MANIFEST).find(({ id }) => id === table_id);
  const list =
    table &&
    (await tx.row<{ id: string }>('select id from lists_referentiels where code = $1 and company_id is null', [
      table.referentiel,
    ]));
  if (!list) throw refuse('VOCABULAIRE_TABLE_INCONNUE', 'Cette liste de valeurs n’existe pas.');
  return list.id;
}

/** "Huissier (Québec)" → "huissier_quebec", with a suffix if that code is taken. */
function free_code(label: string, taken: ReadonlySet<string>): string {
  const plain = normalised_text(label).replace(/[^a-z0-9]+/g, '_');
  const code = plain.replace(/^_|_$/g, '').slice(0, CODE_MAX - 4) || 'valeur';
  if (!taken.has(code)) return code;
  for (let number = 2; ; number += 1) if (!taken.has(`${code}_${number}`)) return `${code}_${number}`;
}
