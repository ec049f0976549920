import { expect, test } from 'vitest';
import { z } from 'zod';
import { EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { RefusedCall } from '#renderer/app/errors/refused-call.ts';
import type { FieldConstraints, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import {
  constraint_help,
  creation_error_message,
  edit_error_message,
  row_creation_error_message,
  satisfies_constraints,
} from './creation-checks.ts';
import { creation_payload, designation_key, shown_creation_fields, with_edited_value } from './creation-fields.ts';

const field = (key: string, more: Partial<FieldDescriptor> = {}): FieldDescriptor => ({
  ...{ key, label: key.toUpperCase(), type: 'text', creation: 'facultatif' },
  ...more,
});
const LETTERS = { regex: '^[A-Z]+$', enforced: ['regex'] };
const CHOICES = { allowed_values: ['Lyon'], enforced: ['allowed_values'] };

test.each<[unknown, FieldConstraints, boolean]>([
  [' ab ', { ...LETTERS, uppercase: true }, true],
  ['ab', LETTERS, false],
  ['ab', { ...LETTERS, enforced: [] }, true],
  ['ab', { ...LETTERS, regex: '(' }, true],
  [['AB'], LETTERS, false],
  [' LYON ', CHOICES, true],
  ['Ly', CHOICES, false],
  [['Lyon'], CHOICES, false],
])('%j against %j passes: %s', (value, constraints, passes) => {
  expect(satisfies_constraints(value, constraints)).toBe(passes);
});

test('only a constraint that nothing enforces shows its help', () => {
  expect(constraint_help({ regex: 'a', aide: ' Conseil ' })).toBe('Conseil');
  expect(constraint_help({ ...LETTERS, aide: 'Conseil' })).toBeUndefined();
});

test.each([
  ['refus_metier', 'ATTRIBUT_FORMAT_INVALIDE : « siren » a…', 'Le format du champ « SIREN » est invalide.'],
  ['refus_metier', 'ATTRIBUT_VALEUR_HORS_SYSTEME : « autre »', 'Le format du champ « autre » est invalide.'],
  ['refus_metier', 'ATTRIBUT_OBLIGATOIRE_MANQUANT', 'Un attribut obligatoire manque.'],
  ['attribut_non_applicable', 'L’attribut « siren » ne s’applique pas.', 'L’attribut « SIREN » ne s’applique pas.'],
  ['internal_error', 'ATTRIBUT_OBLIGATOIRE_MANQUANT', 'ATTRIBUT_OBLIGATOIRE_MANQUANT'],
])('the refusal %s "%s" reads "%s"', (code, message, text) => {
  expect(creation_error_message(new EntitesCapabilityError(code, message), translate, [field('siren')])).toBe(text);
});

test.each([
  [
    'ATTRIBUT_VALEUR_HORS_SYSTEME : « siren » porte une valeur désactivée (SIREN) : remplacez-la avant de continuer.',
    '« SIREN » porte une valeur désactivée : remplacez-la avant de continuer.',
  ],
  ['ATTRIBUT_FORMAT_INVALIDE : « siren » a un format invalide (SIREN).', 'Le format du champ « SIREN » est invalide.'],
  ['Cette fiche est verrouillée.', 'Cette fiche est verrouillée.'],
])('the refused edit "%s" reads "%s"', (message, text) => {
  const refusal = new EntitesCapabilityError('refus_metier', message);
  expect(edit_error_message(refusal, translate, [field('siren')])).toBe(text);
});

test.each([
  [new RefusedCall('REQUIRED_VALUE', 'siren (« SIREN ») est obligatoire.'), 'Le champ « SIREN » est obligatoire.'],
  [z.string().safeParse(1).error, 'Les informations saisies ne respectent pas le format attendu.'],
  [new RefusedCall('internal_error', '…'), 'La création n’a pas abouti. Réessayez.'],
  [new RefusedCall('network_error', '…'), 'Serveur injoignable. Vérifiez votre connexion, puis réessayez.'],
  [new RefusedCall('content_conflict', 'Fermez le formulaire.'), 'Fermez le formulaire.'],
  [new RefusedCall('refus_metier', '« Montant » attend un nombre.'), '« Montant » attend un nombre.'],
])('the row refusal %o reads "%s"', (error, text) => {
  expect(row_creation_error_message(error, translate, [field('siren')])).toBe(text);
});

test('"label" is required when nothing else names the record, and left out otherwise', () => {
  const alone = shown_creation_fields([field('note'), field('label'), field('derived', { creation: undefined })], {});
  expect(alone.map(({ key, creation }) => `${key} ${creation}`)).toEqual(['label requis', 'note facultatif']);
  const named = shown_creation_fields([field('note'), field('label'), field('nom', { creation: 'requis' })], {});
  expect(named.map(({ key }) => key)).toEqual(['nom', 'note']);
  expect([designation_key(alone), designation_key(named)]).toEqual(['label', 'nom']);
});

test('a field whose condition no longer holds loses its value and is never sent', () => {
  const fields = [field('job'), field('bar', { condition: { attribut_code: 'job', valeur: 'avocat' } })];
  expect(with_edited_value({ job: 'avocat', bar: 'Lyon' }, { job: 'notaire' }, fields)).toEqual({ job: 'notaire' });
  const values = { job: 'notaire', bar: 'Lyon' };
  expect(creation_payload(shown_creation_fields(fields, values), values)).toEqual({
    ok: true,
    payload: { job: 'notaire' },
  });
});

test('blanks count as no value; zero and false are values', () => {
  const values = { a: ' ', b: 0, c: false, d: [] };
  expect(
    creation_payload(
      Object.keys(values).map((key) => field(key)),
      values,
    ),
  ).toEqual({ ok: true, payload: { b: 0, c: false } });
  expect(creation_payload([field('a', { creation: 'requis', label: 'Nom *' })], values)).toEqual({
    ok: false,
    key: 'a',
    error: { cle: 'generated.creation.required_field', parametres: { field: 'Nom' } },
  });
});
