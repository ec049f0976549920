/*
 * Checks the firm profile's patch, the list of fields that its page shows, and the team's messages
 * and e-mail addresses. The patch table covers accepted and refused values in one assertion. The
 * other tests compare the field list with the profile schema, or parse small samples and look at
 * the result.
 */
import { expect, test } from 'vitest';
import { FIRM_PROFILE_FIELDS, FirmProfile, FirmProfilePatch } from './firm-profile.ts';
import { EMAIL_ADDRESS, InvitationCreateRequest, TeamResponse } from './team.ts';

/**
 * The given fields are spread last, so they replace the valid defaults: `{ pays: 'FR' }` adds a
 * country, `{ valeur: '  ' }` overwrites the value.
 */
const identifier = (fields: object) => ({ identifiants: [{ type: 'siren', valeur: '1', ...fields }] });

test.each([
  [{}, undefined],
  [{ telephone: '01' }, undefined],
  [{ country: 'ca-qc' }, undefined],
  [{ langues_travail: ['fra'] }, undefined],
  [identifier({ pays: null }), undefined],
  [{ country: 'France' }, 'settings.firm_profile_settings.invalid_country'],
  [{ country: 'fr-' }, 'settings.firm_profile_settings.invalid_country'],
  [identifier({ type: 'Siren' }), "type d'identifiant invalide"],
  [identifier({ pays: 'FR' }), 'code pays invalide'],
  [identifier({ valeur: '  ' }), expect.any(String)],
  [{ country: null }, expect.any(String)],
  [{ langues_travail: ['fr-FR'] }, expect.any(String)],
  [{ langues_travail: Array.from({ length: 13 }, () => 'fr') }, expect.any(String)],
  [{ adresse_siege: { rue: 'x'.repeat(501) } }, expect.any(String)],
  [{ inconnu: 1 }, expect.any(String)],
])('the patch %j: %s', (patch, message) => {
  // A patch that parses has no error, so the chain ends in undefined, the expected value of the
  // accepted rows. For a refusal only the first issue is compared.
  expect(FirmProfilePatch.safeParse(patch).error?.issues[0]?.message).toEqual(message);
});

test('the profile page shows every field once', () => {
  const keys = FIRM_PROFILE_FIELDS.map(({ key }) => key);
  // Both lists are sorted, so display order is free. A missing field or one listed twice makes
  // them differ.
  expect(keys.toSorted()).toEqual(Object.keys(FirmProfile.shape).toSorted());
});

test('a team response refuses unknown keys, but its members may have some', () => {
  const id = '11111111-1111-1111-1111-111111111111';
  const member = { user_id: id, email: 'a@b.fr', role: 'admin', created_at: '2026-01-01' };
  expect(TeamResponse.parse({ members: [{ ...member, more: 1 }], invitations: [] }).members).toEqual([member]);
  expect(TeamResponse.safeParse({ members: [], invitations: [], more: 1 }).success).toBe(false);
  expect(InvitationCreateRequest.parse({ email: ' A@b.fr ', role: 'admin' }).email).toBe('a@b.fr');
  expect(InvitationCreateRequest.safeParse({ email: 'a@b', role: 'admin' }).success).toBe(false);
});

test('an e-mail address holds no signs that a terminal would carry out', () => {
  expect(EMAIL_ADDRESS.parse(' Zoé.Aubry@Cabinet.fr ')).toBe('zoé.aubry@cabinet.fr');
  // The escape, bell, control sequence and right-to-left override characters are put inside the
  // address, where trimming the ends can't remove them.
  for (const sign of ['\u001b[31m', '\u0007', '\u009b', '\u202e'])
    expect(EMAIL_ADDRESS.safeParse(`anne${sign}@cabinet.fr`).success, JSON.stringify(sign)).toBe(false);
});
